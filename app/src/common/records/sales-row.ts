/** The forms a sale is counted in. `pages` is reading in a subscription, which has no copies to count. */
export const FORMATS = ['ebook', 'print', 'audio', 'pages', 'other'] as const
export type SaleFormat = (typeof FORMATS)[number]

/** One line of a store's sales report: a sale, or what a book sold in some days or a month. */
export interface SalesRow {
  /** YYYY-MM-DD; YYYY-MM for a line that covers a whole month. */
  date: string
  title: string
  author: string
  /** ISBN, ASIN or the store's own number, as the report writes it. */
  bookId: string
  format: SaleFormat
  /** A country, a marketplace, a shop, or several of these joined by " · ". */
  market: string
  /** Copies, net of returns: below zero for a refund. */
  units: number
  /** Copies that came back; never below zero. */
  returned: number
  /** Copies given away, which `units` leaves out. */
  free: number
  pages: number
  /** What the store pays for the line, in `currency`. */
  royalty: number
  /** Three capital letters; empty when the report names none. */
  currency: string
  /** Only on lines of a list saved from the suite: the store each was sold in. */
  store?: string
}
