// What the main process tells the shell.

import type { AccountProfile, NavState, Route } from '../../common/records/route.ts'
import { renewStill } from '../kit/overlays.ts'
import { isWorkspace, QF, WORKSPACES } from '../lib.ts'
import { settledIn } from '../shell-state.ts'
import { drawFrame, drawPage, drawTop, goBack, isFramed, toggleSidebar } from './frame.ts'
import { isInWindow, redrawWindow } from './page-window.ts'
import { heardNav } from './routes.ts'
import { bringFront, isHiding, loadRecents, toSignIn } from './routing.ts'
import { drawFoot, drawPlaces, drawSwitch } from './sidebar.ts'

/**
 * Takes messages from the main process into `QF.S` and redraws the parts of the shell that show
 * them. `listen` ties the channels to their handlers. State is changed before anything is drawn,
 * since the drawing functions read it from `QF.S`. Messages can also come while the sign-in screen
 * has the window, hence the checks of `signedIn` and `isFramed` before much of the drawing.
 */
export function hearNav(state: NavState | null | undefined) {
  if (!state || !isWorkspace(state.ws)) return
  const { ws } = state
  // Merged before the check for sign-in, so the state is kept even when nothing may be drawn yet.
  Object.assign(QF.S, heardNav(QF.S, state))
  if (!QF.S.signedIn) return
  const inStudio = QF.S.route.page === 'studio'
  if (state.front && !isHiding()) {
    bringFront(ws)
    QF.S.at[ws] = 'studio'
    if (!inStudio) {
      QF.S.route = { page: 'studio' }
      return drawFrame()
    }
    drawSwitch()
  }
  // The top bar and the places show the workspace in front; news of another one is stored and
  // drawn later.
  if (ws !== QF.S.ws || !inStudio || !isFramed()) return
  drawTop()
  drawPlaces()
  if (ws === 'audio') QF.remember()
}

/**
 * The sign-in route is handled first because it must work for someone who is signed out. Every
 * other route is dropped until the person is signed in and settled.
 */
export function hearGo(route: Route | null | undefined) {
  if (!route) return
  if (route.page === 'signin') {
    // Several pages may notice an ended session: the screen keeps the reason that one of them gave.
    const isThere = !QF.S.signedIn && QF.S.route.page === 'signin'
    return isThere && !route.reason ? undefined : toSignIn(route)
  }
  if (!QF.S.signedIn || !settledIn()) return
  const { ws, book } = route
  if (route.page === 'cover-for' && book) {
    QF.coverForBook(book)
    return
  }
  if (route.page === 'studio') {
    // A ready `target` wins over the flat `route` and `arg`; with neither, the studio opens
    // without a target.
    const target = route.target ?? (route.route ? { route: route.route, arg: route.arg } : undefined)
    return QF.open(ws ?? QF.S.ws, target)
  }
  if (route.switch && ws) return QF.switchTo(ws)
  QF.go(route)
}

interface AiMessage {
  type: 'change' | 'progress'
  id?: string
  state?: string
  pct?: number
  text?: string
  error?: string
}

/** It may have run for hours, and Home then asks for an AI as if there had been none. */
function tellStopped({ error }: AiMessage) {
  // Someone who has the AI page in a window gets no toast about it.
  if (!error || !isFramed() || isInWindow('ai')) return
  QF.toast(error, { ms: 60_000, action: 'See the download', onAction: () => QF.go({ page: 'ai' }) })
}

/**
 * A change or an error loads the AI state afresh. Plain progress is written into the state already
 * held, for each workspace that is downloading the same model, which spares a reload for every
 * message.
 */
export function hearAi(message: AiMessage) {
  if (message.state === 'error') tellStopped(message)
  // No change follows a download that failed, and the sidebar would go on showing its per cent.
  if (message.type === 'change' || message.state === 'error') QF.loadAi()
  else if (QF.S.ai)
    for (const ws of WORKSPACES) {
      const ai = QF.S.ai[ws]
      if (!ai?.downloading || ai.model !== message.id) continue
      // Progress redraws the foot only when the whole per cent moves: 41.2 to 41.9 is stored
      // silently, 41.9 to 42.1 is drawn.
      const before = Math.floor(ai.pct ?? 0)
      ai.pct = message.pct
      ai.text = message.text
      if (message.state === 'paused') ai.state = 'paused'
      // The foot also depends on the manga workspace's AI while `coverAi` is set, whichever
      // workspace is in front.
      const isInFoot = ws === QF.S.ws || (ws === 'manga' && QF.S.coverAi)
      if (Math.floor(ai.pct ?? 0) === before || !isInFoot || !isFramed()) continue
      drawFoot()
      if (QF.S.route.page === 'home') QF.pages.home?.ai?.()
    }
  QF.pages.ai?.heard?.(message)
}

interface CoversMessage {
  type: 'change' | 'progress'
  id?: string
  done?: boolean
  ok?: boolean
  title?: string
}

/**
 * Progress goes to the cover page alone, plus a toast once artwork is done and its cover isn't
 * open. A change also refreshes the library, the worn covers and Home's recent items.
 */
function hearCovers(message: CoversMessage) {
  if (message.type === 'change') QF.pages.covers?.changed?.()
  QF.pages.cover?.heard?.(message)
  const { route } = QF.S
  const isOpen = route.page === 'cover' && route.id === message.id
  if (message.type === 'progress' && message.done && message.ok && !isOpen && QF.S.signedIn)
    QF.toast(`The artwork for “${message.title || 'your cover'}” is ready.`, 6000)
  if (message.type !== 'change') return
  QF.pages.library?.changed?.('covers')
  QF.wornCovers.stale()
  if (route.page === 'home') QF.pages.home?.recents?.()
}

function hearAccount({ signedIn, account }: { signedIn: boolean; account?: AccountProfile | null }) {
  if (!signedIn) {
    // Signing out here may already have led to the sign-in screen, which is then left as it is.
    if (QF.S.signedIn) toSignIn()
    return
  }
  QF.S.signedIn = true
  // A message without an account keeps the one already held.
  QF.S.account = account ?? QF.S.account
  drawFoot()
}

function hearTheme({ appearance }: { appearance?: string }) {
  // An appearance that is already set stops here, so an echo of the shell's own change redraws
  // nothing.
  if (!appearance || appearance === QF.S.prefs.appearance) return
  QF.S.prefs = { ...QF.S.prefs, appearance }
  if (QF.S.route.page === 'settings' && isFramed()) drawPage()
  else redrawWindow('settings')
}

export function listen() {
  QF.on('nav', hearNav)
  QF.on('go', hearGo)
  QF.on('cmd', command => {
    if (command === 'sidebar') toggleSidebar()
    else if (command === 'back') goBack()
    else if (command === 'signout' && QF.S.signedIn) QF.signOut()
  })
  QF.on('toast', message => {
    if (typeof message === 'string') QF.toast(message)
    else QF.toast(message.text, message.ms)
  })
  QF.on('account', hearAccount)
  QF.on('library', ({ ws }) => {
    // `ws` may be something other than a workspace: recents are then left alone, but the library
    // page still hears of it.
    if (isWorkspace(ws)) loadRecents(ws, true)
    QF.pages.library?.changed?.(ws)
  })
  QF.on('ai', hearAi)
  QF.on('covers', hearCovers)
  // Nobody pressed anything and nobody looks: a backup that fails by itself would fail for months.
  QF.on('backup', message => {
    if (message.type === 'failed' && QF.S.signedIn) QF.toast(message.error, 9000)
  })
  QF.on('theme', hearTheme)
  QF.on('still', renewStill)
}
