import { expect, test } from 'vitest'
import models from '../../local-ai/catalog/data/models.json' with { type: 'json' }
import { QF_LICENCES } from './licences.ts'
import type { LicenceRow } from './types.ts'

const rows = QF_LICENCES.models

function tally(of: (row: LicenceRow) => string | number) {
  const counts: Record<string, number> = {}
  for (const row of rows) counts[of(row)] = (counts[of(row)] ?? 0) + 1
  return counts
}

test('the table keeps its counts, and an id names one row', () => {
  expect(tally(row => row.kind)).toEqual({ writer: 37, art: 19, voice: 7, listen: 3 })
  expect(tally(row => row.sell)).toEqual({ yes: 50, conditions: 13, unclear: 3 })
  expect(tally(row => row.status)).toEqual({ verified: 58, partly: 6, unverified: 2 })
  expect(tally(row => row.conditions.length)).toEqual({ 0: 29, 1: 20, 2: 8, 4: 9 })
  expect(QF_LICENCES.ownership).toHaveLength(6)
  const ids = rows.flatMap(row => [row.id, ...row.ids])
  expect([...new Set(ids.map(id => id.toLowerCase()))]).toEqual(ids)
})

test('every built-in model has a row that names the same licence', () => {
  for (const model of models) {
    expect(rows.find(row => row.id === model.id)?.licence, model.id).toContain(model.license)
  }
})
