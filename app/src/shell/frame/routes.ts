// Where the shell is, where it goes next and where Back leads, worked out over a plain record: nothing here draws.
//
// Every place carries the way back from it: its `back`, that one's `back`, and so on, through the suite's own screens and
// the studios alike. The studios only tell what they show. The pages of a site studio are steps of its browser's history.

import type { BookRef, NavState, Route, StudioTarget, Workspace } from '../../common/records/route.ts'
import { WS } from '../workspaces.ts'

/** With the fields that only a screen itself reads. */
export interface ScreenRoute extends Route {
  /** The Library's tab. */
  group?: string
  /** The Library opens with the keyboard in Find. */
  find?: boolean
  /** The Publish desk's title was just made. */
  fresh?: boolean
  /** Of the book that is being checked. */
  title?: string
  back?: ScreenRoute
}

/** What a studio shows, as Back finds it again. */
export interface StudioPlace extends ScreenRoute {
  page: 'studio'
  ws: Workspace
  /** The audio studio has not said yet what it shows there. */
  awaited?: boolean
  /** Only on the way to what was handed in: a book that is prepared at once never goes back there. */
  passing?: boolean
  /** The page of a site studio that `back` belongs to, as `pageKey` names it, and its number in the history. */
  key?: string
  entry?: number
  /** The book or comic that a site studio was asked for: until then it may tell of one that the suite itself reads there. */
  wants?: string
  /** Pages of a site studio, before or after this one, that were opened from elsewhere. */
  doors?: readonly Door[]
}

interface Door {
  entry: number
  back: ScreenRoute
}

export type { BookRef, NavState, Route, StudioTarget, Workspace }

type PerWorkspace<Value> = Record<Workspace, Value>

/** The part of the shared state that places are made of. */
export interface Places {
  ws: Workspace
  route: ScreenRoute
  /** Where each workspace was left. */
  at: PerWorkspace<'home' | 'studio'>
  nav: PerWorkspace<NavState | null>
  /** What each studio shows. */
  studios: Partial<PerWorkspace<StudioPlace>>
  /** Counts the places that the audio studio was asked for: what it says of an earlier one comes too late. */
  asked: number
  /** The place each workspace was last left on, since the suite started. */
  last: Partial<PerWorkspace<ScreenRoute>>
}

export const noPlaces = (): Omit<Places, 'ws' | 'route'> => ({
  at: { write: 'home', manga: 'home', audio: 'home' },
  nav: { write: null, manga: null, audio: null },
  studios: {},
  asked: 0,
  last: {},
})

/** Screens with a title and a way back; `cover` and `publish` name what they show. */
export const OWN_PAGES: Readonly<Record<string, string>> = {
  ai: 'AI set-up',
  settings: 'Settings',
  covers: 'Book covers',
  library: 'Library',
  bookcheck: 'Check the book',
  publish: 'Publish',
  cover: 'Cover',
}
const NAMED = ['cover', 'publish']
/** Shown as a window over what is in front. */
export const WINDOWED = ['settings', 'ai']
const BARE = ['signin', 'onboarding']
/** The only pages kept as a workspace's last place. */
const LASTING = ['home', 'studio', 'library', 'covers', 'cover', 'publish']
const PLACES_BELOW = 4
/** The audio studio's own places count for little: people walk through many of them. */
const STEPS_BELOW = 60
const MOST_DOORS = 20

export const isOwnPage = (page: string) => Object.hasOwn(OWN_PAGES, page)
export const isBare = (page: string) => BARE.includes(page)

/** A place with at most `below` places under it. */
export function cutChain<Place extends ScreenRoute>(place: Place, below = PLACES_BELOW): Place {
  const { back, ...rest } = place
  return (back && below > 0 ? { ...rest, back: cutChain(back, below - 1) } : rest) as Place
}

const samePlace = (s: Places, a: Route, b: Route) =>
  a.page === b.page && (a.ws ?? s.ws) === (b.ws ?? s.ws) && String(a.id ?? '') === String(b.id ?? '')

/** What the studio shows, under its title. */
function studioNow(s: Places, ws: Workspace): StudioPlace {
  const { awaited, passing, key, entry, wants, doors, ...place }: StudioPlace = s.studios[ws] ?? { page: 'studio', ws }
  const { url, title } = s.nav[ws] ?? {}
  return { ...place, name: title || WS[ws].long, ...(ws !== 'audio' && url && { target: { url } }) }
}

