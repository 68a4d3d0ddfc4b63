// Where a person is or wants to go in the suite, as the shell page and the main process tell each other.

export type Workspace = 'write' | 'manga' | 'audio'

/** A book, comic or audiobook as the crafts hand it to each other. */
export interface BookRef {
  ws: Workspace
  id: string
  title: string
}

/** What to open in a workspace's studio; an empty one opens it as it was left. */
export interface StudioTarget {
  url?: string
  path?: string
  /** A named page of the studio site. */
  page?: string
  /** The audio studio's own places; `tab` is a book's. */
  route?: string
  arg?: string
  tab?: string
  idea?: string
  format?: string
  title?: string
  fresh?: boolean
  stay?: boolean
  /** What the audio studio starts with. */
  start?: unknown
  /** The audio studio says this number with the place that it then shows. */
  asked?: number
}

export interface Route {
  /** 'home', 'library', 'covers', 'cover', 'cover-for', 'publish', 'bookcheck', 'ai', 'settings', 'signin', 'studio' … */
  page: string
  ws?: Workspace
  id?: string
  tab?: string
  section?: string
  target?: StudioTarget
  back?: Route
  /** What Back to this place says. */
  name?: string
  /** The screen that waits for AI set-up. */
  then?: string
  focus?: boolean
  step?: string
  reason?: 'ended' | '2fa'
  mode?: string
  email?: string
  /** Bring the workspace back to where it was left. */
  switch?: boolean
  route?: string
  arg?: string
  book?: BookRef
  /** This move goes back, so it leaves no Back of its own. */
  _back?: boolean
}

/** What the shell hears about a studio on `nav`. */
export interface NavState {
  ws: Workspace
  url?: string
  path?: string
  project?: unknown
  title?: string
  loading?: boolean
  canBack?: boolean
  canForward?: boolean
  backTitle?: string
  /** Names the page that shows among those that Back and Forward lead through. */
  entry?: number
  /** The audio studio's place. */
  route?: string
  arg?: string
  tab?: string
  /** The last place that it was asked for. */
  asked?: number
  /** One of its windows lies over the place: Back closes that first. */
  covered?: boolean
  /** It shows in place of a book that is not there any more. */
  instead?: boolean
  /** The workspace was just put in front. */
  front?: boolean
  /** It is about to be opened by a link on another studio's page. */
  led?: boolean
  /** To be merged into the last state. */
  partial?: boolean
}

export interface AccountProfile {
  /** As the accounts service gives it: a number. */
  id: string | number
  email: string
  name: string
}
