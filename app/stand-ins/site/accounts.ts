// The accounts service. It knows a person by the account token alone: a request that brings one of its cookies back
// is refused.

import { type Answer, type Ask, type Json, json, type Routes } from './http.ts'
import type { Person } from './people.ts'
import type { Services } from './services.ts'

export const API = '/wp-json/quillane/v1'

const profile = ({ id, email, name }: Person) => ({ id, email, name })

export const answer = (body: Json, status = 200) =>
  json(body, status, { 'Set-Cookie': 'wp_visit=1; Path=/; Secure; Max-Age=3600' })
export const refuse = (error: string, status = 400, more: Json = {}) => answer({ ok: false, error, ...more }, status)

export const withAccount =
  (people: Services['people']) => (work: (person: Person, ask: Ask) => Answer) => (ask: Ask) => {
    const person = people.byAccountToken(ask.bearer)
    return person && !ask.cookies.has('wp_visit') ? work(person, ask) : refuse('Sign in again.', 401)
  }

export function accounts({ people }: Services): Routes {
  const papers = (person: Person) => ({
    ok: true,
    token: people.giveAccountToken(person),
    account: profile(person),
    handoff: people.giveHandoff(person),
  })

  const signedIn = withAccount(people)

  return {
    [`POST ${API}/login`]({ fields }) {
      const person = people.withPassword(fields.email, fields.password)
      if (person === 'wait') return refuse('Too many tries. Wait a minute, then try again.', 429)
      if (person) return answer(papers(person))
      return refuse('Wrong email or password.', 401, { suggest: people.byEmail(fields.email) ? 'forgot' : 'register' })
    },
    [`POST ${API}/register`]({ fields }) {
      const { email, password, agree_tos } = fields
      if (!/^\S+@\S+\.\S+$/.test(String(email))) return refuse('That is not an email address.')
      if (String(password).length < 8) return refuse('Choose a password of at least 8 characters.')
      if (agree_tos !== true) return refuse('Agree to the terms first.')
      if (people.byEmail(email)) return refuse('This email has an account already.', 409, { suggest_login: true })
      return answer(papers(people.add(String(email).trim(), String(password))))
    },
    [`POST ${API}/register/cancel`]: signedIn(person => {
      people.remove(person)
      return answer({ ok: true })
    }),
    [`POST ${API}/register/confirm`]: signedIn((person, { fields, bearer }) =>
      people.useAttest(fields.attest)?.id === person.id
        ? answer({ ok: true, token: bearer, account: profile(person) })
        : refuse('That could not be confirmed.'),
    ),
    [`POST ${API}/exchange`]({ fields }) {
      const person = people.useAttest(fields.attest)
      return person ? answer(papers(person)) : refuse('That sign-in is over. Start again.', 401)
    },
    [`GET ${API}/me`]: signedIn(person => answer({ ok: true, account: profile(person) })),
    [`POST ${API}/handoff`]: signedIn(person => answer({ ok: true, handoff: people.giveHandoff(person) })),
    [`POST ${API}/logout`]: signedIn((_person, { bearer }) => {
      people.dropAccountToken(bearer)
      return answer({ ok: true })
    }),
  }
}
