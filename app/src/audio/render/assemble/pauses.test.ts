import { expect, test } from 'vitest'
import { isTag, naturalGap, shapeDb, steady, turnGap } from './index.ts'

const line = (text: string, more = {}) => ({
  id: 'l1',
  text,
  voice: 'narrator',
  kind: 'narration',
  paraWords: 40,
  speech: false,
  ...more,
})
const after = line('The bell began to ring over the water.')
const said = (text: string, voice: string) => line(text, { kind: 'quote', voice, speech: true, paraWords: 9 })
const vary = 0.92 + 0.16 * steady('l1')

test.each([
  ['a plain end', line('She had counted the boats in the harbour twice.'), after, 'line', 1],
  ['trailing off', line('She had counted the boats in the harbour, but then…'), after, 'line', 1.45],
  ['cut off, inside a quote', line('“She had counted all the boats in the—”'), after, 'line', 0.55],
  ['a short line', line('She waited.'), after, 'line', 0.88],
  [
    'a quick exchange',
    said('“I counted nine of them out there.”', 'a'),
    said('“Nine of them?”', 'a'),
    'paragraph',
    0.62,
  ],
  ['a new speaker', line('She looked at him for a very long time.'), said('“Nine of them?”', 'a'), 'paragraph', 0.75],
  ['quote to quote', said('“I counted nine of them out there.”', 'a'), said('“Nine?”', 'b'), 'paragraph', 0.3],
  ['a German one', said('„Ich habe da draußen neun davon gezählt.“', 'a'), said('„Neun?“', 'b'), 'paragraph', 0.3],
] as const)('%s', (_, a, b, where, factor) => {
  expect(naturalGap(a, b, 1, where)).toBeCloseTo(factor * vary, 10)
})

test('a shaped pause keeps near the usual one', () => {
  const never = said('“Never—”', 'a')
  expect(naturalGap(never, after, 1, 'line')).toBe(Math.max(0.45, 0.55 * 0.88 * vary))
  expect(naturalGap(never, said('“Nine?”', 'b'), 1, 'paragraph')).toBe(0.25)
  expect([naturalGap(never, after, 0.9, 'line', false), naturalGap(never, after, 0, 'line')]).toEqual([0.9, 0])
})

test('turns inside a paragraph', () => {
  const quote = (text: string) => ({ text, voice: 'a', kind: 'quote' })
  const told = (text: string) => ({ text, voice: 'narrator', kind: 'narration' })
  expect(turnGap(quote('“Nine,”'), told('she said.'), 0.42)).toBeCloseTo(0.189)
  expect(turnGap(quote('„Neun“'), told(', sagte Mara.'), 0.42)).toBeCloseTo(0.189)
  expect(turnGap(quote('「九」'), told('と澪は言った。'), 0.42)).toBeCloseTo(0.189)
  expect(turnGap(quote('“Nine.”'), told('Mara said.'), 0.42)).toBeCloseTo(0.273)
  expect(turnGap(quote('“Nine.”'), told('Mara looked over the water and counted them.'), 0.42)).toBeCloseTo(0.252)
  expect(turnGap(told('Mara said.'), told('Then she left.'), 0.42)).toBe(0.42)
})

test('speech tags and moods set the level', () => {
  const tags = [
    'she said.',
    '“Nine,” she said.',
    'She looked over the water and said that nine was enough.',
    'She left.',
  ]
  expect(tags.map(text => isTag({ kind: 'narration', text }))).toEqual([true, false, false, false])
  const levels = ['“Go,” she whispered.', '“Go!” she shouted.', 'She went.'].map(text => shapeDb(text, 1, 3))
  expect(levels).toEqual([-5, 2.5, 0])
  expect([shapeDb('She went.', 0, 3), shapeDb('She went.', 2, 3), shapeDb('She went.', 0, 2)]).toEqual([1.2, -1.2, 0])
})
