// The frame: sidebar, top bar, strip, stage and the region of the suite's own screens. It draws what `QF.S` says.

import { h, icon } from '../kit/elements.ts'
import { QF, type Screen, WS } from '../lib.ts'
import type {} from '../shell-state.ts'
import { backButton, isOwnPage, OWN_PAGES, type Way } from './routes.ts'
import { drawSidebar, sidebar } from './sidebar.ts'

/** Screens that open with a headline of their own: the bar repeats it only once it has scrolled away. */
const HEADLINED = ['ai', 'settings', 'publish', 'bookcheck']

const el = (id: string) => document.getElementById(id)
const app = () => el('app')!

export const isFramed = () => !!el('side')

let shown: Screen | undefined

/** A screen's own failure never keeps the person from going on. */
export async function leaveScreen(screen: Screen | undefined) {
  try {
    await screen?.leave?.()
  } catch (error) {
    console.error(error)
  }
}

/** `title()` and `actions()` of the screen in front. */
export const screenTitle = () => QF.pages[QF.S.route.page]?.title?.() || ''

// Layout of the stage

let sentLayout = ''

export function reportLayout() {
  const stage = el('stage')
  if (!stage) return
  const { x, y, width, height } = stage.getBoundingClientRect()
  const rect = { x: Math.round(x), y: Math.round(y), width: Math.round(width), height: Math.round(height) }
  const text = JSON.stringify(rect)
  if (rect.width < 50 || rect.height < 50 || text === sentLayout) return
  sentLayout = text
  QF.call('app.layout', rect).catch(() => {})
}

const reportSoon = () => requestAnimationFrame(reportLayout)
const stageSize = new ResizeObserver(reportLayout)
window.addEventListener('resize', reportLayout)

export function toggleSidebar() {
  if (!isFramed()) return
  const sidebarShown = !QF.S.prefs.sidebar
  const hadFocus = el('side')!.contains(document.activeElement)
  QF.S.prefs = { ...QF.S.prefs, sidebar: sidebarShown }
  app().classList.toggle('no-side', !sidebarShown)
  QF.call('app.prefs', { sidebar: sidebarShown }).catch(() => {})
  drawTop()
  const button = document.querySelector<HTMLElement>(sidebarShown ? '.side-head .icon-btn' : '#top .icon-btn')
  if (document.activeElement === document.body || hadFocus) button?.focus({ preventScroll: true })
  reportSoon()
}

// Top bar and strip

/** As a press on the top bar's Back; on Home there is none. */
export function goBack() {
  const button = backButton(QF.S)
  if (!button) return
  const { forget, way } = button
  const left = forget && QF.S.studios[forget]
  if (left) {
    const { back, ...place } = left
    QF.S.studios = { ...QF.S.studios, [forget]: place }
  }
  follow(way)
}

export function follow(way: Way) {
  if ('go' in way) QF.go(way.go)
  else if ('open' in way) QF.open(way.open)
  else QF.call('nav.back').catch(() => {})
}

function back() {
  const button = backButton(QF.S)
  return button && QF.iconBtn('arrow-left', button.label, goBack)
}

function studioTitle() {
  const { long } = WS[QF.S.ws]
  const title = QF.S.nav[QF.S.ws]?.title || long
  const named = title.toLowerCase().includes(long.toLowerCase())
  return h('div.top-title', h('span', title), !named && h('small', long))
}

function ownTitle() {
  const { page } = QF.S.route
  if (!isOwnPage(page)) return h('div.top-title')
  // On the others it is the page's only headline.
  const kind = HEADLINED.includes(page) ? { class: 'late' } : { role: 'heading', 'aria-level': 1 }
  return h('div.top-title', kind, h('span', screenTitle() || OWN_PAGES[page]))
}

function steps() {
  const book = QF.S.ws === 'write' ? QF.bookOnScreen() : null
  if (!book) return null
  const step = (n: string, label: string, on: boolean, tab: string) =>
    h(
      'button.step',
      {
        type: 'button',
        role: 'tab',
        'aria-selected': String(on),
        onclick: () => {
          const path = `/dashboard/write.php?id=${encodeURIComponent(book.id)}&tab=${tab}`
          if (!on) QF.open('write', { path })
        },
      },
      h('i', n),
      label,
    )
  return h(
    'div.steps',
    { role: 'tablist', 'aria-label': 'Steps' },
    step('1', 'Write', !book.publishing, 'write'),
    icon('chevron-right', 'sm'),
    step('2', 'Export', book.publishing, 'ship'),
  )
}

