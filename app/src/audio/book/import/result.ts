import type { ChapterText } from '../cleanup/index.ts'

export interface ImportedChapter extends ChapterText {
  /** The page a chapter from the web came from. */
  url?: string
}

/** Where a book came from; times are ms since 1970. */
export type ImportSource =
  | { kind: 'file'; name: string; at: number }
  | { kind: 'paste'; at: number }
  | {
      kind: 'url'
      url: string
      follow: boolean
      /** The last page read, where a check for new chapters carries on. */
      last: string
      contents?: string
      pages: number
      at: number
      /** Gathered by hand in the reading window. */
      browsed?: true
    }

/** What a rule takes for none of the story: a title page, a contents list, a publisher's page. */
export interface LeftOut extends ChapterText {
  /** How many of the book's chapters stand before it. */
  before: number
}

/** What every road by which a book comes in ends in. */
export interface ImportResult {
  title: string
  author: string
  /** At least one, none of them empty. */
  chapters: ImportedChapter[]
  /** Nothing of a book is dropped unseen: Prepare lists these too, and one tick brings any back. */
  leftOut?: LeftOut[]
  source: ImportSource
  warnings: string[]
  /** Ends of a Project Gutenberg licence taken off before the chapters were looked for; likewise the next two. */
  stripped?: number
  pictures?: number
  pictureSamples?: string[]
}

export interface ImportOptions {
  /** Every heading's chapter stays as the author cut it, however short. */
  keepShort?: boolean
  /** Italics, bold, scene breaks and notes stay, in the signs that a manuscript's text holds. */
  marks?: boolean
}
