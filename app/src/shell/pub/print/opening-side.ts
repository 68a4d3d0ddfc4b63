// What is said of books that open from the other side, as Arabic and Hebrew ones do.

import { directionOf } from '../../../common/every-script.ts'
import { btn, h } from '../../kit/elements.ts'
import { note } from '../../kit/rows.ts'
import type { Desk } from '../desk.ts'

const PRINTER_ASKS =
  'This book opens from the other side, so its front is on the left. If the printer asks which way the pages turn, choose right to left, and see in its own cover template where it wants the barcode.'

/** Beside the buttons that save the cover. */
export const forThePrinter = (rtl: boolean) => rtl && h('p.pub-note', PRINTER_ASKS)

/** For a title in Arabic or Hebrew letters whose language says otherwise: it is English until somebody chooses. */
export const languageToCheck = (desk: Desk, rtl: boolean) =>
  !rtl &&
  directionOf(desk.rec.title) === 'rtl' &&
  note(
    'warn',
    'The title is written from right to left, but the language in Details is not. Choose the book’s own language there, or its spine comes out on the wrong side.',
    { action: btn('sm', null, 'Details', () => desk.go('details')) },
  )
