// The price on the back is printed for good, and the book's own may have been changed since it was typed there.

import { amountTyped } from '../../../common/language/amount.ts'
import type { BookRecord } from '../desk.ts'
import { money } from '../kit/figures.ts'

/** '' while the two agree, or where they may be in two currencies. */
export function priceNote({ wrap, price, print }: Pick<BookRecord, 'wrap' | 'price' | 'print'>) {
  const kept = print.binding === 'hardcover' ? price.hard : price.print
  const typed = amountTyped(wrap.price)
  if (!kept || !typed || typed === kept) return ''
  const now = money(kept, price.currency)
  const [sign = ''] = /\p{Sc}/u.exec(wrap.price) ?? []
  const [code = price.currency] = /[A-Z]{3}/.exec(wrap.price) ?? []
  return now.includes(sign) && code === price.currency ? `Details says ${now}` : ''
}
