// What the suite's background work asks of the studio site. The site's pages are known by their cookie, the suite by
// its app token, which counts for nothing when a cookie comes with it.

import { type Answer, type Ask, type Json, json, type Routes } from './http.ts'
import type { Person } from './people.ts'
import type { Services } from './services.ts'

export function ai({ people, store }: Services): Routes {
  const { routes, keys } = store('ai', () => ({
    routes: {} as Record<number, Json>,
    keys: {} as Record<number, string[]>,
  }))

  const known = (work: (person: Person, ask: Ask) => Answer) => (ask: Ask) => {
    const person = ask.cookies.size ? people.visitor(ask) : people.byAppToken(ask.bearer)
    return person ? work(person, ask) : json({ success: false, error: 'Sign in again.' }, 401)
  }

  const actions: Routes = {
    pair(ask) {
      const session = people.sessionOf(ask)
      const person = people.visitor(ask)
      if (!session || !person) return json({ success: false, error: 'Sign in again.' }, 401)
      const { csrf_token, app_id } = ask.fields
      if (csrf_token !== session.csrf || !/^[0-9a-f]{32}$/.test(String(app_id)))
        return json({ success: false, error: 'Reload the page and try again.' }, 403)
      return json({ success: true, token: people.giveAppToken(person) })
    },
    unpair: known((_person, { bearer }) => {
      people.dropAppToken(bearer)
      return json({ success: true })
    }),
    status: known(person => json({ success: true, route: '', ...routes[person.id], keys: keys[person.id] ?? [] })),
    route: known((person, { fields }) => {
      routes[person.id] = fields
      return json({ success: true, ...fields })
    }),
    follow: known(() => json({ success: true })),
    providers: known(() =>
      json({ success: true, providers: [{ id: 'openai', name: 'OpenAI', prefix: 'sk-', url: '', hint: '' }] }),
    ),
  }
  const byAction: Routes[string] = ask => {
    const action = ask.url.searchParams.get('action') ?? ''
    return Object.hasOwn(actions, action)
      ? actions[action]!(ask)
      : json({ success: false, error: 'Unknown action.' }, 400)
  }

  return {
    'GET /api/desktop-ai.php': byAction,
    'POST /api/desktop-ai.php': byAction,
    'POST /api/test-api-key.php': known((_person, { fields }) =>
      String(fields.api_key).startsWith('sk-')
        ? json({ success: true })
        : json({ success: false, error: 'The company does not know this key.' }),
    ),
    'POST /api/manage-api-keys.php': known((person, { fields }) => {
      keys[person.id] = [...(keys[person.id] ?? []), String(fields.provider)]
      return json({ success: true })
    }),
  }
}
