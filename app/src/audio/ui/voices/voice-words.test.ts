import { expect, test } from 'vitest'
import type { EngineCard } from '../../studio/types.ts'
import { parseChange, wentBy, withChange, withGender, withTraits } from './designer/designer-words.ts'
import { groupOf, inCardOrder, optionWords, tileWords } from './voice-words.ts'

test.each([
  [
    { gender: 'female', accent: 'British', description: 'British female voice' },
    ['British', 'Emma · female', 'Female · British'],
  ],
  [{ gender: 'neutral', description: 'OpenAI voice' }, ['Voices', 'Emma', '']],
  [{ kind: 'my', gender: 'male', description: 'Gruff' }, ['My voices', 'Emma · male', 'Male · your voice · Gruff']],
  [{ kind: 'starter', accent: 'Irish', description: 'Warm' }, ['Quillane voices', 'Emma · Warm', 'Irish']],
])('a voice in a list and on a tile: %o', (more, words) => {
  const voice = { id: 'x', label: 'Emma', ...more }
  expect([groupOf(voice), optionWords(voice), tileWords(voice)]).toEqual(words)
})

test.each([
  ['edge', ['edge', 'kokoro', 'big', 'small']],
  ['small', ['kokoro', 'edge', 'small', 'big']],
])('cards when %s is recommended', (recommended, order) => {
  const engine = (id: string, rating: string, possible = true) => ({ id, possible, fit: { rating } }) as EngineCard
  const all = [engine('big', 'no'), engine('small', 'good', false), engine('kokoro', 'good'), engine('edge', 'great')]
  expect(inCardOrder(all, recommended).map(({ id }) => id)).toEqual(order)
})

test.each([
  ['like take 2 but deeper and slower', 1, 'deeper and slower'],
  ['take 3', 2, ''],
  ['Take #1 only slower', 0, 'slower'],
  ['older and slower', -1, 'older and slower'],
  ['take 2, but older', 1, 'but older'],
  ['deeper than take 3', 2, 'deeper than'],
  ['take 2 without the accent', 1, 'without the accent'],
  ['a mistake 2 take 12', -1, 'a mistake 2 take 12'],
])('the request “%s”', (request, base, change) => expect(parseChange(request)).toEqual({ base, change }))

test('what is added to a description', () => {
  expect([
    withTraits('Gruff', 'A man.'),
    withTraits('Gruff!', 'A man.'),
    withTraits('', 'A man.'),
    withChange('Gruff.', 'older'),
    withGender('Shepherd, human', 'female'),
    withGender('Salt in HIS voice', 'female'),
    withGender('Gruff', 'neutral'),
  ]).toEqual([
    'Gruff. A man.',
    'Gruff! A man.',
    'A man.',
    'Gruff. Older.',
    'A woman. Shepherd, human',
    'Salt in HIS voice',
    'Gruff',
  ])
  const notes = ['Went by the words.', 'BBC style', ''].map(note => wentBy({ description: '', unsure: false, note }))
  expect(notes).toEqual([' (went by the words)', ' (BBC style)', ''])
})
