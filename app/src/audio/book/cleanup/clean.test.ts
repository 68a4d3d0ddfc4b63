import { describe, expect, test } from 'vitest'
import { cleanText, type RuleId } from './clean.ts'
import { stripGutenberg, stripIllustrations } from './licence.ts'

const LINE = 'It rained on the harbour all that week, and on the hills'
const WRAPPED = `${LINE}\n${LINE}\nthere.`

/** One rule, a text, what it becomes and how many changes are told. */
const CASES: [rule: RuleId, text: string, clean: string, count: number][] = [
  ['spaces', 'a\u200bb\u00ad\r\nc\u00a0 d', 'ab\nc d', 2],
  ['spaces', 'a  b\t c', 'a b c', 0],
  ['boilerplate', 'Produced by A. Volunteer\nand others\n\nIt began.', 'It began.', 1],
  ['boilerplate', 'Produced by hand\nand eye', 'Produced by hand\nand eye', 0],
  ['illustrations', 'a [Illustration: A [small] boat] b', 'a  b', 1],
  ['illustrations', 'a [Illustrations by Hand] b', 'a [Illustrations by Hand] b', 0],
  ['pageNumbers', 'a\n12\n- 7 -\nPage 3\n[p. 4]\n1066 \n10666\nb', 'a\n10666\nb', 5],
  [
    'headers',
    'THE ROAD\nFog on the water\na.\nFog on the water\nFog on the water\nb.\nFog on the water',
    'THE ROAD\na.\nb.',
    4,
  ],
  ['headers', '“No”\n“No”\n“No”\n“No”\nYes.\nYes.\nYes.\nYes.', '“No”\n“No”\n“No”\n“No”\nYes.\nYes.\nYes.\nYes.', 0],
  ['hyphens', 'a har-\nbour-\nmaster and Anglo-\nSaxon', 'a harbourmaster and Anglo-\nSaxon', 2],
  ...['« Non. »', '「へえ」', '— Да', 'No, he said,'].map((reply): (typeof CASES)[number] => {
    const text = Array(4).fill(reply).join('\n')
    return ['headers', text, text, 0]
  }),
  ['headers', `${'— The Road —\n'.repeat(4)}a.`, 'a.', 4],
  ['hyphens', 'Good-natured, so good-\nnatured', 'Good-natured, so good-natured', 1],
  ['footnotes', '20 m² and 3 cm³ of x², said I² to him²', '20 m² and 3 cm³ of x², said I to him', 2],
  ['unwrap', `CHAPTER TWO\n${WRAPPED}`, `CHAPTER TWO\n\n${LINE} ${LINE} there.`, 2],
  ['unwrap', `A short line\n${WRAPPED}`, `A short line\n${WRAPPED}`, 0],
  ['footnotes', 'the end.[12] A word³ and a word [3]', 'the end. A word and a word [3]', 2],
  ['urls', 'Look at https://www.salt.example/road?x=1, then go.', 'Look at salt.example, then go.', 1],
  ['urls', 'It ends. (www.salt.example) www.salt.example/x Yes.', 'It ends. Yes.', 2],
  ['emphasis', 'a _very_ (*old*) **bold** snake_case_name\n* * *', 'a very (old) bold snake_case_name\n* * *', 4],
  ['dashes', 'He was -- almost--there\n---\nA row ----', 'He was—almost—there\n---\nA row ----', 2],
  ['repeatTitle', '# Chapter 3\nThe Lamp\n\nIt was out.', 'It was out.', 1],
]

describe('one rule at a time', () => {
  test.each(CASES)('%s: %j', (rule, text, clean, count) => {
    const { text: after, changes } = cleanText(text, { only: [rule], title: 'Chapter 3: The Lamp' })
    expect(after).toBe(clean)
    expect(changes.map(change => [change.rule, change.count])).toEqual(count ? [[rule, count]] : [])
  })
})

test('without any rule only line ends and blank lines are put right', () => {
  expect(cleanText('\r\n a  b\r\r\n\n\n_c_ ', { only: [] })).toEqual({ text: 'a  b\n\n_c_', changes: [] })
})

test('the rules build on each other and tell what they did in the order they ran', () => {
  const page = [
    'Chapter 3: The Lamp',
    '',
    'Nobody on the quay had seen the light-',
    'house lit since the _Marten_ went down -- nobody',
    '17',
    'who would say so.[2]',
  ]
  const { text, changes } = cleanText(page.join('\r\n'), { title: 'Chapter 3: The Lamp' })
  expect(text).toBe(
    'Nobody on the quay had seen the lighthouse lit since the Marten went down—nobody who would say so.',
  )
  expect(changes.map(change => change.rule)).toEqual([
    'pageNumbers',
    'hyphens',
    'unwrap',
    'footnotes',
    'emphasis',
    'dashes',
    'repeatTitle',
  ])
  expect(changes[1]).toEqual({
    rule: 'hyphens',
    label: 'Words split across lines',
    count: 1,
    samples: ['light-house → lighthouse'],
  })
})

test('40,000 addresses are taken out in linear time', () => {
  const start = process.cpuUsage()
  const { changes } = cleanText(
    `${'see www.salt.example/a www.tar.example '.repeat(20_000)}www.a${'.'.repeat(200_000)}b`,
  )
  expect(changes).toMatchObject([{ rule: 'urls', count: 40_001 }])
  expect(process.cpuUsage(start).user).toBeLessThan(5_000_000)
})

test('the licence goes at whichever end it stands', () => {
  const end = '\n*** END OF THIS PROJECT GUTENBERG EBOOK ***\nTerms'
  expect(stripGutenberg(`Legal\n*** START OF THE PROJECT GUTENBERG EBOOK X ***\nStory${end}`)).toEqual({
    text: 'Story',
    removed: 2,
  })
  expect(stripGutenberg(`Story${end}`)).toEqual({ text: 'Story', removed: 1 })
  expect(stripGutenberg('Story')).toEqual({ text: 'Story', removed: 0 })
})

test('a caption leaves the heading set inside it, and one that never closes stays', () => {
  expect(stripIllustrations('a\n[Illustration:\n_The quay._\n\n·CHAPTER II.·]\nb [illustration: open')).toEqual({
    text: 'a\n\n\nCHAPTER II.\n\n\nb [illustration: open',
    removed: 1,
    samples: ['The quay. ·CHAPTER II.·'],
  })
  const long = `[Illustration: ${'x'.repeat(4000)}]`
  expect(stripIllustrations(long).text).toBe(long)
})
