// Settings and AI set-up open as a window over whatever is in front, and leave the person where they were.

import { h } from '../kit/elements.ts'
import { closeMenu, openDialog } from '../kit/overlays.ts'
import { QF, type Screen } from '../lib.ts'
import { drawFrame, drawTop, leaveScreen } from './frame.ts'
import type { ScreenRoute } from './routes.ts'
import { drawFoot, drawPlaces } from './sidebar.ts'

interface PageWindow {
  box: HTMLElement
  body: HTMLElement
  takeAway: () => void
  screen?: Screen
  route?: ScreenRoute
}

let open: PageWindow | null = null

function show(route: ScreenRoute) {
  const screen = QF.pages[route.page]
  if (!open || !screen) return
  leaveScreen(open.screen)
  open.screen = screen
  open.route = route
  QF.clear(open.body).scrollTop = 0
  open.box.setAttribute('aria-label', route.page === 'ai' ? 'AI set-up' : 'Settings')
  screen.render(open.body, route)
}

export function openWindow({ ws, ...route }: ScreenRoute) {
  closeMenu()
  const shown = route.page === 'ai' && ws && !route.tab ? { ...route, tab: ws } : route
  if (!open) {
    const body = h('div.page-window-body')
    const close = QF.iconBtn('x', 'Close', () => closeWindow(), { title: 'Close (Esc)', class: 'page-window-close' })
    const box = h('div.page-window', { role: 'dialog', 'aria-modal': 'true', tabindex: -1 }, close, body)
    open = { box, body, takeAway: openDialog(box, () => closeWindow()) }
  }
  show(shown)
  open.box.focus({ preventScroll: true })
}

/** `goingOn`: another screen takes over, so nothing under the window is drawn again. */
export function closeWindow(goingOn = false) {
  if (!open) return
  const { screen, route, takeAway } = open
  open = null
  leaveScreen(screen)
  takeAway()
  if (goingOn) return
  const waited = route?.then || route?.back
  if (waited && QF.S.route.page !== 'studio') return drawFrame()
  drawPlaces()
  drawFoot()
  drawTop()
}

export const isInWindow = (page: string) => open?.route?.page === page

/** Draws the open window's screen again when it is this one. */
export function redrawWindow(page: string) {
  if (open?.route?.page === page) show(open.route)
}
