/*
 * Checks the shelf that answers questions about library items: which cover and audiobook belong to
 * a book, what a search finds, and how lists are ordered. A small builder fills in the fields a
 * case doesn't care about, and most cases share one set of items.
 */
import { expect, test } from 'vitest'
import type { KeyedItem } from '../../../common/records/library-item.ts'
import { inOrder, shelf } from './library-items.ts'

/**
 * `more` is spread last, so a case can override any default.
 */
const item = (ws: KeyedItem['ws'], kind: KeyedItem['kind'], id: string, title: string, more = {}): KeyedItem => ({
  key: `${ws}:${id}`,
  ws,
  kind,
  id,
  title,
  fromBook: '',
  listenUrl: '',
  sub: '',
  updated: 0,
  cover: '',
  ...more,
})

/**
 * The first book and the manga share the id `1` and differ only in workspace, which shows whether
 * lookups mix them up.
 */
const ITEMS = [
  item('write', 'book', '1', 'The Lighthouse Letters', { updated: 5 }),
  item('write', 'book', '2', 'Volume 10', { updated: 9 }),
  item('write', 'book', '3', 'volume 2', { updated: 7 }),
  item('manga', 'manga', '1', 'Noodles'),
  item('audio', 'audiobook', 'a', 'Read aloud', { fromBook: '1' }),
  item('cover', 'cover', 'c', 'Blue hour', { updated: 1, book: { ws: 'write', id: 1, title: 'Beekeeping in Winter' } }),
  item('cover', 'cover', 'd', 'Red hour', { updated: 2, book: { ws: 'write', id: '1', title: 'x' } }),
]
const names = (list: readonly KeyedItem[]) => list.map(({ title }) => title)

test('a book that wears another’s cover has one, but its own comes first', () => {
  // This cover reaches the audiobook through `also`, the next one through `book`. The borrowed one
  // is newer, 9 against 1, so the second expectation can't pass by date alone.
  const others = item('cover', 'cover', 'o', 'Blue hour', { updated: 9, also: [{ ws: 'audio', id: 'a', title: '' }] })
  const own = item('cover', 'cover', 'p', 'Read aloud', { updated: 1, book: { ws: 'audio', id: 'a', title: '' } })
  const audiobook = ITEMS[4]
  expect(shelf([audiobook, others]).coverFor(audiobook)).toBe(others)
  expect(shelf([audiobook, others, own]).coverFor(audiobook)).toBe(own)

  // One that was only begun opens, and is no cover yet.
  expect(shelf([audiobook, own]).hasCover(audiobook)).toBe(false)
  expect(shelf([audiobook, { ...own, hasArt: true }]).hasCover(audiobook)).toBe(true)
  // A picture on the item itself is enough, even with nothing on the shelf.
  expect(shelf([]).hasCover({ ...audiobook, cover: 'data:image/png;base64,' })).toBe(true)
})

test('a mistyped letter still finds the book, and a cover is found by its book', async () => {
  const { find } = shelf(ITEMS)
  const best = async (query: string) => names((await find(query)) ?? [])[0]
  expect(await best('lighthuose lettres')).toBe('The Lighthouse Letters')
  // The word appears only in the title of the book the cover was made for, not in the cover's own.
  expect(await best('beekeeping')).toBe('Blue hour')
  expect(await find('zzqx')).toEqual([])
})

test('a long list gives the best match first wherever it stands, and stops when nobody waits', async () => {
  const many = Array.from({ length: 1200 }, (_, at) => item('write', 'book', `${at}`, `Lanterns and salt ${at}`))
  // The exact title sits far down the list, behind 1100 others that also begin with the word, so a
  // search that stopped early would miss it.
  many[1100] = item('write', 'book', '1100', 'Lantern')
  const { find } = shelf(many)
  expect(names((await find('lantern')) ?? [])[0]).toBe('Lantern')
  let asked = 0
  // The callback says yes at its first call (1 < 2) and no at the second (2 < 2). The search then
  // has to give up with null, which differs from the empty list of a search without matches, and
  // must not ask a third time.
  expect(await find('lantern', () => ++asked < 2)).toBeNull()
  expect(asked).toBe(2)
})

test('titles are ordered with their numbers, a search keeps the best match first', () => {
  // Plain text order would put “Volume 10” first, by its capital and by its digit 1; the expected
  // order ignores case and compares 2 with 10 as numbers.
  expect(names(inOrder(ITEMS.slice(0, 3), 'title', ''))).toEqual(['The Lighthouse Letters', 'volume 2', 'Volume 10'])
  expect(names(inOrder(ITEMS.slice(0, 3), 'recent', ''))).toEqual(['Volume 10', 'volume 2', 'The Lighthouse Letters'])
  // By date this book would come last, with 5 against 7 and 9. With a query the order given, best
  // match first, has to survive.
  expect(names(inOrder(ITEMS.slice(0, 3), 'recent', 'light'))[0]).toBe('The Lighthouse Letters')
})

test('what goes with a book: the newest cover made for it and its audiobook', () => {
  const { coverFor, audiobookOf, counts } = shelf(ITEMS)
  // Two covers name this book, and `d` wins with `updated` 2 over 1.
  expect(coverFor(ITEMS[0])?.id).toBe('d')
  expect(audiobookOf(ITEMS[0])?.id).toBe('a')
  // The covers name `write` as the workspace, so the manga with the same id gets none.
  expect(coverFor(ITEMS[3])).toBeUndefined()
  expect(counts.get('books')).toBe(3)
})
