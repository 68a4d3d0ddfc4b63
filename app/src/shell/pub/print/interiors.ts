// The pages inside a printed book: their count, and the PDFs that are set from the manuscript.

import { plural } from '../../../common/text.ts'
import { h } from '../../kit/elements.ts'
import { listBox, pick } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import type { BookRecord, Desk } from '../desk.ts'
import { busyButton } from '../kit/busy-button.ts'
import { toggle } from '../kit/fields.ts'
import { makeButton, otherSpine, withStop } from '../kit/files.ts'
import { pubCoverBytes } from './cover-bytes.ts'
import { fileRow } from './pieces.ts'
import { hasPictures, inInches, withPages } from './print-words.ts'

export interface InteriorsOptions {
  alive(): boolean
  /** The page count is another. */
  changed(): void
}

const LARGE_TRIMS = ['6x9', '7x10', '8.5x11']

/** The choices that clear the page count. */
export const settingOf = ({ print, front }: BookRecord) => [print.trim, front.curly, front.recto].join()

/** Called as the setting of the pages begins; answers the function that takes their count. */
function awaitCount(desk: Desk, { changed }: InteriorsOptions) {
  const setting = settingOf(desk.rec)
  return (pages: number) => {
    // Pages that were set before a choice changed would give the spine of another book.
    const holds = settingOf(desk.rec) === setting
    desk.set({ print: withPages(holds ? pages : desk.rec.print.pages, desk.rec.print) })
    changed()
  }
}

export function countButton(desk: Desk, options: InteriorsOptions) {
  const button = busyButton(null, 'hash', 'Count the pages', count, {
    busyLabel: 'Setting the pages…',
    title: 'Sets the whole book as it will print and counts its pages: the spine’s width depends on it',
  })

  async function count() {
    const take = awaitCount(desk, options)
    await desk.flush()
    const answer = await withStop(desk, button, QF.call('pub.pages', desk.rec.id))
    if (!options.alive() || (answer && 'cancelled' in answer)) return
    if (!answer?.ok) return QF.toast(answer?.error || 'The pages couldn’t be set. Try again.')
    take(answer.pages)
    const spine = answer.pagesBefore ? ` ${otherSpine(answer.pages, answer.pagesBefore)}.` : ''
    QF.toast(`${plural(answer.pages, 'page')} at ${inInches(answer.trim)}.${spine}`, { ms: spine ? 12_000 : undefined })
  }

  return button
}

function interiorButton(desk: Desk, options: InteriorsOptions) {
  let take: (pages: number) => void
  function begin() {
    take = awaitCount(desk, options)
    return {}
  }
  return makeButton(desk, 'primary', 'download', 'Save the interior', 'print', begin, ({ pages }) => {
    if (pages && options.alive()) take(pages)
  })
}

function largePrint(desk: Desk) {
  const chosen = () => desk.rec.print.largeTrim || LARGE_TRIMS[0]
  const sizes: HTMLSelectElement = listBox(
    LARGE_TRIMS.map(id => [id, inInches(id)]),
    {
      value: chosen(),
      'aria-label': 'The page size of the large-print edition',
      onchange: () => desk.set({ print: { largeTrim: sizes.value } }),
    },
  )
  return fileRow(
    'A large-print edition',
    '16-point type with wide line spacing, set left. It is a separate book with its own ISBN.',
    pick(sizes),
    makeButton(desk, null, 'download', 'Save large print', 'large', () => ({ trim: chosen() })),
  )
}

export function interiors(desk: Desk, options: InteriorsOptions) {
  const aboutInside = h('span')
  const withCover = async () => ({ cover: await pubCoverBytes(desk) })
  const elements = [
    toggle(
      'Each chapter starts on a right-hand page',
      'The way most printed novels are set. It adds a few blank left-hand pages.',
      desk.rec.front.recto !== false,
      recto => {
        desk.set({ front: { recto }, print: withPages(0, desk.rec.print) })
        options.changed()
      },
    ),
    h(
      'div.rows',
      fileRow('The pages inside', aboutInside, interiorButton(desk, options)),
      fileRow(
        'A PDF to read',
        'The book with its cover in front, set for a screen: even margins on every page and no blank pages. To read, or send to early readers. Not for a printer.',
        makeButton(desk, null, 'download', 'Save the PDF', 'reading', withCover),
      ),
      largePrint(desk),
    ),
  ]
  function repaint() {
    const { print } = desk.rec
    const grey =
      hasPictures(desk.rec) && print.paper !== 'colour'
        ? ' On this paper its pictures are printed in black and white.'
        : ''
    aboutInside.textContent = `A PDF at ${inInches(print.trim)}, fonts included: what KDP, IngramSpark and the others ask for.${grey}`
  }
  return { elements, repaint }
}
