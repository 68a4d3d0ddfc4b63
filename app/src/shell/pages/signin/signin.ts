import type { AccountProfile } from '../../../common/records/route.ts'
import type { Api } from '../../../main/context.ts'
import type {} from '../../frame/routing.ts'
import { type Attrs, type Child, h, icon } from '../../kit/elements.ts'
import { QF, takeTurns } from '../../lib.ts'

/** Browser sign-in: id and name of each provider that the accounts service offers. */
const PROVIDERS: readonly (readonly [id: string, name: string])[] = []

interface Answer {
  ok: boolean
  error?: string
  need2fa?: boolean
  account?: AccountProfile
  suggestLogin?: boolean
  expired?: boolean
  cancelled?: boolean
}

const WORDS = {
  signin: {
    heading: 'Welcome to Quillane Forge',
    lead: 'Write books, draw manga and comics, and make audiobooks, all in one place.',
    placeholder: 'Your password',
    fill: 'current-password',
    go: 'Sign in',
    busy: 'Signing in…',
    empty: 'Type your password.',
    other: 'New here? ',
    switch: 'Create an account',
  },
  register: {
    heading: 'Create your account',
    lead: 'One account for your books, comics and audiobooks.',
    placeholder: 'At least 8 characters',
    fill: 'new-password',
    go: 'Create my account',
    busy: 'Creating your account…',
    empty: 'Choose a password.',
    other: 'Already have an account? ',
    switch: 'Sign in',
  },
} as const

const TRY_AGAIN = 'That didn’t work. Try again.'

const ask = async <Method extends keyof Api>(method: Method, ...args: Parameters<Api[Method]>): Promise<Answer> => {
  try {
    return (await QF.call(method, ...args)) as Answer
  } catch {
    return { ok: false, error: 'Something went wrong. Try again.' }
  }
}
const tell = <Method extends keyof Api>(method: Method, ...args: Parameters<Api[Method]>) =>
  void QF.call(method, ...args).catch(() => {})

let root: HTMLElement
let email = ''
/** A change of what shows makes the answers asked for before it past. */
const turns = takeTurns()

async function finish({ account }: Answer) {
  const current = turns.take()
  QF.S.signedIn = true
  QF.S.account = account ?? QF.S.account
  // A new account, or another person, starts with other settings.
  const state = await QF.call('app.state').catch(() => null)
  if (!current()) return
  if (state?.prefs) QF.S.prefs = state.prefs
  QF.enter()
}

// Pieces of every state

function show(heading: string, lead: string, ...rest: Child[]) {
  const current = turns.take()
  QF.clear(root).append(
    h('header.bare-top', QF.mark(24), h('span', 'Quillane Forge')),
    h('main.bare-body', h('div.signin', QF.mark(56), h('h1', heading), h('p.lead', lead), rest)),
  )
  root.querySelector<HTMLElement>('[autofocus]')?.focus()
  return current
}

function errorLine(text = '') {
  const line = h('p.form-error', { role: 'alert' }, text)
  return { line, say: (...words: Child[]) => QF.add(QF.clear(line), words) }
}

const linkButton = (label: string, onclick: () => void, attrs: Attrs = {}) =>
  h('button.link', { type: 'button', onclick, ...attrs }, label)

const submit = (label: string) => h('button.btn.primary.lg.block', { type: 'submit' }, h('span', label))

/** The button keeps its place while it works; answers what brings it back. */
function busy(button: HTMLButtonElement, label: string) {
  const before = [...button.childNodes]
  button.disabled = true
  button.replaceChildren(icon('loader-circle', 'spin'), h('span', label))
  return () => {
    button.disabled = false
    button.replaceChildren(...before)
  }
}

function passwordField(words: (typeof WORDS)['signin' | 'register'], autofocus: boolean) {
  const input = h('input', {
    id: 'password',
    type: 'password',
    placeholder: words.placeholder,
    autocomplete: words.fill,
    autofocus,
  })
  const eye = QF.iconBtn('eye', 'Show the password', () => {
    const shown = input.type === 'password'
    input.type = shown ? 'text' : 'password'
    eye.title = shown ? 'Hide the password' : 'Show the password'
    eye.setAttribute('aria-label', eye.title)
    eye.replaceChildren(icon(shown ? 'eye-off' : 'eye'))
  })
  return { input, box: h('div.with-button', input, eye) }
}

const tick = (...words: Child[]) => {
  const box = h('input', { type: 'checkbox' })
  return { box, label: h('label.tick', box, h('span', words)) }
}

function providerRow() {
  if (!PROVIDERS.length) return null
  const button = ([id, name]: (typeof PROVIDERS)[number]) => QF.btn('', id, name, () => startBrowser(id, name))
  return [h('div.or', h('span', 'or continue with')), h('div.providers', PROVIDERS.map(button))]
}

// Sign in and create an account

