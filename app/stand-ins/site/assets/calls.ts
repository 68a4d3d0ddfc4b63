// How the writing pages reach the site, and their own elements.

export type Json = Record<string, unknown>

export const $ = <T extends HTMLElement = HTMLElement>(id: string) => document.getElementById(id) as T

export const sentenceOf = (error: unknown) => (error instanceof Error ? error.message : String(error))

/** What a request needs to count as this page's own. */
export const payload = (request: Json) => ({ ...request, csrf_token: document.body.dataset.xtCsrf })

/** A browser carries no more than 64 KB past the end of a page, all together: a long chapter would be refused. */
const OUTLIVES = 60_000
export const outlive = (requests: readonly unknown[]) => new Blob([JSON.stringify(requests)]).size < OUTLIVES

export async function call(
  endpoint: string,
  request: Json,
  { keepalive = false, signal }: Pick<RequestInit, 'keepalive' | 'signal'> = {},
) {
  const asked = fetch(`/api/${endpoint}.php`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Accept: 'application/json' },
    body: JSON.stringify(payload(request)),
    keepalive,
    signal,
  })
  // Offline, or something on the way answered in the site's place.
  const told: Json = await asked.then(answer => answer.json()).catch(() => ({ error: 'The site can’t be reached.' }))
  if (!told.success) throw new Error(String(told.error))
  return told
}
