// What is known to be in the book. A chapter's new text is noted before it goes out, so that a save which loses its
// answer, or ends with the suite, is never made twice.

import { hashText } from '../book-rules/ids.ts'
import type { Check, Sending, WriteChapter } from './types.ts'

const MOST_APPLIED = 20_000
const WITNESS_REACH = 60

export function markDone(check: Check, ids: readonly string[]) {
  for (const id of ids) check.decided[id] = 'done'
  check.applied = [...check.applied, ...ids].slice(-MOST_APPLIED)
  check.appliedAt = Date.now()
}

export function sendingOf(chapter: WriteChapter, text: string, ids: string[]): Sending {
  let differs = 0
  while (differs < text.length && text[differs] === chapter.text[differs]) differs++
  const around = text.slice(Math.max(0, differs - WITNESS_REACH), differs + WITNESS_REACH)
  return {
    chapter: String(chapter.id),
    ids,
    was: hashText(chapter.text),
    sent: hashText(text),
    witness: chapter.text.includes(around) ? '' : around,
  }
}

/** Whether the chapter, as it reads now, has taken what was sent. */
export function arrived({ was, sent, witness }: Sending, text: string) {
  const hash = hashText(text)
  return hash === sent || (hash !== was && !!witness && text.includes(witness))
}

/** Ends the doubt about the text last sent, given chapters that were read since. Answers how many changes it held. */
export function settle(check: Check, chapters: readonly WriteChapter[]) {
  const { sending } = check
  delete check.sending
  const chapter = chapters.find(({ id }) => String(id) === sending?.chapter)
  if (!sending || !chapter || !arrived(sending, chapter.text)) return 0
  markDone(check, sending.ids)
  return sending.ids.length
}
