// How the studio site signs people in: by the hand-off of an account, by its own form, and by the person's browser.

import { randomBytes } from 'node:crypto'
import { escapeHtml, json, page, type Routes, redirect } from './http.ts'
import type { Person } from './people.ts'
import type { Services } from './services.ts'

const CODE_TRIES = 5

/**
 * A sign-in through the browser while it is open. Whoever started it holds the nonce it is filed
 * under, the browser gets `rid`, and `person` and `grant` stay empty until the password form is
 * passed.
 */
interface BrowserSignIn {
  rid: string
  port: number
  via: string
  person: Person | null
  grant: string
}

export function signIn({ people }: Services): Routes {
  /** By nonce. */
  const browsers = new Map<string, BrowserSignIn>()

  const actions: Routes = {
    // The session is opened even when a code is still wanted, because verify_2fa looks for it in
    // the next request.
    enter({ fields }) {
      const person = people.useHandoff(fields.handoff)
      if (!person) return json({ ok: false, error: 'The sign-in took too long. Try again.' }, 401)
      const cookie = people.openSession(person, person.code !== undefined)
      return json(person.code ? { ok: true, need_2fa: true } : { ok: true, signed_in: true }, 200, {
        'Set-Cookie': cookie,
      })
    },
    verify_2fa(ask) {
      const session = people.sessionOf(ask)
      // The try is counted before the code is compared: with `tries` at 5, the next call makes 6
      // and is refused even with the right code.
      if (!session?.waiting || ++session.tries > CODE_TRIES)
        return json({ ok: false, expired: true, error: 'That took too long. Sign in again.' }, 401)
      const person = people.personOf(session)
      const { code, recovery_code } = ask.fields
      // A recovery code, when sent, is judged in place of `code`.
      const isRight = recovery_code === undefined ? code === person.code : recovery_code === person.recovery
      if (!isRight) return json({ ok: false, error: 'That code is not right. Use the newest one.' }, 400)
      // It works once. After this a sent recovery code has nothing to equal, as it is not
      // undefined itself.
      if (recovery_code !== undefined) person.recovery = undefined
      session.waiting = false
      return json({ ok: true, signed_in: true })
    },
    register({ fields }) {
      const person = people.useHandoff(fields.handoff)
      if (!person) return json({ ok: false, error: 'The account couldn’t be finished. Try again.' }, 401)
      const headers = { 'Set-Cookie': people.openSession(person) }
      return json({ ok: true, signed_in: true, attest: people.giveAttest(person) }, 200, headers)
    },
    attest(ask) {
      const person = people.visitor(ask)
      return person ? json({ ok: true, attest: people.giveAttest(person) }) : json({ ok: false, error: '' }, 401)
    },
  }

  const browserActions: Routes = {
    browser_start({ fields, url }) {
      const rid = randomBytes(12).toString('hex')
      const nonce = randomBytes(16).toString('hex')
      browsers.set(nonce, { rid, port: Number(fields.port), via: String(fields.via), person: null, grant: '' })
      return json({ success: true, nonce, loopback: true, url: `${url.origin}/desktop-signin.php?r=${rid}` })
    },
    browser_poll({ fields }) {
      const known = browsers.get(String(fields.nonce))
      // An unknown nonce, a form not yet passed and a wrong grant get the same answer.
      if (!known?.person || known.grant !== fields.grant) return json({ success: false, error: 'Start again.' }, 401)
      // Removed before the session opens, so a nonce and its grant sign in once.
      browsers.delete(String(fields.nonce))
      return json({ success: true, signed_in: true }, 200, { 'Set-Cookie': people.openSession(known.person) })
    },
  }

  const by =
    (table: Routes): Routes[string] =>
    ask => {
      const action = String(ask.fields.action)
      // hasOwn keeps inherited names such as 'toString' from being taken for actions.
      return Object.hasOwn(table, action) ? table[action]!(ask) : json({ ok: false, error: 'Unknown action.' }, 400)
    }
  // `hidden` goes in as it is, so whoever passes it must escape it first. With no `action`, the
  // form posts to the address of the page it is on.
  const form = (button: string, hidden = '') => `<form method="post">${hidden}
    <label>Email <input name="email" type="email" required></label>
    <label>Password <input name="password" type="password" required></label>
    <button>${button}</button></form>`

  return {
    'POST /quillane-forge/bridge': by(actions),
    'POST /api/desktop-auth.php': by(browserActions),

    'GET /login': () => page('Sign in', `<h1>Sign in</h1>${form('Sign in')}`),
    'POST /login'({ fields }) {
      const person = people.withPassword(fields.email, fields.password)
      // 'wait' is a true value, so it has to be ruled out by itself before the result is used as a
      // person.
      if (!person || person === 'wait')
        return page(
          'Sign in',
          `<p>${person ? 'Too many tries. Wait a minute.' : 'Wrong email or password.'}</p>${form('Sign in')}`,
        )
      return redirect('/dashboard/', { 'Set-Cookie': people.openSession(person) })
    },
    'GET /logout': ask => redirect('/login', { 'Set-Cookie': people.closeSession(ask) }),

    // What the person's own browser shows; a company's sign-in page would stand between.
    'GET /desktop-signin.php'({ url }) {
      const done = url.searchParams.get('done')
      if (done) return page('Quillane Forge', done === '1' ? '<h1>You’re signed in</h1>' : '<h1>That didn’t work</h1>')
      const rid = escapeHtml(url.searchParams.get('r') ?? '')
      return page('Sign in', `<h1>Sign in</h1>${form('Continue', `<input type="hidden" name="r" value="${rid}">`)}`)
    },
    'POST /desktop-signin.php'({ fields }) {
      // The map is keyed by nonce, which the browser isn't given, so the search goes through the
      // values.
      const known = [...browsers.values()].find(({ rid }) => rid === fields.r)
      const person = known && people.withPassword(fields.email, fields.password)
      if (!known || !person || person === 'wait') return redirect('/desktop-signin.php?done=0')
      // Written into the object that the map holds, which is how browser_poll sees it. Passing the
      // form again makes a new grant and ends the old one.
      Object.assign(known, { person, grant: randomBytes(32).toString('hex') })
      return redirect(`http://127.0.0.1:${known.port}/xt-signin?r=${known.rid}&grant=${known.grant}`)
    },
  }
}
