/** A chapter as every check takes it. */
export interface ChapterText {
  title: string
  text: string
}

/** The words around a place, as the screens show them. */
export interface Around {
  before: string
  hit: string
  after: string
}

/**
 * One thing to look at or change in a book. Positions and lengths count UTF-16 units of the chapter's text after its
 * line ends were made LF. Findings are stored, and compared by `id` from one run to the next.
 */
export interface Finding {
  id: string
  kind: string
  /** The heading it is listed under. */
  group: string
  /** The chapter's place in the list, from 0; -1 for the whole book. */
  chapter: number
  /** Where the quote starts; -1 when the finding is about a chapter as a whole or about the whole book. */
  at: number
  quote: string
  /** What is offered in place of the quote; '' when nothing is. */
  fix: string
  why: string
  ctx: Around | null
  /** Advice rather than a fault. */
  soft?: boolean
  /** Accepting it takes the quoted words out. */
  cut?: boolean
  /** The AI is to write the change. */
  ai?: boolean
  /** It is about the chapter's title, not its text. */
  title?: boolean
  /** What the AI is told to do with the sentence, one entry for each reason. */
  hints?: string[]
  /** The first of the hints, as the first rule gave it. */
  hint?: string
  /** How often a worn phrase is used. */
  count?: number
  /** Words still missing to the book's goal. */
  short?: number
  /** The AI may lengthen the chapter. */
  expand?: boolean
  /** The `hashText` of what the finding was made on. */
  hash?: string
  /** The earlier chapter that a continuity finding disagrees with. */
  other?: number
}