/** Where the shell is now; null before the first screen, on sign-in and in first run. `title` is the screen's own. */
export function hereNow(s: Places, title = ''): ScreenRoute | null {
  const { _back, ...route } = s.route
  if (route.page === 'studio') return studioNow(s, s.ws)
  if (!route.page || isBare(route.page)) return null
  const named = NAMED.includes(route.page) && title && title !== OWN_PAGES[route.page]
  // By the time of the press another workspace may be in front.
  return { ...route, ws: s.ws, ...(named && { name: title.slice(0, 60) }) }
}

/** The words after "Back to ". */
export function placeName(s: Places, place: Route): string {
  if (place.page === 'home') return `${WS[place.ws ?? s.ws].name} home`
  if (place.name) return place.name
  if (place.page === 'publish' && place.id) return 'the title in Publish'
  if (place.page === 'studio') return (place.ws && (s.nav[place.ws]?.title || WS[place.ws].long)) || 'the studio'
  if (place.page === 'cover') return 'the cover'
  return isOwnPage(place.page) ? OWN_PAGES[place.page] : 'where you were'
}

export type Move =
  | { to: 'window' | 'page' | 'bare'; route: ScreenRoute }
  | { to: 'studio'; ws: Workspace; target?: StudioTarget }
  /** A studio's place that was there before. */
  | { to: 'again'; place: StudioPlace }

/** Where Back leads from `route`. The Publish list's never leads to the title that was left for it. */
function backTo(route: ScreenRoute, here: ScreenRoute) {
  if (route.page !== 'publish' || route.id || here.page !== 'publish') return here
  const { back } = here
  return back?.page === 'publish' && !back.id ? back.back : back
}

/** `framed`: sidebar and top bar are there, so that a window can open over them. */
export function moveTo(
  s: Places & { signedIn: boolean },
  asked: Partial<ScreenRoute>,
  framed: boolean,
  title = '',
): Move {
  const { _back, ...rest } = asked
  let route: ScreenRoute = { ...rest, page: rest.page || 'home' }
  if (!s.signedIn && route.page !== 'signin') route = { page: 'signin' }
  if (framed && WINDOWED.includes(route.page)) return { to: 'window', route }
  const here = hereNow(s, title)
  if (!_back && !route.back && isOwnPage(route.page) && here && !samePlace(s, here, route)) {
    const back = backTo(route, here)
    if (back) route.back = cutChain(back)
  }
  if (route.page === 'studio') {
    const ws = route.ws ?? s.ws
    return _back ? { to: 'again', place: { ...route, page: 'studio', ws } } : { to: 'studio', ws, target: route.target }
  }
  return { to: isBare(route.page) ? 'bare' : 'page', route }
}

/** What a studio is asked to show, and what the places become by it. */
export interface Opening {
  target: StudioTarget
  places: Partial<Pick<Places, 'studios' | 'asked'>>
}

const AS_IT_WAS: Opening = { target: {}, places: {} }

/** Its pages that were opened from elsewhere, the one that shows among them. */
function doorsOf({ doors = [], entry, back }: Partial<StudioPlace> = {}) {
  const all = entry && back ? [...doors.filter(door => door.entry !== entry), { entry, back }] : doors
  return all.length ? { doors: all.slice(-MOST_DOORS) } : {}
}

function asking(s: Places, target: StudioTarget, place: StudioPlace): Opening {
  const studios = { ...s.studios, [place.ws]: { ...place, ...doorsOf(s.studios[place.ws]) } }
  if (place.ws !== 'audio') return { target, places: { studios } }
  const asked = s.asked + 1
  return { target: { ...target, asked }, places: { studios, asked } }
}

