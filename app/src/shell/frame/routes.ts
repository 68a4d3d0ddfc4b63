// Where the shell is, where it goes next and where Back leads, worked out over a plain record: nothing here draws.

import type { BookRef, NavState, Route, StudioTarget, Workspace } from '../../common/route.ts'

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
  /** Where a studio was opened from; its Back goes there while it shows the page named by the key. */
  studioBack: Partial<PerWorkspace<{ to: ScreenRoute; key?: string }>>
  /** The place, with its own Back, that the audio studio was last opened from. */
  studioFrom: Partial<PerWorkspace<ScreenRoute>>
  /** The place each workspace was last left on, since the suite started. */
  last: Partial<PerWorkspace<ScreenRoute>>
}

export const noPlaces = (): Omit<Places, 'ws' | 'route'> => ({
  at: { write: 'home', manga: 'home', audio: 'home' },
  nav: { write: null, manga: null, audio: null },
  studioBack: {},
  studioFrom: {},
  last: {},
})

const NAMES: PerWorkspace<{ name: string; long: string }> = {
  write: { name: 'Write', long: 'Writing' },
  manga: { name: 'Manga', long: 'Manga & comics' },
  audio: { name: 'Audio', long: 'Audiobooks' },
}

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

export const isOwnPage = (page: string) => Object.hasOwn(OWN_PAGES, page)
export const isBare = (page: string) => BARE.includes(page)

/** A place with at most `below` places under it. */
export function cutChain(place: ScreenRoute, below = PLACES_BELOW): ScreenRoute {
  const { back, ...rest } = place
  return back && below > 0 ? { ...rest, back: cutChain(back, below - 1) } : rest
}

export const samePlace = (a?: Route | null, b?: Route | null) =>
  !!a && !!b && a.page === b.page && (a.ws ?? '') === (b.ws ?? '') && String(a.id ?? '') === String(b.id ?? '')

/** Where the shell is now; null before the first screen, on sign-in and in first run. `title` is the screen's own. */
export function hereNow(s: Places, title = ''): ScreenRoute | null {
  const { _back, ...route } = s.route
  if (route.page === 'studio') return { page: 'studio', ws: s.ws }
  if (!route.page || isBare(route.page)) return null
  const named = NAMED.includes(route.page) && title && title !== OWN_PAGES[route.page]
  return named ? { ...route, name: title.slice(0, 60) } : route
}

/** The words after "Back to ". */
export function placeName(s: Places, place: Route): string {
  if (place.page === 'home') return `${NAMES[place.ws ?? s.ws].name} home`
  if (place.name) return place.name
  if (place.page === 'publish' && place.id) return 'the title in Publish'
  if (place.page === 'studio') return (place.ws && (s.nav[place.ws]?.title || NAMES[place.ws].long)) || 'the studio'
  if (place.page === 'cover') return 'the cover'
  return isOwnPage(place.page) ? OWN_PAGES[place.page] : 'where you were'
}

export type Move =
  { to: 'window' | 'page' | 'bare'; route: ScreenRoute } | { to: 'studio'; ws: Workspace; target?: StudioTarget }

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
  if (!_back && !route.back && isOwnPage(route.page) && here && !samePlace(here, route)) {
    const back = backTo(route, here)
    if (back) route.back = cutChain(back)
  }
  if (route.page === 'studio') return { to: 'studio', ws: route.ws ?? s.ws, target: route.target }
  return { to: isBare(route.page) ? 'bare' : 'page', route }
}

/** Opening a studio: the target as it is handed on, and what the places become. */
export function openStudio(s: Places, ws: Workspace, target: StudioTarget | undefined, title = '') {
  const here = hereNow(s, title)
  const studioBack = { ...s.studioBack }
  const studioFrom = { ...s.studioFrom }
  let handed = target
  if (here && here.page !== 'studio' && target && Object.keys(target).length) {
    if (ws === 'audio' && target.route) {
      // The audio studio keeps its own steps: its Back from the first of them comes out here again.
      const { back, name, ...from } = here
      handed = { ...target, from, fromName: placeName(s, here) }
      delete studioBack.audio
      studioFrom.audio = cutChain(here)
    } else studioBack[ws] = { to: cutChain(here) }
  } else if (here?.page === 'studio' && s.ws === ws) delete studioBack[ws]
  return { target: handed, places: { studioBack, studioFrom } }
}

/** Names the page a studio shows. A page that only rewrites its own address keeps its key. */
export function pageKey(state: NavState) {
  let page = (state.url ?? '').replace(/[?#].*$/, '')
  const url = state.url && URL.canParse(state.url) ? new URL(state.url) : null
  for (const [name, value] of url?.searchParams ?? [])
    if ((name === 'id' || name === 'manga_project_id') && /^\d+$/.test(value)) {
      page += `#${value}`
      break
    }
  return JSON.stringify([state.route ?? '', state.arg ?? '', page])
}

/** A studio told where it is: once it shows another page, its Back is its own again. */
export function heardNav(s: Places, state: NavState): Pick<Places, 'nav' | 'studioBack'> {
  const { ws, partial, ...said } = state
  const nav = { ...s.nav, [ws]: partial ? { ...s.nav[ws], ws, ...said } : state }
  const studioBack = { ...s.studioBack }
  const from = studioBack[ws]
  if (from && !partial && !state.loading) {
    const key = pageKey(state)
    if (from.key === undefined) studioBack[ws] = { ...from, key }
    else if (from.key !== key) delete studioBack[ws]
  }
  return { nav, studioBack }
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
  return `Back to ${s.at[ws] === 'studio' ? NAMES[ws].long : `${NAMES[ws].name} home`}`
}

/** The top bar's Back; null on Home. `forget`: the studio's Back target is used up by the press. */
export function backButton(s: Places): { label: string; way: Way; forget?: Workspace } | null {
  const { route, ws } = s
  if (route.page !== 'studio') return isOwnPage(route.page) ? { label: ownBackLabel(s), way: wayOut(s) } : null
  const from = s.studioBack[ws]
  if (from) return { label: `Back to ${placeName(s, from.to)}`, way: { go: { ...from.to, _back: true } }, forget: ws }
  const nav = s.nav[ws]
  if (nav?.canBack) return { label: nav.backTitle ? `Back to ${nav.backTitle}` : 'Back', way: { history: true } }
  return { label: `Back to ${NAMES[ws].name} home`, way: { go: { page: 'home' } } }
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
  if (place?.page === 'studio') return { to: 'studio', ws, target: s.at[ws] === 'studio' ? undefined : place.target }
  if (place && place.page !== 'home' && LASTING.includes(place.page))
    return { to: 'page', route: { ...place, ws, _back: true } }
  return { to: 'page', route: { page: 'home', ws } }
}
