// One call to one of the maker's services. It always resolves: without a reply the status is 0.

import { parseJson } from '../../common/files/json.ts'
import { textUpTo } from '../../common/text-up-to.ts'
import { recordOf } from '../../common/values.ts'
import type { Fetch } from '../../desktop/types.ts'

export type Json = Record<string, unknown>

export interface Reply {
  /** 0: nothing answered. */
  status: number
  json: Json
}

export interface Call {
  method?: string
  headers?: Record<string, string>
  body?: Json
  timeoutMs?: number
}

/** An answer's object; null when it is no JSON or a bare value. The services write an empty object as `[]`. */
function bodyOf(text: string): Json | null {
  const value = parseJson(text)
  return typeof value === 'object' && value !== null ? recordOf(value) : null
}

/** The copy of a very long audiobook takes a quarter of it. */
const LONGEST_ANSWER = 64 * 1024 * 1024

/** What a service answered, as `bodyOf` reads it; null also when it goes on and on. */
export async function answerOf(answer: Response) {
  const text = await textUpTo(answer, LONGEST_ANSWER)
  return text === null ? null : bodyOf(text)
}

export const OFFLINE: Json = {
  ok: false,
  offline: true,
  error: 'Can’t reach Quillane Forge. Check your connection, then try again.',
}

export const timeLimit = (ms: number | undefined) => (ms === undefined ? undefined : AbortSignal.timeout(ms))

/** JSON out and in; null for a body that is none. */
export async function callService(fetch: Fetch, address: string, { method, headers, body, timeoutMs }: Call) {
  const answer = await fetch(address, {
    method: method ?? (body ? 'POST' : 'GET'),
    headers: { ...(body && { 'Content-Type': 'application/json' }), Accept: 'application/json', ...headers },
    ...(body && { body: JSON.stringify(body) }),
    cache: 'no-store',
    signal: timeLimit(timeoutMs),
  })
  return { status: answer.status, json: await answerOf(answer) }
}
