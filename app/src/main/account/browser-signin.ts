// Companies refuse to sign people in inside an app's window, so it happens in the person's own browser and comes back
// through a listener on this computer. There is one such sign-in at a time.

import { messageOf } from '../../common/errors.ts'
import { stringOf } from '../../common/values.ts'
import type { Context } from '../context.ts'
import { OFFLINE } from '../core/service-calls.ts'
import type { Refused, SignedIn } from './account.ts'
import { type Listener, listen } from './signin-listener.ts'

export type BrowserEnd =
  | SignedIn
  | Refused
  | { ok: false; cancelled: true; error?: undefined }
  | { ok: false; expired: true; error?: undefined }

interface Ask {
  cancelled: boolean
  /** With the grant it proves that the sign-in is this install's. */
  nonce: string
  listener: Listener | null
  url: string
  result: SignedIn | Refused | null
}

const PROVIDERS = ['google', 'apple', 'microsoft', 'github']
const CANCELLED = { ok: false, cancelled: true } as const

const failed = (error: string): Refused => ({ ok: false, error })

/** The site's name for this sign-in, as its page's address holds it. */
function requestId(url: string) {
  const rid = URL.canParse(url) ? new URL(url).searchParams.get('r') : null
  return rid && /^[0-9a-f]{24}$/.test(rid) ? rid : ''
}

function comeForward({ app, win }: Context) {
  if (!win || win.isDestroyed()) return
  if (win.isMinimized()) win.restore()
  win.show()
  win.focus()
  if (app.platform === 'darwin') app.focus()
  if (app.platform === 'win32' && !win.isFocused()) win.flash(true)
}

export function browserSignIn(ctx: Context, afterSignIn: (result: SignedIn | Refused) => Promise<SignedIn | Refused>) {
  let browserAsk: Ask | null = null

  function end() {
    const ask = browserAsk
    browserAsk = null
    if (!ask) return
    ask.cancelled = true
    ask.listener?.close()
  }

  /** The site let somebody in whom nobody waits for any more: its pages must not stay theirs. */
  async function undo() {
    if (ctx.account!.token.get()) await ctx.account!.reenter()
    else await ctx.account!.clearSite()
  }

  async function redeem(ask: Ask, grant: string) {
    const account = ctx.account!
    const { json } = await account.siteAuth('browser_poll', { nonce: ask.nonce, grant })
    if (!json?.success || !json.signed_in) return false
    const adopted = ask.cancelled ? null : await account.adopt(() => !ask.cancelled)
    if (!adopted || ask.cancelled) {
      void undo()
      return false
    }
    ask.result = await afterSignIn(adopted)
    return ask.result.ok
  }

  async function start(provider: unknown) {
    end()
    const ask: Ask = { cancelled: false, nonce: '', listener: null, url: '', result: null }
    browserAsk = ask
    const forget = () => {
      if (browserAsk === ask) browserAsk = null
    }
    let listener: Listener
    try {
      listener = await listen({
        redeem: grant => redeem(ask, grant),
        doneUrl: ok => ctx.siteUrl(`/desktop-signin.php?done=${ok ? 1 : 0}`),
      })
    } catch (error) {
      ctx.logger.log('warn', 'account', `The sign-in listener could not start: ${messageOf(error)}`)
      forget()
      return failed('This computer would not let the app wait for the browser. Sign in with your email instead.')
    }
    const via = PROVIDERS.find(name => name === provider) ?? ''
    const { json } = await ctx.account!.siteAuth('browser_start', { port: listener.port, via })
    if (ask.cancelled) {
      listener.close()
      return CANCELLED
    }
    const url = stringOf(json?.url)
    const rid = requestId(url)
    const nonce = stringOf(json?.nonce)
    if (!json?.success || !nonce || json.loopback !== true || !rid) {
      listener.close()
      forget()
      return failed(stringOf(json?.error) || stringOf(OFFLINE.error))
    }
    Object.assign(ask, { nonce, listener, url })
    listener.setRid(rid)
    ctx.openExternal(url)
    return { ok: true } as const
  }

  /** Settles when the browser came back, the person cancelled, or the listener's time is over. */
  async function wait(): Promise<BrowserEnd> {
    const ask = browserAsk
    if (!ask?.listener) return CANCELLED
    const how = await ask.listener.done
    if (browserAsk === ask) browserAsk = null
    if ('cancelled' in how || 'expired' in how) return how
    comeForward(ctx)
    if (how.ok) return ask.result ?? failed('Signing in didn’t finish. Try again.')
    if (ask.result && !ask.result.ok && ask.result.error) return ask.result
    return failed('Signing in didn’t finish. Try again, or sign in with your email.')
  }

  function again() {
    if (browserAsk?.url) ctx.openExternal(browserAsk.url)
  }

  return { start, wait, again, end }
}
