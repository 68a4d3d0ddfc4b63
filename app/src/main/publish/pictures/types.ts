// What the picture requests take and answer.

import type { ArtEntry, ArtKind, BookRecord } from '../../../common/records/book-record.ts'
import type { Refusal } from '../../../common/result.ts'

export interface ModelName {
  id: string
  name: string
}

export interface Drawing {
  /** The desk's own name for the place that asked. */
  key: string
  text: string
  pct: number
}

export interface ArtState {
  ok: true
  styles: { id: string; name: string }[]
  drawing: Drawing | null
  art: ModelName | null
  /** An art model is on its way. */
  downloading: boolean
}

export interface PictureWords {
  kind?: ArtKind
  /** The chapter it heads, from 1. */
  chapter?: number
  /** The list of chapters that it was chosen in, as `pub.manuscript` named it. */
  list?: string
  title?: string
  alt?: string
  /** What a picture book's page says. */
  text?: string
  /** The picture whose place and kind it takes, and whose words where it brings none. */
  replace?: string
}

export interface PictureToDraw extends PictureWords {
  /** What the picture shows. */
  prompt: string
  style?: string
  /** Such as "16:9"; else the kind's own. */
  aspect?: string
  /** Comes back in every `pub` event of this drawing. */
  key?: string
}

export type PictureChange = Partial<Pick<ArtEntry, 'title' | 'alt' | 'text' | 'chapter' | 'own'>>

export interface KeptPicture {
  ok: true
  art: ArtEntry
  rec: BookRecord
  /** The id of the picture whose place it took, or ''. */
  replaced: string
}

/** Codes: 'busy', 'no_art', and 'stopped' with `cancelled`. */
export interface NotDrawn extends Refusal {
  field?: 'prompt'
  cancelled?: true
  lowMemory?: boolean
}

/** `url` is a JPEG data address; `w` and `h` are the picture's own size. */
export type Shown = { ok: true; url: string; w: number; h: number } | { ok: false; missing?: true; error?: string }

export interface ModelsBehind {
  ok: true
  /** Those in use now. */
  writer: ModelName | null
  art: ModelName | null
  /** Each model that drew pictures of the title, and how many. */
  drew: (ModelName & { n: number })[]
  /** The model of the cover's artwork as the cover maker names it; '' when none drew it. */
  cover: string
}