function form(mode: 'signin' | 'register', said = '') {
  const words = WORDS[mode]
  const creating = mode === 'register'
  const address = h('input', {
    id: 'email',
    type: 'email',
    value: email,
    placeholder: 'you@example.com',
    autocomplete: 'username',
    spellcheck: 'false',
    autofocus: !email,
  })
  const password = passwordField(words, !!email)
  const agree = tick(
    'I agree to the ',
    linkButton('Terms', () => tell('app.sitePage', 'terms')),
    ' and the ',
    linkButton('Privacy Policy', () => tell('app.sitePage', 'privacy')),
    '.',
  )
  const news = tick('Send me tips and news now and then.')
  const error = errorLine(said)
  const go = submit(words.go)
  const keep = () => {
    email = address.value.trim()
  }

  const wrong = (): [string, HTMLElement] | null => {
    if (!/^\S+@\S+\.\S+$/.test(email)) return ['Type your email address.', address]
    if (!password.input.value) return [words.empty, password.input]
    if (!creating) return null
    if (password.input.value.length < 8) return ['Use at least 8 characters for the password.', password.input]
    return agree.box.checked ? null : ['Tick the box to agree to the terms.', agree.box]
  }

  async function send(event: Event) {
    event.preventDefault()
    if (go.disabled) return
    keep()
    error.say()
    const problem = wrong()
    if (problem) {
      error.say(problem[0])
      problem[1].focus()
      return
    }
    const ready = busy(go, words.busy)
    const given = { email, password: password.input.value }
    const answer = creating
      ? await ask('account.register', { ...given, agree: agree.box.checked, newsletter: news.box.checked })
      : await ask('account.signIn', given)
    if (!current()) return
    if (answer.ok) return answer.need2fa ? twoStep() : finish(answer)
    ready()
    error.say(
      answer.error || TRY_AGAIN,
      answer.suggestLogin && [' ', linkButton('Sign in instead', () => form('signin'))],
    )
    password.input.select()
  }

  const current = show(
    words.heading,
    words.lead,
    h(
      'form.fields',
      { novalidate: true, onsubmit: send },
      h('div.field', h('label', { for: 'email' }, 'Email'), address),
      h(
        'div.field.password',
        h('label', { for: 'password' }, 'Password'),
        password.box,
        // After the box, so that Tab goes from the address straight to the password.
        !creating && linkButton('Forgot it?', () => tell('account.forgot', address.value.trim())),
      ),
      creating && [agree.label, news.label],
      error.line,
      go,
    ),
    providerRow(),
    h(
      'p.aside',
      words.other,
      linkButton(words.switch, () => {
        keep()
        form(creating ? 'signin' : 'register')
      }),
    ),
    !creating &&
      h('p.footnote', 'Have an account from one of our other apps? Sign in with the same email and password.'),
  )
}

// The two-step code

function twoStep(recovery = false) {
  const code = h('input', {
    class: recovery ? '' : 'code',
    'aria-label': recovery ? 'Recovery code' : '6-digit code',
    placeholder: recovery ? 'Recovery code' : '6-digit code',
    inputmode: recovery ? 'text' : 'numeric',
    autocomplete: 'one-time-code',
    spellcheck: 'false',
    autofocus: true,
  })
  const error = errorLine()
  const go = submit('Continue')

  async function send(event: Event) {
    event.preventDefault()
    const typed = code.value.trim()
    if (go.disabled) return
    if (!typed) return code.focus()
    go.disabled = true
    const answer = await ask('account.verify2fa', recovery ? { recovery: typed } : { code: typed.replace(/\s/g, '') })
    if (!current()) return
    if (answer.ok) return finish(answer)
    if (answer.expired) return form('signin', answer.error)
    go.disabled = false
    error.say(answer.error || 'That code didn’t work.')
    code.select()
  }

  async function startAgain() {
    const now = turns.take()
    await QF.call('account.signOut').catch(() => {})
    if (now()) form('signin')
  }

  const current = show(
    'Two-step sign-in',
    recovery ? 'Type one of the recovery codes you saved.' : 'Type the 6-digit code from your authenticator app.',
    h('form.fields', { novalidate: true, onsubmit: send }, h('div.field', code), error.line, go),
    h(
      'p.aside',
      linkButton(recovery ? 'Use the code from my app' : 'Use a recovery code instead', () => twoStep(!recovery)),
      ' · ',
      linkButton('Start again', startAgain),
    ),
  )
}

// Waiting for the browser

async function startBrowser(id: string, via: string) {
  const cancel = () => {
    tell('account.browserCancel')
    form('signin')
  }
  const current = show(
    'Finish in your browser',
    `Your browser has opened so you can sign in with ${via || 'your account'}. Come back here when it says you’re done.`,
    h(
      'div.in-browser',
      h('p', { role: 'status' }, icon('loader-circle', 'spin'), 'Waiting for the browser…'),
      QF.btn('block', 'external-link', 'Open the browser again', () => tell('account.browserAgain'), {
        autofocus: true,
      }),
      QF.btn('quiet block', null, 'Cancel', cancel),
    ),
  )
  const started = await ask('account.browserStart', id)
  if (!current()) return
  if (!started.ok) return started.cancelled ? undefined : form('signin', started.error || TRY_AGAIN)
  const answer = (await QF.call('account.browserWait').catch(() => ({ ok: false }))) as Answer
  if (!current()) return
  if (answer.ok) return answer.need2fa ? twoStep() : finish(answer)
  if (answer.cancelled) return form('signin')
  form(
    'signin',
    answer.expired ? 'That took too long. Try again.' : answer.error || 'Signing in didn’t finish. Try again.',
  )
}

QF.pages.signin = {
  render(into, { reason }) {
    root = into
    email = ''
    if (reason === '2fa') twoStep()
    else form('signin', reason === 'ended' ? 'You were signed out. Sign in again to carry on.' : '')
  },
  leave: () => turns.end(),
}
