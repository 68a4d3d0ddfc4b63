import { expect, test } from 'vitest'
import { QF_STORES } from './stores.ts'

const rows = QF_STORES.stores

test('every store has every column and an id of its own', () => {
  const columns = Object.keys(rows[0]).join(' ')
  for (const row of rows) {
    expect(Object.keys(row).join(' '), row.id).toBe(columns)
    expect(!!row.print, row.id).toBe(row.for === 'print')
    expect(row.open || row.closed, row.id).toBeTruthy()
  }
  expect(new Set(rows.map(row => row.id)).size).toBe(rows.length)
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
