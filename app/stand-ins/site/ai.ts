// What the suite's background work asks of the studio site: its token, how the account's AI runs, and own keys.

import { stringOf } from '../../src/common/values.ts'
import { byAction, done, known, refuse } from './callers.ts'
import type { Json, Routes } from './http.ts'
import type { Person } from './people.ts'
import { relayActions } from './relay.ts'
import type { Services } from './services.ts'

const HINT = 'This local site takes any key that begins so, and asks no company.'

const COMPANIES = [
  { id: 'openai', name: 'OpenAI', api_key_url: 'https://platform.openai.com/api-keys', key_prefix: 'sk-' },
  {
    id: 'anthropic',
    name: 'Anthropic',
    api_key_url: 'https://console.anthropic.com/settings/keys',
    key_prefix: 'sk-ant-',
  },
  { id: 'google', name: 'Google', api_key_url: 'https://aistudio.google.com/apikey', key_prefix: 'AIza' },
].map(company => ({ ...company, hint: HINT }))

/** What each person chose. Plain data: a test may change it. */
export function aiChoices({ store }: Pick<Services, 'store'>) {
  const held = store('ai', () => ({
    /** The last route request, whole. */
    routes: {} as Record<number, Json>,
    /** The companies of the saved keys, the newest last. The keys themselves are dropped. */
    keys: {} as Record<number, string[]>,
  }))
  return { ...held, routeOf: (person: Person) => stringOf(held.routes[person.id]?.route) }
}

export function ai(services: Services): Routes {
  const { people } = services
  const { routes, keys, routeOf } = aiChoices(services)

  const actions = byAction({
    pair(ask) {
      const session = people.sessionOf(ask)
      const person = people.visitor(ask)
      if (!session || !person) return refuse('Sign in again.', 401)
      const { csrf_token, app_id } = ask.fields
      if (csrf_token !== session.csrf || !/^[0-9a-f]{32}$/.test(String(app_id)))
        return refuse('Reload the page and try again.', 403)
      return done({ token: people.giveAppToken(person) })
    },
    unpair: known(services, (_person, { bearer }) => {
      people.dropAppToken(bearer)
      return done()
    }),
    status: known(services, person => {
      const provider = keys[person.id]?.at(-1)
      const own_key = provider ? { saved: true, provider, model: '' } : { saved: false }
      return done({ route: '', ...routes[person.id], own_key })
    }),
    route: known(services, (person, { fields }) => {
      if (!['local', 'own_key', 'xandrel'].includes(stringOf(fields.route))) return refuse('Unknown route.', 400)
      routes[person.id] = fields
      return done(fields)
    }),
    follow: known(services, () => done()),
    providers: known(services, () => done({ providers: COMPANIES })),
    // Like every call, it stays in `asked`.
    report: known(services, () => done()),
    ...relayActions(services, routeOf),
  })

  return {
    'GET /api/desktop-ai.php': actions,
    'POST /api/desktop-ai.php': actions,
    'POST /api/test-api-key.php': known(services, (_person, { fields }) =>
      COMPANIES.some(({ id, key_prefix }) => id === fields.provider && stringOf(fields.api_key).startsWith(key_prefix))
        ? done()
        : refuse('The company does not know this key.'),
    ),
    'POST /api/manage-api-keys.php': known(services, (person, { fields }) => {
      keys[person.id] = [...(keys[person.id] ?? []), String(fields.provider)]
      return done()
    }),
  }
}
