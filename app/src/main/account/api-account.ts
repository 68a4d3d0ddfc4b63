// The shell's account requests, and what follows every sign-in and comes before every sign-out.

import { messageOf } from '../../common/errors.ts'
import { savedByNewer } from '../../common/files/form-version.ts'
import type { AccountProfile } from '../../common/records/route.ts'
import { recordOf } from '../../common/values.ts'
import type { Context } from '../context.ts'
import { OFFLINE } from '../core/service-calls.ts'
import { settingsNote } from '../core/settings-file.ts'
import type {} from '../studios/studio.ts'
import type { Refused, SignedIn } from './account.ts'
import { type BrowserEnd, browserSignIn } from './browser-signin.ts'
import { changePerson } from './next-person.ts'

export type AccountCheck =
  { signedIn: false } | { signedIn: boolean; account: AccountProfile | null; offline?: true; need2fa?: true }

declare module '../context.ts' {
  interface Api {
    'account.signIn': (who: { email: string; password: string }) => Promise<SignedIn | Refused>
    'account.verify2fa': (code: { code?: string; recovery?: string }) => Promise<SignedIn | Refused>
    'account.register': (who: {
      email: string
      password: string
      agree: boolean
      newsletter: boolean
    }) => Promise<SignedIn | Refused>
    'account.forgot': (email?: string) => boolean
    'account.browserStart': (provider: string) => Promise<{ ok: true } | Refused | { ok: false; cancelled: true }>
    'account.browserWait': () => Promise<BrowserEnd>
    'account.browserAgain': () => true
    'account.browserCancel': () => true
    /** Null when it can't tell. */
    'account.now': () => Promise<{ account: AccountProfile } | { signedOut: true } | null>
    'account.check': () => Promise<AccountCheck>
    /** False: something was not saved, and the person stays. */
    'account.signOut': () => Promise<boolean>
  }
  interface Events {
    account: { signedIn: boolean; account: AccountProfile | null }
  }
}

const STILL_UNSAVED =
  'Your last changes in the studios aren’t saved yet. Sign in with the same account, and they will be.'
const STILL_UNSAVED_MS = 60_000

const text = (value: unknown) => String(value ?? '')

