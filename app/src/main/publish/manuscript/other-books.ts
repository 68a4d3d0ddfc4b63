// A title may be given another book by mistake, or for a while. What was found, decided and read of the one before is laid
// by, with the places of its chapters' pictures, and is there again when that book comes back.

import type { BookRecord } from '../../../common/records/book-record.ts'
import { placesNow } from '../../../common/records/same-chapters.ts'
import { blank, type CheckedChapter, type CheckFiles, type CheckState } from './check-file.ts'
import { sourceKey } from './source.ts'

/** Two books of one author may share their thanks and the page about the author. */
const LEAST_COMMON = 0.25

export const isOfAnother = ({ of }: CheckState, record: BookRecord) => !!of && of !== sourceKey(record)

const wordsIn = (chapters: readonly CheckedChapter[]) => chapters.reduce((sum, { words }) => sum + words, 0)

/** A later draft from another file is the same book. */
function isSameBook(old: readonly CheckedChapter[], now: readonly CheckedChapter[]) {
  const places = placesNow(old, now)
  const common = old.filter((_, at) => places[at] >= 0)
  return wordsIn(common) >= LEAST_COMMON * Math.min(wordsIn(old), wordsIn(now))
}

/** What the last check of the title's present manuscript found. */
export function checkShown(checks: CheckFiles, record: BookRecord) {
  const state = checks.load(record.id)
  return isOfAnother(state, record) ? blank() : state
}

/**
 * What is known of the manuscript that `chapters` were just read from; `heads` only when it takes another's place. To be
 * kept at once: until then the check of the one before still stands.
 */
export function knownOf(checks: CheckFiles, record: BookRecord, chapters: readonly CheckedChapter[]) {
  const last = checks.load(record.id)
  if (!isOfAnother(last, record) || isSameBook(last.chapters, chapters)) return { old: last }
  const heads = record.art.flatMap(({ id, chapter }) => (chapter ? [[id, chapter] as const] : []))
  checks.keep(record.id, { ...last, heads: new Map(heads) }, last.of)
  const old = checks.load(record.id, sourceKey(record))
  return { old, heads: old.heads }
}
