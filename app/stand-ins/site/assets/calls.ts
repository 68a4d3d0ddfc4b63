// How the writing pages reach the site, and their own elements.

export type Json = Record<string, unknown>

export const $ = <T extends HTMLElement = HTMLElement>(id: string) => document.getElementById(id) as T

export const sentenceOf = (error: unknown) => (error instanceof Error ? error.message : String(error))

/** What a request needs to count as this page's own. */
export const payload = (request: Json) => ({ ...request, csrf_token: document.body.dataset.xtCsrf })

export async function call(endpoint: string, request: Json, isLast = false) {
  const asked = fetch(`/api/${endpoint}.php`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Accept: 'application/json' },
    body: JSON.stringify(payload(request)),
    keepalive: isLast,
  })
  // Offline, or something on the way answered in the site's place.
  const body: Json = await asked.then(answer => answer.json()).catch(() => ({ error: 'The site can’t be reached.' }))
  if (!body.success) throw new Error(String(body.error))
  return body
}
