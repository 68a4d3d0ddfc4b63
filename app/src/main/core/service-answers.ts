// Reading what the accounts service answers about a person's shelf and readers, whatever form it has.

import type { Refusal } from '../../common/result.ts'
import { ACCOUNTS } from './config.ts'
import { parse } from './link-policy.ts'
import { OFFLINE, type Reply } from './service-calls.ts'

/** Its `code` is 'signin', 'offline', 'refused' or 'off' (the service lacks the feature); none when made on this computer. */
export interface Failure extends Refusal {
  /** The field at fault. */
  field?: string
}

/** As text of at most so many characters; '' for what is no text or number. */
export function cut(value: unknown, most: number) {
  const text = typeof value === 'string' || typeof value === 'number' ? String(value) : ''
  return text.length <= most ? text : [...text.slice(0, 2 * most)].slice(0, most).join('')
}

/** A whole number that fits 31 bits, else 0. */
export function count(value: unknown) {
  const n = typeof value === 'number' || typeof value === 'string' ? Math.trunc(Number(value)) : 0
  return n > 0 && n <= 0x7fffffff ? n : 0
}

/** The address when it is on the accounts service, else ''. */
export function serviceAddress(value: unknown) {
  const url = typeof value === 'string' ? parse(value) : null
  return url?.origin === ACCOUNTS && url.protocol !== 'blob:' ? url.href : ''
}

export const accepted = ({ status, json }: Reply) => status === 200 && json.ok === true

export interface Sentences {
  signIn: string
  /** The sentence when the answer says that the feature is missing, else ''. */
  off(answer: Reply): string
}

/** Why an answer was not accepted. `otherwise` is said when the service gives no sentence. */
export function failureOf(answer: Reply, sentences: Sentences, otherwise: string): Failure {
  const { status, json } = answer
  if (!status) return { ok: false, code: 'offline', error: String(OFFLINE.error) }
  if (status === 401) return { ok: false, code: 'signin', error: sentences.signIn }
  const off = status === 404 && sentences.off(answer)
  if (off) return { ok: false, code: 'off', error: off }
  const error = cut(json.error, 400) || cut(json.message, 400) || otherwise
  return { ok: false, code: 'refused', field: cut(json.field, 20), error }
}

/** The last good answer, for a while. A read that began before `drop` does not become it: it may be out of date. */
export function lastRead<State>(freshMs: number) {
  let kept: { state: State; at: number } | null = null
  let drops = 0
  return {
    fresh: () => (kept && Date.now() - kept.at < freshMs ? kept.state : null),
    /** Call before asking; what it gives takes the answer. */
    begin() {
      const began = drops
      return (state: State) => {
        if (began === drops) kept = { state, at: Date.now() }
        return state
      }
    },
    drop() {
      kept = null
      drops++
    },
  }
}
