// What the cover maker keeps, answers and tells. The pages import these too.

import type { BookRef } from '../../common/records/route.ts'
import type { Cancelled, Refusal } from '../../common/result.ts'
import type { ModelKind } from '../../local-ai/types.ts'
import type { AnyDesign, Fit } from '../../shell/covers/classic/record.ts'

export type CoverSize = 'ebook' | 'print' | 'square'

/** One picture of a cover, drawn or brought in. */
export interface ArtEntry {
  /** Its name in the project's folder. */
  file: string
  w: number
  h: number
  /** What the art model was asked; '' for the person's own picture, as `model` is. */
  prompt: string
  seed: number
  /** The art model's display name. */
  model: string
  own: boolean
  at: number
}

/** A cover project, as `project.json` holds it. */
export interface CoverDoc {
  v: 1
  id: string
  created: number
  updated: number
  title: string
  subtitle: string
  author: string
  tagline: string
  series: string
  /** Shown on the audiobook's cover only. */
  narrator: string
  genre: string
  /** The person's words for the picture. */
  artNote: string
  /** The picture that the writer imagined for an empty `artNote`. */
  artIdea: string
  /** The person's wishes for the lettering. */
  textNote: string
  about: string
  /** 'notes': `about` is the book check's chapter notes, which tell the ending. */
  aboutFrom: 'notes' | ''
  form: 'story' | 'novella' | ''
  size: CoverSize
  /** What the cover was made for. */
  book: BookRef | null
  /** Other things that wear it. */
  also: BookRef[]
  /** The file of the artwork in use; '' only while there is none. */
  art: string
  /** Oldest first, as `designs` are. */
  arts: ArtEntry[]
  design: AnyDesign | null
  designs: AnyDesign[]
  /** How many times new lettering was made. */
  turn: number
  fit: Required<Fit>
}

/** What a new cover starts from. */
export type CoverSeed = Partial<
  Omit<CoverDoc, 'v' | 'id' | 'created' | 'updated' | 'art' | 'arts' | 'design' | 'designs'>
>

export interface CoverRow
  extends Pick<CoverDoc, 'id' | 'title' | 'author' | 'genre' | 'size' | 'updated' | 'book' | 'also'> {
  hasArt: boolean
  /** A JPEG data address, or ''. */
  thumb: string
}

/** What can draw and write covers now. */
export interface CoverAi {
  /** `secs`: how long a picture usually takes; 0 until one was timed. */
  art: { how: 'local'; name: string; secs: number } | null
  writer: { how: 'local'; name: string } | null
  downloading: boolean
}

export interface OpenedCover {
  ok: true
  doc: CoverDoc
  /** Its artwork is being drawn; `progress` is what the drawing said last. */
  drawing: boolean
  progress: string
}

export interface ArtBrief {
  prompt: string
  negative?: string
  /** Width and height, joined by a colon. 2:3. */
  aspect?: string
  seed?: number
}

export interface AddedArt {
  ok: true
  art: ArtEntry
  /** The project's whole list: the page takes it into its copy. */
  arts: ArtEntry[]
}

/** `code` is 'no_art' while there is no art model. */
export type NotDrawn = Refusal & { cancelled?: true; lowMemory?: true }
export type DrawAnswer = (AddedArt & { seconds: number }) | NotDrawn

export type QuestionKind = 'design' | 'lettering' | 'letterchange' | 'tagline' | 'art'

export interface QuestionData {
  /** The whole question, for the three kinds about lettering. */
  brief?: string
  title?: string
  genreName?: string
  about?: string
  artNote?: string
  /** The picture is drawn straight from the answer. */
  quick?: boolean
}

/** The editor chooses the words. */
export interface NoAnswer {
  ok: false
  code?: 'no_writer' | 'busy' | 'timeout' | 'failed' | 'empty' | 'unknown' | (string & {})
  /** What holds the processor, with the code 'busy'. */
  busy?: ModelKind
  error?: string
}

/** Taglines come as `options`, everything else as `text`. */
export type Suggestion = { ok: true; text?: string; options?: string[] } | NoAnswer

export type ExportFormat = 'png' | 'jpg' | 'pdf' | 'svg'

export interface ExportOptions {
  format: ExportFormat
  /** PNG or JPEG; a PDF is made from either. */
  bytes?: Uint8Array
  svg?: string
  /** Left out or '': the cover. */
  part?: 'lettering' | 'wrap' | ''
}

export interface SavedCover {
  ok: true
  path: string
  name: string
}

export interface UseOptions {
  ws: 'write' | 'audio'
  bookId: string
  title: string
  /** A JPEG in the shape that the thing takes. */
  bytes: Uint8Array
  /** For a Write book: the same cover as a square JPEG, kept for the audiobook made from it later. */
  square?: Uint8Array | null
}

/** `book` and `also` are as they were written, for the page's copy; missing when the project went meanwhile. */
export interface UsedCover
  extends Pick<UseOptions, 'ws' | 'bookId' | 'title'>,
    Partial<Pick<CoverDoc, 'book' | 'also'>> {
  ok: true
  /** Another title in Publish that wears it: the files of this book don't have it. */
  heldBy?: string
}

/** A request that names no cover. */
export interface Unanswered {
  ok: false
  error?: undefined
}

export type AddAnswer = AddedArt | Cancelled | Refusal | Unanswered
export type ExportAnswer = SavedCover | Cancelled | Refusal | Unanswered
/** `code` is 'signin' when the site wants the person signed in. */
export type UseAnswer = UsedCover | Refusal | (Unanswered & { code?: undefined })

export type CoversEvent =
  | { type: 'change' }
  | { type: 'progress'; id: string; done?: undefined; text: string; pct: number }
  /** Once for each drawing, however it ended. */
  | { type: 'progress'; id: string; done: true; ok: boolean; file: string; title: string }

/** `ctx.covers` */
export interface Covers {
  /** The newest first. */
  list(): CoverRow[]
  read(id: string): CoverDoc | null
  create(seed: CoverSeed): CoverDoc
  /** Throws for a text that is no cover's id. */
  dirOf(id: string): string
  /** The file of the picture last put on a Write book, the square one first; '' when there is none. */
  forBook(bookId: string | number): string
  /** True while any artwork is being drawn. */
  busy(): boolean
  stopAll(): void
}
