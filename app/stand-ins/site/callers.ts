// Who may call the site. Its pages are known by their cookie, the suite by its app token, which counts for nothing when
// a cookie comes with it.

import { type Answer, type Ask, type Json, json, type Routes } from './http.ts'
import type { Person } from './people.ts'
import type { Services } from './services.ts'

export const done = (more: Json = {}) => json({ success: true, ...more })
export const refuse = (error: string, status = 200) => json({ success: false, error }, status)

/** For the suite, and for a page of somebody who is signed in. */
export const known =
  ({ people }: Pick<Services, 'people'>, work: (person: Person, ask: Ask) => Answer) =>
  (ask: Ask) => {
    const person = ask.cookies.size ? people.visitor(ask) : people.byAppToken(ask.bearer)
    return person ? work(person, ask) : refuse('Sign in again.', 401)
  }

/** By the `action` in the address. */
export const byAction =
  (actions: Routes): Routes[string] =>
  ask => {
    const action = ask.url.searchParams.get('action') ?? ''
    return Object.hasOwn(actions, action) ? actions[action]!(ask) : refuse('Unknown action.', 400)
  }

export type PageActions = Record<string, (person: Person, fields: Json) => Answer>

/** By the `action` in the body. The page sends its anti-forgery token with every call: another site's page has none. */
export const pageCalls =
  ({ people }: Pick<Services, 'people'>, actions: PageActions): Routes[string] =>
  ask => {
    const session = people.sessionOf(ask)
    const person = people.visitor(ask)
    if (!session || !person) return refuse('The site has signed you out. Reload the page (F5) to go on.', 401)
    if (ask.fields.csrf_token !== session.csrf) return refuse('Reload the page and try again.', 403)
    const action = String(ask.fields.action)
    return Object.hasOwn(actions, action) ? actions[action]!(person, ask.fields) : refuse('Unknown action.', 400)
  }
