// Nobody leaves before the studios' pages have saved. The desktop asks them for their last words before a quit and before
// the window closes, and signing out does it here, while the account is still valid. What could not be saved is said.

import { inTime } from '../../common/time.ts'
import type { Cancellable } from '../../desktop/types.ts'
import type { Context } from '../context.ts'
import type { SiteWorkspace } from '../core/link-policy.ts'
import type { SiteSession } from './site-session.ts'

declare module '../context.ts' {
  interface Context {
    /** The studios' pages save before a sign-out; false when something could not be and the person stays. */
    mayLeave: () => Promise<boolean>
    /** The workspace's page saves before another takes its place; false when something could not be and it stays. */
    mayTurn: (ws: SiteWorkspace) => Promise<boolean>
    /** Stops the window's closing while something is unsaved, and asks; `leave` closes it again. */
    askUnsaved: (event: Cancellable, leave: () => void) => void
  }
}

const WAYS = {
  out: { now: 'If you sign out now, they are lost.', go: 'Sign Out Anyway', stay: 'Stay Signed In' },
  turn: { now: 'If you go to another page now, they are lost.', go: 'Leave Anyway', stay: 'Stay' },
  quit: { now: 'If you quit now, they are lost.', go: 'Quit Anyway', stay: 'Stay' },
}

const PREPARING = {
  title: 'Still working',
  message: 'A book is still being prepared for listening',
  detail:
    'If somebody else signs in next, what you changed there is lost. Press “Make the audiobook” first: the book can still be edited afterwards.',
}

const WRITE = 'Write'
const MANGA = 'Manga & Comics'
const NAMES = { write: WRITE, manga: MANGA }
const STILL_SAVING = `${MANGA} is still saving your last changes…`
const ACCOUNT_MS = 5000
/** A long comic on a slow line; a site that says nothing for as long isn't there. */
const LONG_COMIC_MS = 60_000

/** `closePages` gives them up. Answers how to let them save once more. */
export function leaving(ctx: Context, session: SiteSession, closePages: () => void) {
  const { app, desktop, views } = ctx
  let isAsking = false

  /** Where something is left. What the studio is still making is another question's. */
  function unsaved() {
    const { write, manga } = views
    const places: string[] = []
    if (write?.page.isUnsaved()) places.push(WRITE)
    if (manga?.page.isUnsaved() && !ctx.manga.isAtWork()) places.push(MANGA)
    return places
  }

  /** Answers what is still left. */
  async function saveAfterAll() {
    await Promise.all(ctx.siteWcs().map(page => page.isUnsaved() && session.saveAfterAll(page)))
    return unsaved()
  }

  /** Undefined while it is still under way. */
  async function savedInAccount() {
    const saving = ctx.manga?.saveInAccount() ?? true
    const soon = await inTime(saving, ACCOUNT_MS)
    if (soon !== undefined) return soon
    ctx.send('toast', { text: STILL_SAVING, ms: LONG_COMIC_MS })
    return inTime(saving, LONG_COMIC_MS)
  }

  async function save() {
    const words = ctx.siteWcs().map(page => page.lastWords())
    // Signing out clears what the studio keeps on this computer.
    const isInAccount = await savedInAccount()
    await Promise.all(words)
    const left = await saveAfterAll()
    return isInAccount ? left : [...new Set([...left, MANGA])]
  }

  async function ask(places: string[], way: keyof typeof WAYS, otherwise?: typeof PREPARING) {
    const { now, go, stay } = WAYS[way]
    const answer = await desktop.dialogs
      .message(ctx.win, {
        kind: 'warning',
        title: 'Not everything is saved',
        message: `${places.join(' and ')} couldn’t save your last changes`,
        detail: `The site can’t be reached, or didn’t take them. ${now}`,
        ...otherwise,
        buttons: [go, stay],
        defaultIndex: 1,
        cancelIndex: 1,
      })
      .catch(() => 1)
    return answer === 0
  }

  ctx.mayLeave = async () => {
    const left = await save()
    if (left.length && !(await ask(left, 'out'))) return false
    // Whoever still types their code has nothing here yet.
    const isPreparing = !ctx.prefs.get('needs2fa') && ctx.audio?.work().preparing
    return !isPreparing || ask([], 'out', PREPARING)
  }

  ctx.mayTurn = async ws => {
    const page = views[ws]?.page
    if (!page || (await page.lastWords()) || !page.isLosing()) return true
    await session.saveAfterAll(page)
    if (!page.isLosing()) return true
    return (ws === 'manga' && ctx.manga.isAtWork()) || ask([NAMES[ws]], 'turn')
  }

  ctx.askUnsaved = (event, leave) => {
    if (event.defaultPrevented || ctx.quitting) return
    if (!unsaved().length) return
    event.preventDefault()
    if (isAsking) return
    isAsking = true
    void saveAfterAll().then(async left => {
      // A long comic on its way to the account goes on from this computer the next time.
      const isKept = left.includes(MANGA) && (await inTime(ctx.manga.keepHere(), ACCOUNT_MS))
      const lost = isKept ? left.filter(place => place !== MANGA) : left
      const mayLeave = !lost.length || (await ask(lost, 'quit'))
      isAsking = false
      if (!mayLeave) return ctx.staysOpen?.()
      if (left.length) closePages()
      leave()
    })
  }

  app.on('before-quit', event => ctx.askUnsaved(event, app.quit))

  // What was given up just now is not waited for again.
  return () => Promise.all(ctx.siteWcs().flatMap(page => (page.isUnsaved() ? [] : page.lastWords())))
}
