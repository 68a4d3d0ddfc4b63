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

/**
 * An older text, as from a page of Write on another computer, may have taken a new one's place: what that held is accepted
 * as before, and the rule run finds which of it can still be made.
 */
export function takeBack(check: Check, sent: readonly Sending[], chapters: readonly WriteChapter[]) {
  const undone = new Set<string>()
  for (const sending of sent) {
    const now = chapters.find(({ id }) => String(id) === sending.chapter)
    if (!now || arrived(sending, now.text)) continue
    for (const { id, quote, fix } of check.findings) {
      // Old words inside the new ones are no sign that these are gone.
      const isIn = fix.includes(quote) && now.text.includes(fix)
      if (sending.ids.includes(id) && !isIn) undone.add(id)
    }
  }
  for (const id of undone) check.decided[id] = 'yes'
  check.applied = check.applied.filter(id => !undone.has(id))
}
