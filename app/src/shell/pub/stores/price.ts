import type { BookRecord } from '../../../common/book-record.ts'
import { QF_PUB } from '../../pub-rules/lib.ts'
import type { StoreRow } from '../../pub-rules/types.ts'

export const sellsHardcovers = (store: StoreRow) => store.id.includes('hardcover')

/** What the title costs at a store; 0 when that price is not set. */
export function priceAt({ price }: BookRecord, store: StoreRow) {
  if (store.for === 'audio') return price.audio
  if (store.for === 'print') return sellsHardcovers(store) ? price.hard : price.print
  return price.ebook
}

/** Serials and comics are read for free or by the store's own coins. */
export const takesPrice = (store: StoreRow) => store.for !== 'serial' && store.for !== 'comic'

/** Null without a price, or where the store's rates are not known. */
export const oneSalePays = (rec: BookRecord, store: StoreRow) =>
  QF_PUB.royalty(store, { price: priceAt(rec, store), pages: rec.print.pages, megabytes: 1 })
