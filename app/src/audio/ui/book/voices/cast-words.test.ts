import { expect, test } from 'vitest'
import type { EngineEstimate, Member, Settings } from '../../../studio/types.ts'
import {
  affectedWords,
  dialWords,
  engineNote,
  firstCompared,
  foundWords,
  namesWords,
  paceWords,
  switchWords,
} from './cast-words.ts'
import { roleVoices } from './role-voices.ts'

const voice = (id: string, gender: string, recommended = false) => ({ id, gender, recommended })

test('every role gets a voice of the new engine', () => {
  const edge = [voice('edge:a', 'female'), voice('edge:b', 'male'), voice('edge:c', 'male', true)]
  const preferred = { narrator: 'edge:b', female: 'kokoro:af_heart', child: null }
  expect(Object.values(roleVoices('edge', edge, preferred)).join(' ')).toBe('edge:b edge:c edge:a edge:a edge:c edge:a')
  const qwen = [voice('my:1', 'male'), voice('starter:everett', 'male')]
  expect(roleVoices('qwen-0.6b', qwen)).toMatchObject({ narrator: 'starter:everett', male: 'my:1', child: 'my:1' })
  expect(Object.values(roleVoices('service:azure', []))).toEqual(Array(6).fill(null))
})

test('after a switch the men do not sound like the narrator', () => {
  const men = (...ids: string[]) => ids.map(id => voice(id, 'male'))
  const kokoro = men('kokoro:am_adam', 'kokoro:am_fenrir', 'kokoro:am_michael', 'kokoro:bm_george')
  const asInANewBook = { narrator: 'kokoro:am_michael', male: 'kokoro:am_fenrir', elder: 'kokoro:bm_george' }
  expect(roleVoices('kokoro', kokoro)).toMatchObject(asInANewBook)
  expect(roleVoices('kokoro', kokoro, { narrator: 'kokoro:am_fenrir' }).male).toBe('kokoro:am_adam')
  expect(roleVoices('service:azure', men('azure:a', 'azure:b'))).toMatchObject({ narrator: 'azure:a', male: 'azure:b' })
  expect(roleVoices('service:azure', [voice('azure:f', 'female'), ...men('azure:a')]).male).toBe('azure:a')
})

const estimate = (id: string, kind: EngineEstimate['kind'], minutes: number | null, fits = true) => ({
  id,
  name: id,
  tag: 'Tag',
  kind,
  minutes,
  fits,
})
const TAKES = 'Tag. This book (900 words) takes about 5 min to record on this computer, listening back included.'

test.each([
  [
    'fast',
    [estimate('B', 'expressive', 9, false), estimate('C', 'expressive', 70)],
    `${TAKES} C would be more expressive but take about 1 h 10 min.`,
  ],
  [
    'expressive',
    [estimate('B', 'online', 1), estimate('C', 'fast', 2)],
    `${TAKES} C would be plainer and take about 2 min.`,
  ],
  ['online', [estimate('C', 'fast', 5)], `${TAKES} C would be plainer, in about the same time.`],
  ['fast', [estimate('B', 'fast', 1), estimate('C', 'expressive', null)], TAKES],
] as const)('the note under a %s engine', (kind, others, words) => {
  const estimates = { words: 900, engines: [estimate('A', kind, 5), ...others] }
  expect([engineNote('A', estimates), engineNote('service:openai', estimates)]).toEqual([words, ''])
})

test('going back to an engine brings its recordings back', () => {
  const voices = { extras: [] } as unknown as Settings['voices']
  const [back, first] = ['edge', 'kokoro'].map(engine => switchWords({ voicesWith: { edge: voices } }, engine, 1))
  expect(back).toContain('come back, and so does what was recorded in them. Other sentences will need recording again')
  expect(first).toBe(
    'Every sentence will need recording again with the new voices (1 is recorded now). The old recordings stay until then.',
  )
})

test.each([
  ['m2', 'm2 m4 m1 f2'],
  ['f1', 'f1 f2 m4 m1'],
  ['gone', 'f2 m4 f1 m1'],
])('the voices first compared with the narrator %s', (narrator, ids) => {
  const voices = ['f1', 'm1', 'm2', 'm3', 'f2', 'm4'].map(id => voice(id, id[0], id === 'f2' || id === 'm4'))
  expect(firstCompared(voices, narrator).map(({ id }) => id)).toEqual(ids.split(' '))
})

const found = {
  cast: [{}, {}] as Member[],
  aiUsed: false,
  stopped: false,
  checked: 1,
  of: 3,
  unsure: 0,
  hasQuotes: false,
}

test.each([
  [namesWords(['A']), 'A'],
  [namesWords([...'ABCD']), 'A, B, C and D'],
  [namesWords([...'ABCDE']), 'A, B, C and 2 others'],
  [
    foundWords({ ...found, aiUsed: true, unsure: 1 }),
    'Found 2 characters (checked with your text AI). Lines with a “?” are guesses: check them in Studio.',
  ],
  [
    foundWords({ ...found, aiUsed: true, unchecked: 2 }),
    'Found 2 characters (checked with your text AI in 1 of 3 chapters).',
  ],
  [
    foundWords({ ...found, cast: [], stopped: true }),
    /^Stopped after checking 1 of 3 chapters\. Found 0 characters so far;/,
  ],
  [foundWords({ ...found, cast: [] }), /^No one speaks in quotes/],
  [foundWords({ ...found, cast: [], hasQuotes: true }), /^There are quotes .* it needs a text AI for that/],
  [
    paceWords({ wpm: 200, factor: 0.9 }),
    'Recorded at about 200 words a minute; joined at 180. Nothing is recorded again.',
  ],
  [paceWords({ wpm: 200, factor: 1.02 }), 'Recorded at about 200 words a minute. Nothing is recorded again.'],
  [
    dialWords('kokoro:am_michael', { wpm: 150, dial: 1.2 }),
    /^Michael reads at about 150 .* pauses not counted\. It is recorded at 120% of/,
  ],
  [dialWords('edge:en-US-AndrewMultilingualNeural', { wpm: 150, dial: 1 }), /^Andrew reads /],
  [dialWords('odd', { wpm: 190, dial: 1 }), /^The narrator reads .* recorded as it is\.$/],
  [affectedWords(0, true), 'Saved.'],
  [affectedWords(2, false), '2 sentences use it.'],
  [affectedWords(1, true), '1 sentence uses it; record them again from Chapters or Studio.'],
])('%s', (words, expected) =>
  expect(words).toEqual(expected instanceof RegExp ? expect.stringMatching(expected) : expected),
)
