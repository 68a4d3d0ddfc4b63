// One call to one of the maker's services. It always resolves: without a reply the status is 0.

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

export const isRecord = (value: unknown): value is Json => typeof value === 'object' && value !== null

/** A text of an answer; '' when it holds none. */
export const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

export function readJson(text: string): Json | null {
  try {
    const value: unknown = JSON.parse(text)
    return isRecord(value) ? value : null
  } catch {
    return null
  }
}

export const OFFLINE: Json = {
  ok: false,
  offline: true,
  error: 'Can’t reach Quillane Forge. Check your connection, then try again.',
}

export const within = (ms: number | undefined) => (ms === undefined ? undefined : AbortSignal.timeout(ms))

/** JSON out and in; null for a body that is none. */
export async function callService(fetch: Fetch, address: string, { method, headers, body, timeoutMs }: Call) {
  const answer = await fetch(address, {
    method: method ?? (body ? 'POST' : 'GET'),
    headers: { ...(body && { 'Content-Type': 'application/json' }), Accept: 'application/json', ...headers },
    ...(body && { body: JSON.stringify(body) }),
    cache: 'no-store',
    signal: within(timeoutMs),
  })
  return { status: answer.status, json: readJson(await answer.text()) }
}
