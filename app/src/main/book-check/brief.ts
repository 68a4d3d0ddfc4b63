// The author's brief, as the check keeps it.

import { hashText } from '../book-rules/ids.ts'
import type { Desk } from './desk.ts'
import { ownBrief } from './stock.ts'

/** The kept brief; without one that of Write, which is kept unless the person typed one while Write was asked. */
export async function keptBrief({ store, write }: Desk, bookId: string) {
  if (!ownBrief(store.read(bookId).brief)) {
    const found = await write.briefFromWrite(bookId)
    if (found)
      await store.change(bookId, check => {
        if (!ownBrief(check.brief)) check.brief = found
      })
  }
  return ownBrief(store.read(bookId).brief)
}

/** What beats are worked out for. Without chapters it is how every key of that brief begins. */
export const beatsKey = (brief: string, chapters: readonly { hash: string }[] = []) =>
  `${hashText(brief.trim())}|${chapters.map(({ hash }) => hash).join(',')}`
