import { expect, test } from 'vitest'
import { neighbourOf, placeToResume, recordFrom, withBookmark } from './record.ts'

const row = (id: string, ok: number) => ({ id, renderedSecs: 60, stats: { ok } })
const CHAPTERS = [row('a', 0), row('b', 3), row('c', 0), row('d', 3)]

test.each([
  ['a first visit', '', 0, 'b', 0],
  ['the middle of a chapter', 'b', 56.9, 'b', 56.9],
  ['a finished chapter', 'b', 58, 'd', 0],
  ['the finished last chapter', 'd', 60, 'd', 0],
  ['a chapter that is gone', 'x', 20, 'b', 0],
  ['a chapter that is no longer recorded', 'c', 20, 'c', 20],
  ['the end of one that is no longer recorded', 'c', 59, 'b', 0],
])('the place to resume after %s', (_, cid, t, opens, at) => {
  expect(placeToResume(CHAPTERS, { cid, t })).toEqual({ cid: opens, t: at })
})

test('steps pass over what is not recorded, also from such a chapter', () => {
  const steps = (cid: string) => [neighbourOf(CHAPTERS, cid, -1), neighbourOf(CHAPTERS, cid, 1)]
  expect(['b', 'c', 'd', 'x'].map(steps)).toEqual([
    [undefined, 'd'],
    ['b', 'd'],
    ['b', undefined],
    [undefined, undefined],
  ])
})

test('a record in disorder is read as a usable one', () => {
  expect(recordFrom({ cid: 7, t: -3, opts: { size: 900, rate: 0, easy: 'yes' }, bookmarks: 'none' })).toEqual({
    cid: '',
    t: 0,
    at: 0,
    opts: { size: 32, easy: false, rate: 1 },
    bookmarks: [],
  })
})

test('the 201st bookmark drops the oldest', () => {
  const made = (at: number) => ({ cid: 'b', t: at, text: '', at })
  const full = Array.from({ length: 200 }, (_, at) => made(at))
  const kept = withBookmark(full, made(200))
  expect([kept.length, kept[0].at, kept[199].at]).toEqual([200, 1, 200])
})

test('a double click while it plays makes one bookmark', () => {
  const [first, second] = [10, 10.2].map(t => ({ cid: 'b', t, text: '', at: t }))
  expect(withBookmark(withBookmark([], first), second)).toEqual([second])
})
