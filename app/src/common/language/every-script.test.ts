/*
 * Runs the script rules on short samples from many writing systems, with near misses beside the
 * matches to show where a rule stops.
 */
import { expect, test } from 'vitest'
import { beginsLarge, countWords, directionOf, endsSentence, inCapitals, upperIn } from './every-script.ts'

// In 第12章 two letters make one word and 12 another; the three of 夜の海 round up to two: four in all.
test.each([
  ['She waited — “for you”, he said.', 7],
  ['Она ждала до утра.', 4],
  ['그는 바다로 갔다.', 3],
  ['彼は海へ向かった。', 4],
  ['第12章 夜の海', 4],
  ['私はJohnです', 3],
  ['她等了一整夜。He did not come.', 7],
  ['  ', 0],
])('counts the words of “%s”', (text, words) => expect(countWords(text)).toBe(words))

test('a novel without blanks is as long as its translation, about', () => {
  const paragraph = '吾輩は猫である。名前はまだ無い。どこで生れたかとんと見当がつかぬ。'
  // 30 letters a paragraph make 15 words, so the unbroken run comes to 15,000.
  expect(countWords(paragraph.repeat(1000))).toBeGreaterThan(12_000)
})

test.each([
  ['“Go,” she said.', true],
  ['「行け。」', true],
  ['هل جاء؟', true],
  ['वह गया।', true],
  ['«Τι είναι;»', true],
  ['Chapter One', false],
  ['第一章', false],
  ['and then, …', true],
  ['(see below)', false],
  ['It fell in 1812.³', true],
  ['a yard of 20 m²', false],
])('knows whether “%s” ends', (text, ends) => expect(endsSentence(text)).toBe(ends))

test('capitals are those of the script, and a script without them has none', () => {
  expect(['Ävar', '«Вера', '“Ὀδυσσεύς”'].every(beginsLarge)).toBe(true)
  // A digit isn't skipped as a quotation mark is, so “12 Men” fails.
  expect(['été', '第一章', 'فصل', '12 Men'].some(beginsLarge)).toBe(false)
  expect(['STOP', 'ГЛАВА 1', 'ÜBER ALLES'].every(inCapitals)).toBe(true)
  expect(['第一章', 'الفصل', '1984', 'STRASSE nach'].some(inCapitals)).toBe(false)
})

test('direction goes by the first letter, whatever stands before it', () => {
  expect(directionOf('12 — «שלום» Tom')).toBe('rtl')
  expect(directionOf('“Tom” שלום')).toBe('ltr')
  expect(directionOf('۱۲ …')).toBe('ltr')
})

test('upper case is that of the language', () => {
  expect(upperIn('iyi gece ışığı', 'tr')).toBe('İYİ GECE IŞIĞI')
  expect(upperIn('Η Οδύσσεια')).toBe('Η ΟΔΥΣΣΕΙΑ')
  expect(upperIn('Mein Bruder', 'de-AT')).toBe('MEIN BRUDER')
  // Tags other than tr, az and lt give way to Greek rules, so a malformed one never reaches the
  // runtime, which would throw.
  expect(upperIn('file', 'no such tag!')).toBe('FILE')
})
