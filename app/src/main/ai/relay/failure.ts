// Why a request got no answer: for the person on the site, and as a word for the counts.

import { PersonError } from '../../../common/errors.ts'
import { recordOf, stringOf } from '../../../common/values.ts'

export type FailureKind = 'not_sent' | 'memory' | 'too_long' | 'no_model' | 'stalled' | 'refused' | 'engine' | 'other'

const NOT_DELIVERED = 'not delivered'

export const notDelivered = (sentence: string) => new PersonError(sentence, { code: NOT_DELIVERED })

const KINDS = new Map<string, FailureKind>([
  ['too long', 'too_long'],
  ['no model', 'no_model'],
  ['stalled', 'stalled'],
  ['refused', 'refused'],
  ['empty', 'refused'],
])

const ENGINE = /engine|closed the connection|econnreset|econnrefused|socket/i

export function readFailure(error: unknown) {
  const { code, message, diag } = recordOf(error)
  const sentence = stringOf(message) || 'Local AI could not answer.'
  return { sentence, diag: stringOf(diag), kind: failureKind(stringOf(code).toLowerCase(), sentence) }
}

function failureKind(word: string, sentence: string): FailureKind {
  if (word === NOT_DELIVERED) return 'not_sent'
  if (word === 'memory' || /memory/i.test(sentence)) return 'memory'
  return KINDS.get(word) ?? (ENGINE.test(`${word} ${sentence}`) ? 'engine' : 'other')
}
