/*
 * Runs the lookups of the timeline over one small map, with places picked close to their
 * tolerances. The same place is tried with and without sentences already lit, since `glowing`
 * depends on that and `begunLast` doesn't. Moments taken from this map are then looked up in a
 * stretched copy, as after a new recording.
 */
import { expect, test } from 'vitest'
import { begunLast, glowing, heardBetween, momentAt, placeOf } from './timeline.ts'

const MAP = [
  { lineId: 'title', t0: 0, t1: 2 },
  { lineId: 'one', t0: 3, t1: 5 },
  { lineId: 'gap', t0: 5, t1: 5, missing: true as const },
  { lineId: 'two', t0: 5.2, t1: 7 },
  { lineId: 'three', t0: 9, t1: 11 },
]

test.each([
  ['the title', 1, [], [], []],
  ['a jump to a start that lands a hair short', 2.9999, [], ['one'], ['one']],
  ['a short pause', 5.1, ['one'], ['one'], ['one']],
  ['the next sentence, just begun', 5.3, ['one'], ['one', 'two'], ['two']],
  ['the same after a jump', 5.3, [], ['two'], ['two']],
  ['a long pause', 8, ['two'], [], ['two']],
])('what is lit in %s', (_, place, lit, toListener, atWork) => {
  expect([glowing(MAP, place, lit), begunLast(MAP, place)]).toEqual([toListener, atWork])
})

// The jump forwards covers 1.6 seconds, just over the limit of 1.5, so the end of 'one' at 5
// doesn't count.
test.each([
  ['within a sentence', 3.5, 4.5, []],
  ['over its end', 4.9, 5.1, ['one']],
  ['to the very end', 10.9, 11, ['three']],
  ['a jump forwards', 4.9, 6.5, []],
  ['a jump back', 5.1, 4.9, []],
  ['after a pause', null, 5.1, []],
])('what was heard: %s', (_, last, place, ids) => {
  expect(heardBetween(MAP, last, place)).toEqual(ids)
})

const SLOWER = MAP.map(entry => ({ ...entry, t0: entry.t0 * 2, t1: entry.t1 * 2 }))

// 8.5 is 3.3 after the start of 'two' at 5.2; in the slower map that sentence starts at 10.4,
// which gives 13.7.
test.each([
  ['within a sentence', 6, 11.2],
  ['in the pause after one', 8.5, 13.7],
  ['before the first', 0, 0],
])('a moment %s is found in a new recording', (_, t, now) => {
  expect(placeOf(MAP, momentAt(MAP, t))).toBe(t)
  expect(placeOf(SLOWER, momentAt(MAP, t))).toBeCloseTo(now)
})

test('one that an older version kept, or whose sentence is gone, is found by its seconds', () => {
  expect([placeOf(SLOWER, { t: 6 }), placeOf(SLOWER, { t: 6, line: 'gone', into: 1 })]).toEqual([6, 6])
})
