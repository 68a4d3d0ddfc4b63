// The printed book's figures belong together: its pages to the text that they were counted in, and a spine's width, as it
// was typed from the printer's calculator, to the pages.

import type { BookRecord } from '../../../common/book-record.ts'
import { recordOf } from '../../../common/values.ts'

const textOf = ({ manuscript, parts }: BookRecord) => manuscript.file || parts.book || parts.comic || ''

/** What a change makes untrue goes, unless the patch itself says better. */
export function printAfter(old: BookRecord, now: BookRecord, patch: unknown): BookRecord['print'] {
  const named = recordOf(recordOf(patch).print)
  const isOther = textOf(now) !== textOf(old) && named.pages === undefined
  const pages = isOther ? 0 : now.print.pages
  const isAnother = pages !== old.print.pages && named.spineIn === undefined
  return { ...now.print, pages, spineIn: isAnother ? 0 : now.print.spineIn }
}
