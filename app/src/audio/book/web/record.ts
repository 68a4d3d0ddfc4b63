export interface ChapterLink {
  url: string
  title: string
}

export interface PageChapter extends ChapterLink {
  /** Paragraphs with blank lines between them; headings are lines that begin "# ". */
  text: string
}

/** What one web page holds. */
export interface PageRecord {
  url: string
  /** In page order; usually one, none when no story was found. */
  chapters: PageChapter[]
  book: string
  author: string
  /** The next chapter's address. */
  next: string | null
  /** The site's own chapter list on this page. */
  contents: ChapterLink[]
  locked: boolean
  siteName: string
  titleParts: string[]
  /** The first of the headings that may name the book, and up to six of them. */
  heading: string
  headings: string[]
  /** To the book's first chapter, and to its full list as a page of its own. */
  links: { first: string | null; list: string | null }
  /** The last step but one of the page's breadcrumb. */
  crumb: string
  /** The book is only the site's name. */
  bookWeak?: true
}

/** What is known of a page that nothing could be read from. */
export const emptyPage = (url: string): PageRecord => ({
  url,
  chapters: [],
  book: '',
  author: '',
  next: null,
  contents: [],
  locked: false,
  siteName: '',
  titleParts: [],
  heading: '',
  headings: [],
  links: { first: null, list: null },
  crumb: '',
})
