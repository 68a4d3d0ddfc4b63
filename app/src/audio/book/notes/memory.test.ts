import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { DEFAULT_SETTINGS } from '../project/records.ts'
import { NarrationMemory } from './memory.ts'

const root = mkdtempSync(join(tmpdir(), 'memory-'))
afterAll(() => rmSync(root, { recursive: true }))
let count = 0
const folder = () => join(root, String(count++))
const fileOf = (dir: string) => join(dir, 'narration-memory.json')
const book = (pronounce: { written: string; spoken: string }[] = []) => ({
  settings: structuredClone(DEFAULT_SETTINGS),
  pronounce,
})

test('what was taught comes back, the newest way last', () => {
  const dir = folder()
  const memory = new NarrationMemory(dir)
  memory.learnPronounce('Kaelith', 'KAY-lith', 'a')
  memory.learnPronounce('Vane', 'VAYN', 'a')
  memory.learnPronounce(' kaelith ', 'kay-LEETH', 'b')
  memory.learnPronounce('x'.repeat(81), 'x')
  const { pronounce } = JSON.parse(readFileSync(fileOf(dir), 'utf8'))
  expect(pronounce).toMatchObject([{ written: 'Vane' }, { written: 'kaelith', spoken: 'kay-LEETH', books: ['a', 'b'] }])

  const again = new NarrationMemory(dir)
  const data = book([{ written: 'vane', spoken: 'mine' }])
  expect(again.applyTo(data, 'Kaelith’s hat, and Vane').pronounce).toEqual(['kaelith'])
  expect(data.pronounce).toEqual([
    { written: 'vane', spoken: 'mine' },
    { written: 'kaelith', spoken: 'kay-LEETH', learned: true },
  ])
  expect(again.applyTo(book(), 'Only Kaelithan here').pronounce).toEqual([])
  const other = book()
  again.applyTo(other, 'Vane looked at the vane.')
  expect(other.pronounce).toMatchObject([{ written: 'Vane', caseSensitive: true }])
  again.learnPronounce('KAELITH', '')
  expect(again.summary().pronounce).toBe(1)
})

test('a respelling is for the voices of its book’s language', () => {
  const dir = folder()
  const memory = new NarrationMemory(dir)
  memory.learnPronounce('Wanda', 'VAHN-dah', 'a', 'en')
  memory.learnPronounce('Maj', 'may', 'a')
  const taken = (lang: string) => {
    const data = book()
    data.settings.lang = lang
    new NarrationMemory(dir).applyTo(data, 'Wanda i Maj')
    return data.pronounce.map(({ spoken }) => spoken)
  }
  expect(taken('pl')).toEqual(['may'])
  // The same name may be taught for each language, and taken back for one.
  memory.learnPronounce('Wanda', 'Vanda', 'b', 'pl')
  expect([taken('en'), taken('pl')]).toEqual([
    ['VAHN-dah', 'may'],
    ['may', 'Vanda'],
  ])
  memory.learnPronounce('Wanda', '', 'b', 'pl')
  expect([taken('en'), taken('pl')]).toEqual([['VAHN-dah', 'may'], ['may']])
})

test('only a reading that was chosen is learned', () => {
  const dir = folder()
  const memory = new NarrationMemory(dir)
  memory.learnSettings({ engine: 'kokoro', voices: {} })
  memory.learnSettings(null)
  expect(existsSync(fileOf(dir))).toBe(false)
  memory.learnSettings({ pauses: { line: 0.5 }, engine: 'kokoro' })
  memory.learnSettings({ pauses: { paragraph: 1 }, sayChapterTitles: false })
  const data = book()
  expect(new NarrationMemory(dir).applyTo(data, '').settings).toEqual(['pauses', 'sayChapterTitles'])
  expect(data.settings).toEqual({
    ...DEFAULT_SETTINGS,
    sayChapterTitles: false,
    pauses: { ...DEFAULT_SETTINGS.pauses, line: 0.5, paragraph: 1 },
  })
})

test('lessons and misread words, whatever the words are', () => {
  const memory = new NarrationMemory(folder())
  memory.learnLessons(['One', 'Two', ' One ', ''])
  expect(memory.summary().lessons).toEqual(['Two', 'One'])
  memory.noteMisreads(['Holmes', 'holmes', '__proto__', 'constructor'], 'a')
  expect(memory.oftenMisread()).toEqual([])
  memory.noteMisreads(['constructor', '__proto__'], 'b')
  memory.noteMisreads(['constructor'], 'c')
  expect(memory.oftenMisread()).toEqual(['constructor', '__proto__'])
})

test('a misread __proto__ outlives the run', () => {
  const dir = folder()
  const memory = new NarrationMemory(dir)
  for (const id of ['a', 'b']) memory.noteMisreads(['__proto__'], id)
  expect(new NarrationMemory(dir).oftenMisread()).toEqual(['__proto__'])
})

test('the memory stays within its bounds', () => {
  const dir = folder()
  new NarrationMemory(dir).save()
  const pronounce = Array.from({ length: 600 }, (_, n) => ({ written: `word${n}`, spoken: 'x' }))
  writeFileSync(fileOf(dir), JSON.stringify({ pronounce }))
  const memory = new NarrationMemory(dir)
  memory.learnPronounce('word600', 'x')
  expect(memory.summary().pronounce).toBe(600)
  expect(memory.applyTo(book(), 'word0 word1').pronounce).toEqual(['word1'])
  memory.noteMisreads(['first'], 'a')
  memory.noteMisreads(
    Array.from({ length: 2000 }, (_, n) => `m${n}`),
    'b',
  )
  expect(memory.oftenMisread(1)).toHaveLength(2000)
  expect(memory.oftenMisread(1)).not.toContain('first')
})

test('a broken file is an empty memory, and isn’t lost', () => {
  const dir = folder()
  new NarrationMemory(dir).learnLessons(['x'])
  writeFileSync(fileOf(dir), '{"pronounce":5,"lessons":[{"text":"kept","at":1},{"text":5}],"misreads":[]}')
  expect(new NarrationMemory(dir).summary()).toEqual({ pronounce: 0, settings: null, lessons: ['kept'], misreads: [] })
  writeFileSync(fileOf(dir), '{"pronounce":[{"writ')
  const memory = new NarrationMemory(dir)
  memory.learnLessons(['new'])
  expect(memory.summary().lessons).toEqual(['new'])
  expect(readFileSync(`${fileOf(dir)}.broken`, 'utf8')).toBe('{"pronounce":[{"writ')
})
