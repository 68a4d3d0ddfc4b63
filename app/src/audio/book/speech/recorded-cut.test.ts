import { expect, test } from 'vitest'
import { isNamedBy } from '../cast/labels.ts'
import { cutAgain, placesNow, sayingOf } from './recorded-cut.ts'
import { buildLines, segmentsBefore, segmentsOf } from './segment.ts'

const names = (label: string, key: string) => isNamedBy(label, { key, name: key })
const speakerOf = (_: number, q: number) => (q ? null : 'vane')

/** A paragraph's lines now, once nothing of it and once all of it was recorded under the rules of before. */
function cut(paragraph: string, options = {}) {
  const before = buildLines([paragraph], { ...options, segments: segmentsBefore })
  return [new Set<string>(), new Set(before.map(sayingOf))].map(recorded =>
    cutAgain(['Before it.', paragraph], { names, ...options }, recorded).slice(1),
  )
}
const texts = (lines: { text: string }[]) => lines.map(({ text }) => text)

test.each([
  [
    '‘It’s all from the ’60s, I was told yesterday,’ said Vane.',
    ['‘It’s all from the ’60s, I was told yesterday,’', 'said Vane.'],
    ['‘It’s all from the’', '60s, I was told yesterday,’ said Vane.'],
  ],
  ['Silence. Then: “Nobody.”', ['Silence. Then:', '“Nobody.”'], ['Silence. Then:', '“Nobody.”']],
  ['Vane: “Nobody.”', ['“Nobody.”'], ['“Nobody.”']],
])('%s', (paragraph, now, recorded) => {
  expect(cut(paragraph, { speakerOf }).map(texts)).toEqual([now, recorded])
})

test('words that nobody said are a line of their own beside what is recorded', () => {
  const narrated = cut('Then: “Run!”', { speakerOf: () => null })
  expect(narrated.map(texts)).toEqual([['Then: “Run!”'], ['Then:', '“Run!”']])
})

test('recorded lines know their places among the pieces of now', () => {
  const paragraph = `Er kam am 12. Juni mit dem Zug, der um drei Uhr ankam. „Ja, ich weiß es“, sagte er.`
  const lines = buildLines([paragraph], { speakerOf, segments: segmentsBefore, noMerge: true })
  expect(lines).toHaveLength(4)
  placesNow(lines, [paragraph])
  const pieces = segmentsOf(paragraph)
  expect(lines.map(({ refs }) => refs.map(({ seg }) => pieces[seg].kind))).toEqual([
    ['narration'],
    ['narration'],
    ['quote'],
    ['narration'],
  ])
})
