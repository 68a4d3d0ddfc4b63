// Starts the page once every screen has registered itself.

import { takeAccount } from './frame/account.ts'
import { listen } from './frame/events.ts'
import { loadRecents, toSignIn } from './frame/routing.ts'
import { onArrow } from './kit/arrows.ts'
import { dropSecondClicks, h } from './kit/elements.ts'
import { followPresses } from './kit/redraw.ts'
import { followTheme } from './kit/theme.ts'
import { isWorkspace, QF, WORKSPACES } from './lib.ts'

const LEAVABLE = ['ai', 'settings', 'covers', 'library']

/** Escape leaves a screen, unless something lies over it or the person is typing. */
function onEscape(event: KeyboardEvent) {
  const { route } = QF.S
  if (event.key !== 'Escape' || event.defaultPrevented) return
  if (document.querySelector('#sheets > *, .menu')) return
  if (document.activeElement?.matches('input, textarea, select')) return
  if (!LEAVABLE.includes(route.page) && !(route.page === 'publish' && !route.id)) return
  event.preventDefault()
  QF.leave()
}

const CHECK_AGAIN_MS = 20_000
/** Long enough to be read beside a screen that has just opened. */
const NOTE_MS = 12_000
/** The cover editor's: each press goes one step on, and people press them in quick succession. */
const STEPPERS = '.cover-steps button, .cover-sizes button'

/** The suite opens without waiting for the network; this looks behind it whether the account still stands. */
async function checkAccount() {
  const answer = await QF.call('account.check').catch(() => null)
  if (!answer || !QF.S.signedIn) return
  if (!answer.signedIn) return toSignIn({ reason: 'ended' })
  if (answer.account) takeAccount(answer.account)
  if (answer.need2fa) return QF.go({ page: 'signin', reason: '2fa' })
  if (!answer.offline) await Promise.all(WORKSPACES.map(ws => loadRecents(ws, true)))
  // Until the services answer, the name and the account's lists are missing.
  if (answer.offline || QF.S.unread) setTimeout(() => QF.S.signedIn && checkAccount(), CHECK_AGAIN_MS)
}

/** What the screens are set in, asked for before the first one needs it: no word shows up after the others. */
const FACES = ['400 14px Geist', '500 14px Geist', '600 14px Geist', '400 17px Newsreader', '500 17px Newsreader']

export async function start() {
  followTheme()
  document.documentElement.classList.add({ darwin: 'mac', win32: 'win' }[qf.platform] ?? 'linux')
  followPresses()
  // Many buttons turn into "Stop", close again what they opened, or make way for one that would be pressed unread.
  dropSecondClicks(document.body, STEPPERS)
  for (const face of FACES) document.fonts.load(face).catch(() => {})
  window.addEventListener('keydown', onEscape)
  window.addEventListener('keydown', onArrow)
  const state = await QF.call('app.state').catch(() => null)
  if (!state) {
    const app = document.getElementById('app')!
    app.className = 'bare'
    app.hidden = false
    QF.clear(app).append(
      h('p.could-not-start', { role: 'alert' }, 'Quillane Forge could not start. Close it and open it again.'),
    )
    return
  }
  const { prefs, account } = state
  const needsCode = state.signedIn && state.needs2fa
  const signedIn = state.signedIn && !needsCode
  Object.assign(QF.S, { app: state, prefs: prefs ?? QF.S.prefs, account, signedIn })
  if (isWorkspace(prefs?.workspace)) QF.S.ws = prefs.workspace
  listen()
  if (state.settingsNote) QF.toast(state.settingsNote, NOTE_MS)
  if (needsCode) {
    QF.go({ page: 'signin', reason: '2fa' })
    // The site may wait no longer: this has it ask for the code anew.
    return void QF.call('account.check').catch(() => {})
  }
  if (!signedIn) return QF.go({ page: 'signin' })
  QF.enter()
  await checkAccount()
}
