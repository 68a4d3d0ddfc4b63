import { expect, test } from 'vitest'
import { QF_STORES } from './stores.ts'
import { SUBJECTS } from './subjects.ts'

const rows = QF_STORES.stores
const COLUMNS =
  'id name group for url open closed status about limits isbn files cover print audio images price royalty pays preorder ai rejects know steps unsure sources'
const GROUPS = {
  Amazon: 3,
  Kobo: 1,
  Apple: 1,
  Google: 1,
  Draft2Digital: 2,
  IngramSpark: 2,
  'Barnes & Noble': 2,
  'Audiobook stores': 13,
  'Comics and webtoons': 8,
  'Serial fiction': 6,
  'Sell it yourself': 5,
}

test('every store is there with every column, in the listing order', () => {
  const groups: Record<string, number> = {}
  for (const row of rows) {
    expect(Object.keys(row).join(' '), row.id).toBe(COLUMNS)
    groups[row.group] = (groups[row.group] ?? 0) + 1
  }
  expect(Object.entries(groups)).toEqual(Object.entries(GROUPS))
  expect(new Set(rows.map(row => row.id)).size).toBe(44)
})

test('the tables keep their counts and what goes together', () => {
  const count = (has: (row: (typeof rows)[number]) => unknown) => rows.filter(has).length
  expect({
    tiers: rows.flatMap(row => row.royalty).length,
    withTiers: count(row => row.royalty.length),
    covers: count(row => row.cover),
    files: count(row => row.files.takes.length),
    images: count(row => row.images),
    sound: count(row => row.audio),
    dollars: count(row => row.price.currency === 'USD'),
    questions: new Set(rows.map(row => row.ai.question).filter(Boolean)).size,
    refuseAi: count(row => row.ai.accepts === 'no'),
    verified: count(row => row.status === 'verified'),
    closed: count(row => !row.open),
    trims: rows.flatMap(row => row.print?.trims ?? []).length,
    subjects: SUBJECTS.length,
  }).toEqual({
    tiers: 19,
    withTiers: 11,
    covers: 24,
    files: 31,
    images: 6,
    sound: 9,
    dollars: 41,
    questions: 8,
    refuseAi: 8,
    verified: 31,
    closed: 5,
    trims: 16 + 5 + 6 + 32 + 20,
    subjects: 138,
  })
  for (const row of rows) {
    expect(!!row.print, row.id).toBe(row.for === 'print')
    expect(row.open || row.closed, row.id).toBeTruthy()
  }
})

test('no checklist has a blank where a text belongs', () => {
  const SOLD_NOWHERE = ['kindle-comixology', 'scribble-hub', 'kindle-vella', 'radish']
  for (const row of rows) {
    const nested = [row.ai, row.cover, row.audio, row.images, ...row.royalty].filter(part => part !== null)
    const texts = [row.about, row.pays, ...nested.map(part => part.note), row.print?.coverFile ?? 'none']
    if (row.id !== 'scribble-hub') texts.push(row.files.note)
    if (!SOLD_NOWHERE.includes(row.id)) texts.push(row.price.note)
    expect(texts, row.id).not.toContain('')
    expect(row.know.length, row.id).toBeGreaterThanOrEqual(2)
    expect(!row.open || row.steps.length > 0, row.id).toBe(true)
    expect(row.sources[0], row.id).toMatch(/^https:\/\/[a-z0-9.-]+$/)
  }
})
