// Asks a company whether it takes a key: straight from here, with a request that makes nothing and costs nothing.

import { refusal } from '../../../common/result.ts'
import type { Fetch } from '../../../desktop/types.ts'
import type { KeyTest } from '../../host/channels.ts'
import type { Provider } from './providers.ts'

const PATIENCE_MS = 15_000

const AUTH = new Map<string, (key: string) => Record<string, string>>([
  ['goog', key => ({ 'x-goog-api-key': key })],
  ['anthropic', key => ({ 'x-api-key': key, 'anthropic-version': '2026-10-21' })],
  ['bfl', key => ({ 'x-key': key })],
  ['ideogram', key => ({ 'Api-Key': key })],
  ['fal', key => ({ Authorization: `Key ${key}` })],
])

function verdictOf({ label, forbiddenOk }: Provider, status: number): KeyTest {
  if (status >= 200 && status < 300) return { ok: true }
  if (status === 403 && forbiddenOk) return { ok: true, unchecked: true }
  if ([400, 401, 403, 422].includes(status))
    return refusal(`${label} did not accept this key. Check that you copied all of it and that it is still active.`)
  if (status === 402 || status === 429)
    return refusal(`${label} says this key is out of credit or over its rate limit. Check billing with ${label}.`)
  return refusal(`${label} answered with an error (${status}). Try again in a minute.`)
}

export async function testKey(fetch: Fetch, provider: Provider, key: string): Promise<KeyTest> {
  if (!provider.test) return { ok: true, unchecked: true }
  const headers = AUTH.get(provider.auth)?.(key) ?? { Authorization: `Bearer ${key}` }
  const limit = new AbortController()
  const timer = setTimeout(() => limit.abort(), PATIENCE_MS)
  try {
    // A redirect would take the key along.
    const answer = await fetch(provider.test, { headers, redirect: 'manual', signal: limit.signal })
    answer.body?.cancel().catch(() => {})
    // A firewall's page in the company's place: the companies answer none.
    if (answer.ok && /html/i.test(answer.headers.get('content-type') ?? '')) throw new Error('A page answered.')
    return verdictOf(provider, answer.status)
  } catch {
    return refusal(`Could not reach ${provider.label}. Check your internet connection and try again.`, 'offline')
  } finally {
    clearTimeout(timer)
  }
}
