/*
 * Sends answerTo a question that none of its answerers takes, so what is tested is the fallback: a
 * value made up from the schema if there is one, otherwise PLAIN_ANSWER. The tests vary nothing
 * but the response format.
 */
import { expect, test } from 'vitest'
import { answerTo, PLAIN_ANSWER } from './index.ts'

const ask = (response_format: object) =>
  answerTo({ messages: [{ role: 'user', content: 'Anything.' }], response_format })

test('as with the real engine, only a schema makes the answer JSON', () => {
  expect(ask({ type: 'json_object' })).toBe(PLAIN_ANSWER)
  expect(ask({ type: 'json_object', schema: { type: 'object' } })).toBe('{}')
})

test('a question that no answerer knows gets what its schema allows', () => {
  const schema = {
    type: 'object',
    required: ['more'],
    properties: {
      kind: { enum: ['a', 'b'] },
      stars: { type: 'integer', minimum: 3, maximum: 5 },
      share: { type: 'number', exclusiveMinimum: 0, exclusiveMaximum: 1 },
      tags: { type: 'array', minItems: 2, items: { type: ['string', 'null'], maxLength: 5 } },
      tree: { $ref: '#/$defs/tree' },
    },
    $defs: { tree: { properties: { under: { $ref: '#/$defs/tree' } } } },
  }
  expect(JSON.parse(ask({ type: 'json_schema', json_schema: { schema } }))).toMatchObject({
    kind: 'a',
    stars: 3,
    share: 0.5,
    tags: ['Stand', 'Stand'],
    tree: { under: {} },
    more: expect.any(String),
  })
})
