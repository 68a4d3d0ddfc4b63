import { expect, test } from 'vitest'
import { allPhrases, filled, phrasesIn } from './book-phrases.ts'

test('every language fills in what English does, and AI’s part in the book', () => {
  const gaps = (text = '') => (text.match(/\{\w+\}/g) ?? []).sort().join()
  for (const { ai, press, ...phrases } of allPhrases()) {
    const { line, volume, ...heads } = press
    expect([line, volume, Object.values(heads).join('')].map(gaps)).toEqual(['{k},{v}', '{n}', ''])
    for (const [name, english] of Object.entries(phrasesIn('en'))) {
      const phrase = phrases[name as keyof typeof phrases]
      if (phrase) expect(gaps(phrase), phrase).toBe(gaps(english))
    }
    for (const [name, phrase] of Object.entries(ai ?? {}))
      expect(gaps(phrase), phrase).toBe(['made', 'edited', 'helped'].includes(name) ? '{w}' : '')
  }
})

test.each([
  ['pt-BR', 'Índice'],
  ['nb', 'Innhold'],
  ['DE_at', 'Inhalt'],
  ['zh-CN', '目录'],
  ['zh-Hant', '目錄'],
  ['zh_HK', '目錄'],
  ['th', 'Contents'],
  ['fil', 'Contents'],
  ['', 'Contents'],
])('the phrases of %j', (language, contents) => expect(phrasesIn(language).contents).toBe(contents))

test('what is filled in may hold braces', () => {
  expect(filled('{t} by {a}', { t: '{a}', a: '$&' })).toBe('{a} by $&')
})
