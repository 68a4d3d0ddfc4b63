import { expect, test } from 'vitest'
import { progressLine, readingTime } from './check-words.ts'

test.each([
  [0, '< 1 min'],
  [89, '89 min'],
  [90, '1.5 h'],
  [125, '2.1 h'],
])('%i minutes of reading', (minutes, said) => expect(readingTime(minutes)).toBe(said))

const book = {
  chapters: ['Salt', ''].map((title, at) => ({ n: at + 1, title, words: 9, proofed: false, noted: false })),
}

test.each([
  [{ chapter: -1, total: 0 }, false, 'Reading… '],
  [{ eta: 20 }, false, 'Reading “Salt”… 25%'],
  [{ eta: 21, chapter: 1, found: 2 }, false, 'Reading “Chapter 2”… 25% · about a minute left · 2 found'],
  [{ eta: 600 }, true, 'Waiting for the AI to finish something else… 25% · about 10 minutes left'],
  [{ eta: 5400 }, false, 'Reading “Salt”… 25% · about 1.5 hours left'],
])('the progress line for %o', (news, waits, said) => {
  const running = { what: 'proof', done: 1, total: 4, chapter: 0, found: 0, eta: 0, ...news } as const
  expect(progressLine(book, running, waits)).toBe(said)
})
