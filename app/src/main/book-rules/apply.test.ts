import { describe, expect, test } from 'vitest'
import { scan as craftScan } from '../book-check/craft/index.ts'
import { type Change, putIn } from './apply.ts'
import { apply, scan } from './index.ts'

const change = (at: number, quote: string, rest: Partial<Change>): Change => ({ chapter: 0, at, quote, ...rest })
const changed = (text: string, ...changes: Change[]) => {
  const { chapters, done, missed } = apply([{ title: 'One', text }], changes)
  return { text: chapters[0].text, done, missed }
}

test('changes land whatever their order, and count what they do', () => {
  const text = 'The the lamp was out.. And she sat  down.'
  const changes = scan([{ text }]).findings
  expect(changed(text, ...changes)).toEqual({ text: 'The lamp was out. And she sat down.', done: 3, missed: 0 })
  expect(changed(text, ...changes.reverse()).done).toBe(3)
})

test('a moved quote is found where it stands once, and missed where it stands twice', () => {
  const fix = change(0, 'grey', { fix: 'gray' })
  expect(changed('A grey day.', fix)).toEqual({ text: 'A gray day.', done: 1, missed: 0 })
  expect(changed('A grey, grey day.', fix)).toEqual({ text: 'A grey, grey day.', done: 0, missed: 1 })
  expect(changed('A greyhound.', fix)).toEqual({ text: 'A greyhound.', done: 0, missed: 1 })
  expect(changed('At the end.Next day.', change(3, '.N', { kind: 'spacing', fix: '. N' })).text).toBe(
    'At the end. Next day.',
  )
})

test.each([
  ['One. Two. Three.', 'Two.', 'One. Three.'],
  ['Two. Three.', 'Two.', 'Three.'],
  ['One.\n\n\n  Two. \n\nThree.', 'Two.', 'One.\n\nThree.'],
  ['Two.\n\nThree.', 'Two.', 'Three.'],
  ['One.\nTwo.', 'Two.', 'One.'],
])('a cut in %j takes its line only when it fills it', (text, quote, expected) =>
  expect(changed(text, change(text.indexOf(quote), quote, { cut: true })).text).toBe(expected),
)

test('line ends become LF, and other chapters are changed though one is left alone', () => {
  const chapters = [
    { title: 'A', text: 'x\r\ny\rz' },
    { title: 'B', text: 'It was grey.' },
  ]
  const changes = [change(0, 'gone', { fix: 'here' }), { chapter: 1, at: 7, quote: 'grey', fix: 'gray' }]
  expect(apply(chapters, changes)).toEqual({
    chapters: [
      { title: 'A', text: 'x\ny\nz' },
      { title: 'B', text: 'It was gray.' },
    ],
    done: 1,
    missed: 1,
  })
  expect(apply(undefined, changes)).toEqual({ chapters: [], done: 0, missed: 0 })
})

describe('an accepted cut never takes the only copy left', () => {
  const line = 'The lantern on the pier went out before anyone could reach the boat.'
  const twice = `${line}\n\n${line}\n\nMorning came.`
  const repeats = craftScan([{ text: twice }]).filter(finding => finding.kind === 'repeat')

  test('though two rules offer the same cut', () => {
    expect(repeats).toHaveLength(2)
    expect(changed(twice, ...repeats)).toEqual({ text: `${line}\n\nMorning came.`, done: 2, missed: 0 })
  })

  test('nor after the author took one copy out by hand', () => {
    const once = `${line}\n\nMorning came.`
    expect(changed(once, ...repeats)).toEqual({ text: once, done: 0, missed: 2 })
  })

  test('nor a third copy that was meant to stay', () => {
    const thrice = `${line}\n\n${twice}`
    const second = craftScan([{ text: thrice }]).filter(({ kind, at }) => kind === 'repeat' && at === line.length + 2)
    expect(changed(thrice, ...second).text).toBe(twice)
  })

  test.each(['The door opened at midnight.', 'Nobody saw how The Door was mended.'])(
    'nor the words of a title in %j once its line is gone',
    text => {
      const [title] = scan([{ title: 'The Door', text: 'The Door\n\nIt was late.' }]).findings
      expect(title).toMatchObject({ kind: 'leftover', cut: true })
      expect(changed(text, title)).toEqual({ text, done: 0, missed: 1 })
      expect(changed('\n\nThe Door\n\nIt rained.', title).text).toBe('It rained.')
    },
  )
})

test('a long chapter in which each paragraph stands twice is changed in no time', () => {
  const lines = Array.from(
    { length: 1500 },
    (_, n) => `It was night ${10_000 + n}, and ${'nobody’d come over '.repeat(20)}.`,
  )
  const step = lines[0].length + 2
  const changes = lines.map((quote, n) => change((2 * n + 1) * step, quote, { kind: 'repeat', cut: true }))
  const text = lines.flatMap(line => [line, line]).join('\n\n')
  const started = process.cpuUsage()
  expect(changed(text, ...changes)).toEqual({ text: lines.join('\n\n'), done: 1500, missed: 0 })
  expect(process.cpuUsage(started).user / 1e6).toBeLessThan(4)
})

test('a slip inside words that go does not keep them', () => {
  const text = 'Here is the revised chapter, with the the changes:\n\nIt rained on the the town.'
  expect(changed(text, ...scan([{ text }]).findings)).toEqual({ text: 'It rained on the town.', done: 3, missed: 0 })
})

test('a word typed twice that became another word stays', () => {
  const [twice] = scan([{ text: 'The the lamp.' }]).findings
  expect(changed('The theory.', twice)).toEqual({ text: 'The theory.', done: 0, missed: 1 })
})

test('callers can tell which changes found their words', () => {
  const [there, gone] = [change(0, 'It', { fix: 'He' }), change(9, 'left', { fix: 'went' })]
  expect(putIn([{ text: 'It was.' }], [there, gone])).toMatchObject({ done: [there], missed: [gone] })
})
