// Carries out what `routes.ts` works out: draws, asks the main process, keeps the last places.

import type { Workspace } from '../../common/records/route.ts'
import { closeDialogs, closeMenu } from '../kit/overlays.ts'
import { saveOnClose } from '../kit/own-page.ts'
import { isWorkspace, QF, takeTurns, WORKSPACES } from '../lib.ts'
import { forgetPerson, type State, settledIn } from '../shell-state.ts'
import { drawBare, drawFrame, drawTop, follow, isFramed, screenTitle } from './frame.ts'
import { closeWindow, openWindow } from './page-window.ts'
import {
  lastPlace,
  type Move,
  moveTo,
  type Opening,
  openAgain,
  openStudio,
  placesToSave,
  placeToKeep,
  type ScreenRoute,
  type StudioTarget,
  wayOut,
} from './routes.ts'
import { drawFoot, drawRecents } from './sidebar.ts'

declare module '../lib.ts' {
  interface Forge {
    /** Shows one of the suite's screens; Back leads to where the person was. */
    go(route?: Partial<ScreenRoute>): void
    /** Brings a workspace's studio to the front; without a target as it was left. */
    open(ws: Workspace, target?: StudioTarget): void
    /** Starts something new from a workspace's Home. */
    start(ws: Workspace, what: { idea?: string; format?: string; title?: string; [what: string]: unknown }): void
    enter(): void
    /** Leaves the screen in front: to where it was opened from. */
    leave(): void
    /** Notes the place in front as the workspace's last one. */
    remember(): void
    loadAi(): Promise<State['ai']>
    /** Answers whether the person is still where this was called: what they asked for there comes too late elsewhere. */
    stays(): () => boolean
    /** To where that workspace was left; the one in front goes to its Home. */
    switchTo(ws: Workspace): void
  }
}

/** Lists, overviews and studios asked for by one person never answer the next one. */
const person = takeTurns()
let isPerson = person.take()

// Lists

export async function loadRecents(ws: Workspace, force: boolean) {
  const current = isPerson
  const answer = await QF.call('library.recent', ws, force).catch(() => undefined)
  const unread = ws !== 'audio' && !answer?.length && (await QF.call('library.unread').catch(() => false))
  if (!current()) return
  const kept = QF.S.recents[ws] ?? []
  QF.S.recents[ws] = answer === undefined ? kept : answer
  if (ws !== 'audio' && unread !== QF.S.unread) {
    QF.S.unread = unread
    QF.pages.library?.changed?.(ws)
    QF.pages.publish?.changed?.()
  }
  if (ws !== QF.S.ws || !isFramed()) return
  drawRecents()
  // Its buttons hand the open book on under the name that this list gives it.
  if (QF.S.route.page === 'studio') drawTop()
  if (QF.S.route.page === 'home') QF.pages.home?.recents?.()
}

/** What the account keeps, asked for anew. */
export const readAccountLists = () => Promise.all([loadRecents('write', true), loadRecents('manga', true)])

QF.loadAi = async () => {
  const current = isPerson
  const answer = await QF.call('ai.overview').catch(() => null)
  document.documentElement.classList.add('ai-asked')
  if (!current()) return QF.S.ai
  if (answer) QF.S.ai = answer
  if (isFramed()) {
    drawFoot()
    if (['home', 'covers', 'cover'].includes(QF.S.route.page)) QF.pages[QF.S.route.page]?.ai?.()
  }
  return QF.S.ai
}

// Places

/** The workspace comes to the front, with its lists. */
export function bringFront(ws: Workspace | undefined) {
  if (!isWorkspace(ws) || ws === QF.S.ws) return
  QF.S.ws = ws
  QF.S.prefs = { ...QF.S.prefs, workspace: ws }
  QF.call('app.prefs', { workspace: ws }).catch(() => {})
  loadRecents(ws, false)
}

/** Requests to hide the studio that are still on their way. */
let hiding = 0

/** A studio that says it came to the front before it was told to go is behind the screen by now. */
export const isHiding = () => hiding > 0

async function hideStudio() {
  hiding++
  await QF.call('nav.hide').catch(() => {})
  hiding--
}

