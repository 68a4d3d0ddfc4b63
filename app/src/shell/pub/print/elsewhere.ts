// For a title without a manuscript: where its files are made instead.

import { btn, h } from '../../kit/elements.ts'
import { note } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import type { Desk } from '../desk.ts'
import { group } from '../kit/fields.ts'
import { afterSaving } from './pieces.ts'

/** Nothing when the thing is no longer in the Library. */
function openButton(desk: Desk, key: string | undefined, classes: string | null, iconName: string, label: string) {
  const thing = key ? desk.item(key) : null
  if (!thing || thing.ws === 'cover') return null
  const { ws, target } = thing
  const open = afterSaving(desk, () => QF.open(ws, target))
  return btn(classes, iconName, label, open)
}

export const comicPagesGroup = (desk: Desk) =>
  group(
    'The pages',
    null,
    h(
      'p.pub-print-words',
      'A manga or comic is saved from its own studio: open it and choose Export for pages sized for print, for WEBTOON or as a PDF. For a printed edition, export a PDF at the page size chosen below. The checklist of each store in Stores says which size it wants.',
    ),
    openButton(desk, desk.rec.parts.comic, null, 'book-image', 'Open the comic'),
  )

export const audiobookFiles = (desk: Desk) =>
  group(
    'The audiobook’s files',
    'Saved from the audiobook’s own studio: open it and choose Export. It makes one file a chapter at the loudness ACX and the other audiobook stores ask for; each store’s checklist in Stores lists its rules.',
    openButton(desk, desk.rec.parts.audio, 'primary', 'headphones', 'Open the audiobook'),
  )

export function noManuscript(desk: Desk) {
  const words = desk.rec.parts.audio
    ? 'To sell the words as an e-book or a paperback too, choose the book in Overview, or its manuscript file in Check: the files are made here.'
    : 'This title has no manuscript yet. Choose its book in Overview, or a file in Check, and the e-book and print files are made here.'
  const action = [
    btn(null, null, 'Overview', () => desk.go('overview')),
    btn(null, null, 'Check', () => desk.go('check')),
  ]
  return group('The book’s files', null, note('', words, { icon: 'book-open', action }))
}
