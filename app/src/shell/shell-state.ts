import type { LibraryItem } from '../common/records/library-item.ts'
import type { AccountProfile, Route, Workspace } from '../common/records/route.ts'
import type { Api } from '../main/context.ts'
import { noPlaces, type Places } from './frame/routes.ts'
import { type Answer, QF } from './lib.ts'

/** How one craft's AI runs, as `ai.overview` tells it. */
export interface CraftAi {
  ready: boolean
  title?: string
  detail?: string
  short?: string
  busy?: boolean
  /** The kind of work it does for the studio site at the moment. */
  busyWith?: string
  downloading?: boolean
  /** The download's id. */
  model?: string
  name?: string
  state?: string
  pct?: number
  text?: string
  /** Ready to draw, but not to turn an idea into a script. */
  noWriter?: boolean
}

type Told = Answer<'app.state'>
type Changed = Parameters<Api['app.prefs']>[0]

/** The main process keeps places without reading them. */
interface Left {
  lastPlace?: Partial<Record<Workspace, Route | null>>
}

export type ShellPrefs = Partial<Omit<Told['prefs'], 'lastPlace'>> & Left
export type PrefsChange = Omit<Changed, 'lastPlace'> & Left
export type AppState = Omit<Told, 'prefs'> & { prefs: ShellPrefs }

/** What every screen reads of the suite, and a few write. */
export interface State extends Places {
  app: AppState | null
  prefs: ShellPrefs
  account: AccountProfile | null
  signedIn: boolean
  /** Null while not yet read. */
  recents: Record<Workspace, LibraryItem[] | null>
  /** The account's books, manga and comics could not be read, so an empty list does not mean that there are none. */
  unread: boolean
  /** `storage` is the models folder. */
  ai: (Partial<Record<Workspace, CraftAi>> & { storage?: { text: string } }) | null
  /** What draws covers, while a cover screen is in front. */
  coverAi?: CraftAi | null
  /** Write books whose last chapter was just written. */
  doneBooks?: Set<string> | null
  /** The Write book whose last step, the audiobook, "Finish it for me" has opened. */
  narrating?: { id: string; title: string } | null
}

declare module './lib.ts' {
  interface Forge {
    S: State
    /** Merges at once, keeps it, and answers the settings as kept. */
    setPrefs(patch: PrefsChange): Promise<ShellPrefs>
  }
}

const nobody = () => ({
  ...noPlaces(),
  account: null,
  signedIn: false,
  recents: { write: null, manga: null, audio: null },
  unread: false,
  ai: null,
  coverAi: null,
  doneBooks: null,
  narrating: null,
})

QF.S = { ...nobody(), app: null, prefs: { sidebar: true }, ws: 'write', route: { page: '' } }

QF.setPrefs = async patch => {
  QF.S.prefs = { ...QF.S.prefs, ...patch }
  try {
    const kept = await QF.call('app.prefs', patch)
    if (kept) QF.S.prefs = kept
  } catch {
    // Holds until the page is closed.
  }
  return QF.S.prefs
}

/** The next person must find nothing of the last one: places, lists and waiting ideas go. */
export function forgetPerson() {
  for (const screen of Object.values(QF.pages)) screen?.forget?.()
  const { lastPlace, ...prefs } = QF.S.prefs
  // The audiobook page belongs to the computer: it stays open, and tells its place only when that changes.
  const nav = { ...noPlaces().nav, audio: QF.S.nav.audio }
  // It goes on counting as well, else what it said before would pass for the answer to the next wish.
  Object.assign(QF.S, nobody(), { prefs, nav, asked: QF.S.asked })
}

/** A workspace's list lacks what the person has. Audiobooks are on this computer. */
export const isUnread = (ws: Workspace) => QF.S.unread && ws !== 'audio'

/** The person is past the first run. */
export const settledIn = () => QF.S.prefs.onboarded === true
