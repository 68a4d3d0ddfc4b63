import { expect, test } from 'vitest'
import craft from '../book-check/craft/lists.json' with { type: 'json' }
import stockNames from '../book-check/craft/stock-names.json' with { type: 'json' }
import lists from './lists.json' with { type: 'json' }

test('no word list is empty or holds a word twice', () => {
  for (const [name, list] of Object.entries({ ...lists, ...craft, stockNames })) {
    expect(list.length, name).toBeGreaterThan(0)
    expect(new Set(list.map(String)).size, name).toBe(list.length)
  }
})
