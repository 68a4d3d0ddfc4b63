import { expect, test, vi } from 'vitest'
import { today } from '../kit/figures.ts'
import { paid, toldOf } from './sales-words.ts'

const read = { file: 'a.csv', ok: true, store: 'kobo', storeName: 'Kobo Writing Life', added: 1, skipped: 0 }
const failed = { ...read, file: 'b.pdf', ok: false, added: 0 }
const warnings = ['Two lines had no date.']

test.each([
  [[{ ...read, added: 240, skipped: 10 }], '240 lines brought in from Kobo Writing Life (10 were already here).', 9000],
  [[read, { ...failed, error: 'No.' }], '1 line brought in from Kobo Writing Life. “b.pdf”: No.', 9000],
  [[failed, failed], '2 files couldn’t be read.', 9000],
  [[{ ...failed, error: 'No.' }, failed], '2 files couldn’t be read. “b.pdf”: No.', 9000],
  [[read, { ...read, warnings }], '2 lines brought in. Read the note beside it below.', 12_000],
  [
    [read, { ...read, added: 0, skipped: 3, warnings }],
    '1 line brought in (3 were already here). “a.csv”: Two lines had no date.',
    12_000,
  ],
  [[], 'Nothing new in that report.', 9000],
])('%#: what a bringing-in tells', (files, text, ms) => {
  expect(toldOf(files)).toEqual({ text, ms })
})

test.each([
  [['m.csv'], '1 line brought in from Kobo Writing Life. “m.csv” was left out: drop 12 files at a time, or choose'],
  [['m.csv', 'n.csv'], '1 line brought in from Kobo Writing Life. 2 were left out, from “m.csv” on: drop 12 files'],
])('dropped files that were not taken are told of: %j', (left, text) => {
  expect(toldOf([read], left, 12).text.slice(0, text.length)).toBe(text)
})

test('currencies stand apart, the largest amount first, and crumbs are left out', () => {
  expect(paid({ EUR: 3, GBP: 0.004, '': 7.5 })).toMatch(/^7[.,]50 \+ [^+]*3[.,]00[^+]*$/)
  expect(paid({ USD: 0 })).toBe('—')
})

test.each([
  ['America/Los_Angeles', '2026-11-01T01:00:00Z', '2026-10-31'],
  ['Pacific/Auckland', '2026-10-31T20:00:00Z', '2026-11-01'],
])('today is the person’s own day in %s', (zone, now, day) => {
  vi.stubEnv('TZ', zone)
  vi.useFakeTimers({ now: new Date(now) })
  expect(today()).toBe(day)
  vi.useRealTimers()
  vi.unstubAllEnvs()
})