export function apiAccount(ctx: Context) {
  const { api, logger, prefs } = ctx
  const account = ctx.account!

  const isCutOff = () => Object.keys(prefs.get('movedIn')).length > 0
  if (isCutOff()) account.makeWay()

  async function change() {
    const person = account.fingerprint()
    const last = prefs.get('accountId')
    const isOther = person !== '' && last !== '' && (person !== last || isCutOff())
    if (isOther) {
      // Whose everything is would be forgotten at the next start.
      if (settingsNote()) throw savedByNewer('Your settings were', 'sign in with another account')
      // A suite that ends in the middle knows that it did.
      prefs.setIn('movedIn', 'account', person)
      account.makeWay()
      await changePerson(ctx, last, person)
    }
    if (person) {
      prefs.set({ accountId: person, movedIn: {} })
      account.letIn()
    }
    return isOther
  }

  let changing: Promise<unknown> = Promise.resolve()
  /** Answers whether somebody else was here. A change that was cut off goes on, whoever comes then. */
  function welcome() {
    const done = changing.then(change)
    changing = done.catch(() => {})
    return done
  }

  /** In the background: requests answer before it ends. */
  function pair(force: boolean) {
    account
      .ensurePaired(force)
      .then(paired => paired && ctx.onPaired?.())
      .catch(() => {})
  }

  async function afterSignIn(result: SignedIn | Refused): Promise<SignedIn | Refused> {
    if (!result.ok) return result
    if (result.need2fa) {
      prefs.set({ needs2fa: true })
      return result
    }
    // The suite was started again before the code was typed. Whoever can't be named may be the next person.
    if (!account.profile && !(await account.me())) return { ok: false, error: String(OFFLINE.error), offline: true }
    prefs.set({ needs2fa: false })
    try {
      await welcome()
    } catch (error) {
      await account.signOut()
      return { ok: false, error: messageOf(error) }
    }
    void ctx.beginSitesAnew?.()
    pair(true)
    ctx.send('account', { signedIn: true, account: account.profile })
    return { ...result, account: account.profile }
  }

  /** The site may still take what was typed. What it refuses waits in its page for the same person, and for nobody else. */
  async function saveLastWords() {
    const saved = await Promise.all(ctx.siteWcs().map(page => page.lastWords()))
    if (saved.includes(false) && !account.token.get()) ctx.send('toast', { text: STILL_UNSAVED, ms: STILL_UNSAVED_MS })
  }

  account.onEnded = () => {
    logger.log('info', 'account', 'The accounts service ended the sign-in.')
    ctx.send('go', { page: 'signin', reason: 'ended' })
    void saveLastWords()
  }

  const browser = browserSignIn(ctx, afterSignIn)

  api['account.signIn'] = async who => {
    const { email, password } = recordOf(who)
    return afterSignIn(await account.signIn(text(email).trim(), text(password)))
  }

  api['account.verify2fa'] = async given => {
    const { code, recovery } = recordOf(given)
    return afterSignIn(await account.verify2fa(text(code), text(recovery)))
  }

  api['account.register'] = async who => {
    const { email, password, agree, newsletter } = recordOf(who)
    const choices = { agree: !!agree, newsletter: !!newsletter }
    return afterSignIn(await account.register(text(email).trim(), text(password), choices))
  }

  api['account.forgot'] = email => {
    const query = email ? `?email=${encodeURIComponent(text(email))}` : ''
    return ctx.openExternal(ctx.siteUrl(ctx.config.PAGES.forgot) + query)
  }

  api['account.browserStart'] = provider => browser.start(provider)
  api['account.browserWait'] = () => browser.wait()
  api['account.browserAgain'] = () => {
    browser.again()
    return true as const
  }
  api['account.browserCancel'] = () => {
    browser.end()
    return true as const
  }

  api['account.now'] = async () => {
    const profile = await account.me()
    if (profile) return { account: profile }
    return profile === null ? { signedOut: true } : null
  }

  api['account.check'] = async () => {
    const profile = await account.me()
    if (profile === null) return { signedIn: false }
    if (!profile) return { signedIn: account.token.get() !== '', account: account.profile, offline: true }
    let isIn = await account.siteSignedIn()
    if (isIn === false) {
      const entered = await account.reenter()
      if (entered.ok && entered.need2fa) return { signedIn: true, account: profile, need2fa: true }
      if (!entered.ok && entered.signedOut) return { signedIn: false }
      isIn = entered.ok
    }
    // Somebody else may have signed in while the services were asked.
    if (!account.token.get()) return { signedIn: false }
    // Who still owes their code gets nothing opened, also while the site can't ask for it.
    if (prefs.get('needs2fa') && !isIn) return { signedIn: true, account: profile, need2fa: true }
    prefs.set({ needs2fa: false })
    // The suite ended in the middle of the change: its page has begun as the last person's.
    try {
      if (await welcome()) ctx.views.shell?.page.reload()
    } catch (error) {
      await account.signOut()
      ctx.send('toast', { text: messageOf(error), ms: STILL_UNSAVED_MS })
      return { signedIn: false }
    }
    if (!account.hasSiteToken()) pair(false)
    return { signedIn: true, account: account.profile }
  }

  api['account.signOut'] = async () => {
    if (ctx.mayLeave && !(await ctx.mayLeave())) return false
    browser.end()
    try {
      await ctx.onSignOut?.()
    } catch (error) {
      logger.log('warn', 'account', `Sign-out clean-up: ${messageOf(error)}`)
    }
    await account.signOut()
    ctx.send('account', { signedIn: false, account: null })
    return true
  }
}
