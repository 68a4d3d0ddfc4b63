import { expect, test } from 'vitest'
import type { EngineCard } from '../../studio/types.ts'
import { suggestedFor } from './reads.ts'

const engine = (id: string, languages: string[], possible = true) =>
  ({ id, languages, possible, fit: { rating: 'great' } }) as unknown as EngineCard
const ENGINES = [engine('qwen', ['en', 'de'], false), engine('kokoro', ['en']), engine('edge', ['*'])]

test.each([
  ['en', 'kokoro'],
  ['en-GB', 'kokoro'],
  [undefined, 'kokoro'],
  ['de', 'edge'],
])('for a book in %s: %s', (language, id) => expect(suggestedFor(ENGINES, 'kokoro', language)).toBe(id))

test('nothing is suggested that can’t read the book', () =>
  expect(suggestedFor(ENGINES.slice(0, 2), 'kokoro', 'de')).toBe(''))