/** What is asked over a place belongs to it: answered over the next one, it would still act on what was left. */
function closeAllWindows() {
  closeWindow(true)
  closeDialogs()
}

function carryOut(move: Move) {
  if (move.to === 'window') return openWindow(move.route)
  closeAllWindows()
  if (move.to === 'studio') return QF.open(move.ws, move.target)
  if (move.to === 'again') return showStudio(move.place.ws, openAgain(QF.S, move.place))
  const { route } = move
  bringFront(route.ws)
  QF.S.route = route
  closeMenu()
  hideStudio()
  if (move.to === 'bare') return drawBare()
  if (route.page === 'home') QF.S.at[QF.S.ws] = 'home'
  drawFrame()
}

QF.go = (route = {}) => carryOut(moveTo(QF.S, route, isFramed(), screenTitle()))

async function showStudio(ws: Workspace, { target, places }: Opening) {
  closeAllWindows()
  closeMenu()
  if (Object.keys(target).length) QF.pages.home?.led?.(ws)
  Object.assign(QF.S, places)
  bringFront(ws)
  QF.S.at[ws] = 'studio'
  QF.S.route = { page: 'studio' }
  drawFrame()
  const current = isPerson
  const came = await QF.call('nav.open', ws, target).catch(() => false)
  if (came || !current() || QF.S.route.page !== 'studio') return
  QF.toast('That part of the app isn’t ready yet.')
  QF.go({ page: 'home', ws })
}

QF.open = (ws, target) => {
  if (isWorkspace(ws)) showStudio(ws, openStudio(QF.S, ws, target, screenTitle()))
}

QF.start = (ws, what) => {
  const { idea = '', format, title = '' } = what
  if (ws === 'write') QF.open(ws, { page: 'start', idea, fresh: true })
  else if (ws === 'manga') {
    const page = format === 'comic' ? 'comic' : 'studio'
    QF.open(ws, { page, idea, format: format || 'manga', title, fresh: true })
  } else QF.open(ws, { route: 'library', start: what })
}

QF.leave = () => follow(wayOut(QF.S))

QF.stays = () => {
  const place = () => [QF.S.signedIn, QF.S.ws, QF.S.route.page, QF.S.route.id].join()
  const here = place()
  return () => place() === here
}

const toLastPlace = (ws: Workspace) => carryOut(lastPlace(QF.S, ws, QF.S.prefs.lastPlace?.[ws]))

QF.switchTo = ws => {
  if (ws !== QF.S.ws) toLastPlace(ws)
  else if (QF.S.route.page !== 'home') QF.go({ page: 'home' })
}

let sentPlaces = ''
let saving: ReturnType<typeof setTimeout> | undefined

function savePlaces() {
  const lastPlace = placesToSave(QF.S.last)
  const text = JSON.stringify(lastPlace)
  if (text === sentPlaces || text === '{}') return
  sentPlaces = text
  return QF.call('app.prefs', { lastPlace }).catch(() => {})
}

saveOnClose(savePlaces)

QF.remember = () => {
  const { signedIn, ws, last } = QF.S
  const place = signedIn && settledIn() ? placeToKeep(QF.S) : null
  if (!place) return
  last[ws] = place
  clearTimeout(saving)
  saving = setTimeout(savePlaces, 400)
}

// Coming and going of the person

QF.enter = () => {
  const { prefs } = QF.S
  QF.loadAi()
  if (!settledIn()) {
    const step = prefs.step === 'ai' && prefs.purpose ? 'ai' : 'purpose'
    return QF.go({ page: 'onboarding', step })
  }
  for (const ws of WORKSPACES) loadRecents(ws, false)
  QF.shareWarm()
  toLastPlace(isWorkspace(prefs.workspace) ? prefs.workspace : 'write')
}

/** To the sign-in screen, with nothing left of the last person; the same one comes back through the kept places. */
export function toSignIn(route: Partial<ScreenRoute> = {}) {
  clearTimeout(saving)
  savePlaces()
  sentPlaces = ''
  isPerson = person.take()
  closeAllWindows()
  forgetPerson()
  // Behind the sign-in screen nothing could stop it.
  if (QF.S.nav.audio) QF.call('audio.pause').catch(() => {})
  QF.go({ ...route, page: 'signin' })
}
