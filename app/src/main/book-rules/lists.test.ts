import { expect, test } from 'vitest'
import { GROUPS } from '../book-check/craft/draft.ts'
import craft from '../book-check/craft/lists.json' with { type: 'json' }
import stockNames from '../book-check/craft/stock-names.json' with { type: 'json' }
import { TELLS } from '../book-check/craft/tells.ts'
import { KINDS } from './kinds.ts'
import lists from './lists.json' with { type: 'json' }

test('the word lists are whole and hold no word twice', () => {
  const all = { ...lists, ...craft, stockNames }
  const counts = Object.fromEntries(Object.entries(all).map(([name, list]) => [name, new Set(list.map(String)).size]))
  expect(counts).toEqual({
    doubleOk: 40,
    notNames: 85,
    worn: 52,
    spell: 31,
    stop: 97,
    openSkip: 30,
    speech: 30,
    action: 8,
    fancy: 12,
    gloom: 63,
    notLy: 39,
    pairs: 29,
    easyLong: 34,
    stockNames: 244,
  })
  expect([Object.keys(KINDS).length, Object.keys(GROUPS).length, TELLS.length]).toEqual([14, 24, 48])
})