/** The number of the book or comic that an address names, if any. */
function workIn(address = '') {
  for (const [name, value] of new URLSearchParams(/\?([^#]*)/.exec(address)?.[1]))
    if ((name === 'id' || name === 'manga_project_id') && /^\d+$/.test(value)) return value
  return undefined
}

/** Opening a studio at something; without a target it comes back as it was. */
export function openStudio(s: Places, ws: Workspace, target: StudioTarget = {}, title = ''): Opening {
  if (!Object.keys(target).length) return AS_IT_WAS
  const here = hereNow(s, title)
  const isInside = here?.page === 'studio' && here.ws === ws
  // The steps inside a site studio are its browser's.
  const back = here && !(isInside && ws !== 'audio') ? cutChain(here, isInside ? STEPS_BELOW : PLACES_BELOW) : undefined
  const { start, route, arg, tab } = target
  const more =
    ws === 'audio'
      ? { target: { route, arg, tab }, awaited: true, passing: !!start }
      : { wants: workIn(target.url ?? target.path) }
  return asking(s, target, { page: 'studio', ws, ...(back && { back }), ...more })
}

const siteKey = (url: string | undefined) => url && pageKey({ ws: 'write', url })

function shows(s: Places, { ws, target }: StudioPlace) {
  if (!target) return true
  const now = s.studios[ws]?.target
  return ws === 'audio' ? isSameStep(now, target) : siteKey(s.nav[ws]?.url) === siteKey(target.url)
}

/** Back to what a studio showed: it stays as it is where it still shows that. */
export function openAgain(s: Places, place: StudioPlace): Opening {
  const { name, _back, ...again } = place
  if (shows(s, place)) {
    const shown = { ...again, ...doorsOf(s.studios[place.ws]) }
    return { target: {}, places: { studios: { ...s.studios, [place.ws]: shown } } }
  }
  return asking(s, place.target ?? {}, { ...again, awaited: place.ws === 'audio' })
}

const isSameStep = (one: StudioTarget | undefined, other: StudioTarget | undefined) =>
  !!one && one.route === other?.route && (one.arg ?? '') === (other?.arg ?? '')

const isStep = (place: ScreenRoute | undefined): place is StudioPlace =>
  place?.page === 'studio' && place.ws === 'audio'

/** The audio studio shows a place: the one that it was asked for, or one that the person went to inside it. */
function stepTo(now: StudioPlace | undefined, state: NavState, nameOfNow: string): StudioPlace {
  const { route, arg, tab, instead } = state
  const target = { route, arg, tab }
  if (now && !now.awaited && isSameStep(now.target, target)) return { ...now, target }
  const { awaited, passing, ...left }: StudioPlace = now ?? { page: 'studio', ws: 'audio' }
  const isKept = left.target && left.target.route !== 'prepare' && !(passing && route === 'prepare')
  const isPassed = awaited || instead || !isKept
  const back = isPassed ? left.back : { ...left, name: nameOfNow }
  // Asked for what it showed already, or a book's preparation was cancelled.
  if (isStep(back) && isSameStep(back.target, target)) return { ...back, target }
  return {
    ...{ page: 'studio', ws: 'audio', target },
    ...(back && { back: cutChain(back, STEPS_BELOW) }),
    ...(awaited && passing && { passing }),
  }
}

/** Names the page a studio shows. A page that only rewrites its own address keeps its key. */
export function pageKey(state: NavState) {
  const page = (state.url ?? '').replace(/[?#].*$/, '')
  const work = workIn(state.url)
  return JSON.stringify([state.route ?? '', state.arg ?? '', work ? `${page}#${work}` : page])
}

function siteShows({ wants, ...now }: StudioPlace, state: NavState): StudioPlace {
  const shown = workIn(state.url)
  // A page of no book at all is where the site led instead.
  if (wants && shown && wants !== shown) return { ...now, wants }
  const { entry } = state
  const key = pageKey(state)
  const isFirst = now.key === undefined && now.back !== undefined
  const place: StudioPlace =
    isFirst || now.key === key ? { ...now, key } : { page: 'studio', ws: now.ws, key, ...doorsOf(now) }
  if (place.entry || !entry) return place
  const door = !place.back && place.doors?.find(door => door.entry === entry)
  if (!door) return { ...place, entry }
  return { ...place, entry, back: door.back, doors: place.doors?.filter(other => other !== door) }
}

/** A studio told where it is. Once a site studio shows another page, its Back is its own again, until that leads here. */
export function heardNav(s: Places, state: NavState): Pick<Places, 'nav' | 'studios'> {
  const { ws, partial, led, ...said } = state
  if (led) {
    const here = hereNow(s)
    const back = here?.ws !== ws && here ? cutChain(here) : undefined
    return { nav: s.nav, studios: { ...s.studios, [ws]: { page: 'studio', ws, back, ...doorsOf(s.studios[ws]) } } }
  }
  const nav = { ...s.nav, [ws]: partial ? { ...s.nav[ws], ws, ...said } : state }
  const now = s.studios[ws]
  // Left before it has loaded whole, the page is found again too.
  const isThere = ws !== 'audio' && !!state.entry && now?.key === pageKey(state)
  const isNews = !partial && (isThere || !state.loading) && (ws !== 'audio' || (state.asked ?? 0) >= s.asked)
  if (!isNews || (ws !== 'audio' && !now)) return { nav, studios: s.studios }
  const place = ws === 'audio' ? stepTo(now, state, s.nav.audio?.title || WS.audio.long) : siteShows(now!, state)
  return { nav, studios: { ...s.studios, [ws]: place } }
}

/** What a press does: go to a screen, open a studio as it was left, or one step back inside the studio. */
export type Way = { go: ScreenRoute } | { open: Workspace } | { history: true }

export function wayOut(s: Places): Way {
  const { route, ws } = s
  if (route.back) return { go: { ...route.back, _back: true } }
  // A way back too: the list's own Back would else lead here again, and neither ever out.
  if (route.page === 'cover') return { go: { page: 'covers', _back: true } }
  if (route.page === 'publish' && route.id) return { go: { page: 'publish', _back: true } }
  return s.at[ws] === 'studio' ? { open: ws } : { go: { page: 'home' } }
}

function ownBackLabel(s: Places) {
  const { route, ws } = s
  if (route.back) return `Back to ${placeName(s, route.back)}`
  if (route.page === 'cover') return 'Back to your covers'
  if (route.page === 'publish' && route.id) return 'All titles'
  return `Back to ${s.at[ws] === 'studio' ? WS[ws].long : `${WS[ws].name} home`}`
}

/** The top bar's Back; null on Home. `forget`: that studio's way back is used up by the press. */
export function backButton(s: Places): { label: string; way: Way; forget?: Workspace } | null {
  const { route, ws } = s
  if (route.page !== 'studio') return isOwnPage(route.page) ? { label: ownBackLabel(s), way: wayOut(s) } : null
  const nav = s.nav[ws]
  const back = s.studios[ws]?.back
  const label = `Back to ${back ? placeName(s, back) : `${WS[ws].name} home`}`
  if (nav?.covered) return { label, way: { history: true } }
  if (back) return { label, way: { go: { ...back, _back: true } }, forget: ws }
  if (nav?.canBack) return { label: nav.backTitle ? `Back to ${nav.backTitle}` : 'Back', way: { history: true } }
  return { label, way: { go: { page: 'home' } } }
}

/** The place to keep for the workspace in front; null when what shows is none. */
export function placeToKeep(s: Places): ScreenRoute | null {
  if (!LASTING.includes(s.route.page)) return null
  if (s.route.page === 'studio') {
    const nav = s.ws === 'audio' ? s.nav.audio : null
    const kept = nav?.route && !nav.route.startsWith('settings')
    return kept ? { page: 'studio', target: { route: nav.route, arg: nav.arg ?? '' } } : { page: 'studio' }
  }
  const { ws, then, _back, ...route } = s.route
  return cutChain(route)
}

/** The last places as they outlive the suite: without their Back. */
export const placesToSave = (last: Places['last']) =>
  Object.fromEntries(Object.entries(last).map(([ws, place]) => [ws, cutChain(place, 0)]))

/** Back to where a workspace was left: since the start, else as it was kept from the last time. */
export function lastPlace(s: Places, ws: Workspace, kept: Route | null | undefined): Move {
  const place = s.last[ws] ?? kept
  if (place?.page === 'studio') {
    if (s.at[ws] === 'studio' || !place.target) return { to: 'studio', ws }
    return { to: 'again', place: { page: 'studio', ws, target: place.target } }
  }
  if (place && place.page !== 'home' && LASTING.includes(place.page))
    return { to: 'page', route: { ...place, ws, _back: true } }
  return { to: 'page', route: { page: 'home', ws } }
}
