/*
 * Checks which lines a paragraph gets when recordings made under older cutting rules exist. The
 * helper builds the old lines, turns them into a set of sayings, and runs cutAgain once with an
 * empty set and once with that set, so each case compares today's cut with the kept one. The last
 * test takes the places of old lines instead, which placesNow rewrites in the lines themselves.
 */
import { expect, test } from 'vitest'
import { isNamedBy } from '../cast/labels.ts'
import { cutAgain, placesNow, sayingOf } from './recorded-cut.ts'
import { buildLines, segmentsBefore, segmentsOf } from './segment.ts'

const names = (label: string, key: string) => isNamedBy(label, { key, name: key })
/**
 * Only quote 0 is vane's; a later quote falls to the narrator.
 */
const speakerOf = (_: number, q: number) => (q ? null : 'vane')

/** A paragraph's lines now, once nothing of it and once all of it was recorded under the rules of before. */
function cut(paragraph: string, options = {}, rules: 1 | 2 = 1) {
  const before = buildLines([paragraph], { ...options, segments: text => segmentsBefore(text, rules) })
  // The paragraph in front gives the tested one index 1, so a mix-up of a chapter's and a lone
  // paragraph's numbering could show; slice(1) drops its line again.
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

test('a Japanese paragraph stays as its narrator read it until somebody else speaks in it', () => {
  const speech = '「あの手紙は、今朝からずっと台所の机の上に置いたままにしているけれど、本当に開けないの？」'
  const told = 'と兄の航が言った。帽子をかぶったまま戸口に立って、窓の外の灯台の光をずっと見つめている。'
  const paragraph = speech + told
  const before = buildLines([paragraph], { segments: text => segmentsBefore(text, 2) })
  const [now, recorded] = cut(paragraph, { speakerOf: () => null }, 2)
  expect(texts(now)).not.toEqual(texts(before))
  expect(texts(recorded)).toEqual(texts(before))
  // With vane as speaker of quote 0 the old narrator lines no longer fit, so the paragraph is cut
  // as of now although all of it was recorded.
  expect(cut(paragraph, { speakerOf }, 2)[1].map(({ voice, text }) => [voice, text])).toEqual([
    ['vane', speech],
    ['narrator', told],
  ])
})

test('a word in a speech that had a speaker of its own stays recorded so', () => {
  const paragraph = '「あの“灯台”という言葉を、兄は一度も口にしたことがなかったのに、今朝は違った。」'
  const before = buildLines([paragraph], { speakerOf: () => 'vane', segments: text => segmentsBefore(text, 2) })
  // The inner quote already had number 0 under the old rules, so the outer speech, also 0, does
  // not count as newly spoken and the old lines stay.
  expect(cut(paragraph, { speakerOf: () => 'vane' }, 2).map(texts)).toEqual([[paragraph], texts(before)])
})

test('words that nobody said are a line of their own beside what is recorded', () => {
  const narrated = cut('Then: “Run!”', { speakerOf: () => null })
  // The old cut dropped “Then:” as a label, so only the speech was recorded; the label comes back
  // as a separate line, sorted in front by its place.
  expect(narrated.map(texts)).toEqual([['Then: “Run!”'], ['Then:', '“Run!”']])
})

test('recorded lines know their places among the pieces of now', () => {
  const paragraph = `Er kam am 12. Juni mit dem Zug, der um drei Uhr ankam. „Ja, ich weiß es“, sagte er.`
  const lines = buildLines([paragraph], { speakerOf, segments: text => segmentsBefore(text, 1), noMerge: true })
  expect(lines).toHaveLength(4)
  // Without merging there are four old pieces. The first two lie in what is one sentence now, so
  // both get piece 0, and the speech and its tag get 1 and 2.
  placesNow(lines, [paragraph], 1)
  const pieces = segmentsOf(paragraph)
  expect(lines.map(({ refs }) => refs.map(({ seg }) => pieces[seg].kind))).toEqual([
    ['narration'],
    ['narration'],
    ['quote'],
    ['narration'],
  ])
})
