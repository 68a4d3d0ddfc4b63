import { expect, test } from 'vitest'
import { LOCAL, SERVICES } from '../../audio/voice/engines.ts'
import models from '../../local-ai/catalog/data/models.json' with { type: 'json' }
import { QF_LICENCES } from './licences.ts'

const rows = QF_LICENCES.models

test('an id names one row', () => {
  const ids = rows.flatMap(row => [row.id, ...row.ids])
  expect([...new Set(ids.map(id => id.toLowerCase()))]).toEqual(ids)
})

test('every built-in model has a row that names the same licence', () => {
  for (const model of models) {
    expect(rows.find(row => row.id === model.id)?.licence, model.id).toContain(model.license)
  }
})

test('a licence that is kept at a foundation is linked itself, and not the front page', () => {
  const kept = rows.filter(({ url }) => /apache|opensource/.test(url))
  expect(kept.filter(({ url }) => new URL(url).pathname === '/').map(({ id }) => id)).toEqual([])
})

test('a row answers for every voice that can narrate a book for sale', () => {
  const ids = rows.flatMap(row => [row.id, ...row.ids])
  expect(
    [...LOCAL, ...SERVICES.map(({ id }) => ({ id: `service:${id}` }))].filter(({ id }) => !ids.includes(id)),
  ).toEqual([])
})