export function drawTop() {
  const top = el('top')
  if (!top) return
  const { route, prefs, nav, ws } = QF.S
  const inStudio = route.page === 'studio'
  QF.redraw(top, () => [
    !prefs.sidebar && QF.iconBtn('panel-left', 'Show the sidebar', toggleSidebar),
    back(),
    inStudio ? studioTitle() : ownTitle(),
    inStudio && steps(),
    !inStudio && h('div.top-actions', QF.pages[route.page]?.actions?.()),
    inStudio &&
      nav[ws]?.loading &&
      h('span.top-loading', { role: 'status' }, icon('loader-circle', 'spin'), h('small', 'Opening the page…')),
    inStudio && h('div.top-actions', QF.bookActions()),
  ])
  drawStrip()
  app().classList.toggle('in-studio', inStudio)
  app().classList.toggle('covered', inStudio && !!nav[ws]?.covered)
}

let stripKey = ''

function drawStrip() {
  const strip = el('strip')
  if (!strip) return
  const line = QF.S.route.page === 'studio' ? QF.publishStrip() : null
  // Two books can be offered the same words; the buttons must be those of the one on screen.
  const key = line ? JSON.stringify([QF.bookOnScreen(), line.textContent]) : ''
  if (key === stripKey && strip.hidden === !line) return
  stripKey = key
  strip.hidden = !line
  QF.redraw(strip, () => line)
  reportSoon()
}

// The suite's own screens

let headline: IntersectionObserver | null = null
let watchedHeading: Element | null = null

function watchHeadline(page: HTMLElement) {
  headline?.disconnect()
  headline = null
  el('main')!.classList.remove('scrolled')
  watchedHeading = page.querySelector('h1')
  const heading = HEADLINED.includes(QF.S.route.page) ? watchedHeading : null
  if (!heading) return
  headline = new IntersectionObserver(seen => el('main')?.classList.toggle('scrolled', !seen.at(-1)!.isIntersecting), {
    root: page,
    rootMargin: '-8px 0px 0px',
  })
  headline.observe(heading)
}

export function drawPage() {
  const page = el('page')
  if (!page) return
  leaveScreen(shown)
  shown = undefined
  const { route } = QF.S
  page.hidden = route.page === 'studio'
  QF.clear(page)
  page.scrollTop = 0
  page.classList.toggle('fill', route.page === 'cover')
  if (page.hidden) return
  page.setAttribute('aria-label', OWN_PAGES[route.page] ?? 'Home')
  shown = QF.pages[route.page]
  shown?.render(page, route)
  watchHeadline(page)
}

/** What had the keyboard may be gone with the last screen: it goes on from the top of this one. */
function keepFocus(before: Element | null) {
  if (document.activeElement !== document.body) return
  // At the start nothing had it, and a studio takes it by itself.
  if (before === document.body && QF.S.route.page === 'studio') return
  // Never a button: the Enter that opened the studio may come twice, and would press Back.
  el(QF.S.route.page === 'studio' ? 'top' : 'page')?.focus({ preventScroll: true })
}

function build() {
  stageSize.disconnect()
  stripKey = ''
  const root = QF.clear(app())
  root.className = ''
  const stage = h('div#stage')
  root.append(
    sidebar(toggleSidebar),
    h(
      'main#main',
      h('header#top', { tabindex: -1 }),
      h('div#strip', { hidden: true }),
      stage,
      h('section#page', { tabindex: -1, hidden: true }),
    ),
  )
  stageSize.observe(stage)
}

/** Everything anew; builds the frame first where a bare screen had taken its place. */
export function drawFrame() {
  const focused = document.activeElement
  if (!isFramed()) build()
  app().hidden = false
  app().classList.remove('bare')
  app().classList.toggle('no-side', !QF.S.prefs.sidebar)
  drawSidebar()
  drawTop()
  drawPage()
  keepFocus(focused)
  QF.remember()
  QF.refreshName()
  reportSoon()
}

/** Sign-in and first run have the window to themselves. */
export function drawBare() {
  leaveScreen(shown)
  headline?.disconnect()
  stageSize.disconnect()
  const root = QF.clear(app())
  root.hidden = false
  root.className = 'bare'
  shown = QF.pages[QF.S.route.page]
  shown?.render(root, QF.S.route)
}

QF.retitle = () => {
  drawTop()
  // A page may draw its headline late, or another in its place.
  const page = el('page')
  if (page && page.querySelector('h1') !== watchedHeading) watchHeadline(page)
}
QF.restrip = () => {
  // No text holds this, so the strip counts as changed.
  stripKey = '\0'
  drawStrip()
}

declare module '../lib.ts' {
  interface Forge {
    /** Draws the top bar again: a screen's title or buttons changed. */
    retitle(): void
    /** Draws the strip again although its words are the same. */
    restrip(): void
  }
}
