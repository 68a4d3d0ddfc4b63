/** Sizes of the panel around the site's view, in pixels. */
export const TOP = 52
export const SIDE = 320

/** What the page on screen holds; all fields are missing when nothing is known of it. */
export interface ShownPage {
  /** A page is opening or changing; it is read again shortly. */
  pending?: true
  /** The site's "are you a person?" page. */
  check?: true
  title?: string
  words?: number
  chapters?: number
  next?: boolean
  /** The entries of a contents page, else 0. */
  contents?: number
  first?: boolean
  firstUrl?: string
  locked?: boolean
}

/** What the panel draws. */
export interface ReaderState {
  url: string
  pageTitle: string
  loading: boolean
  canBack: boolean
  canForward: boolean
  note: string
  readOn: boolean
  book: string
  author: string
  chapters: { title: string; words: number }[]
  page: ShownPage
}
