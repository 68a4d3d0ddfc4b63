// Kobo, Google Play, Apple Books and Barnes & Noble: one line a sale, or a book and period.

import { monthIn, monthInName, span, topMonth } from './dates.ts'
import { type Cell, currency } from './numbers.ts'
import { addLines } from './store-lines.ts'
import {
  at,
  type Bag,
  backIn,
  bag,
  columns,
  copies,
  D,
  type Doc,
  fail,
  type Header,
  N,
  open,
  type Reader,
  S,
  type Table,
  tables,
} from './table.ts'
import { bookId, formatOf } from './values.ts'

const has = (H: Header, ...names: string[]) => at(H, ...names) !== -1
const isAudio = (words: string) => /audio/i.test(words)

/** Copies given away: the line sold some, paid nothing, and says that they cost nothing. */
const sold = (units: number, paid: number, free: boolean, returned = Math.max(0, -units)) =>
  units > 0 && paid === 0 && free ? { free: units, returned } : { units, returned }

const readsZero = (table: Table, row: Cell[], column: number) => column !== -1 && N(table, row, column) === 0

const KOBO_COPIES = ['total qty', 'quantity']
const KOBO_PAID = ['net due payable currency', 'cogs in payable currency', 'cogs payable currency']

function koboSales(report: Bag, table: Table, { name }: Doc) {
  const c = columns(table.H, {
    date: ['date'],
    copies: KOBO_COPIES,
    paid: KOBO_PAID,
    currency: ['payable currency'],
    title: ['title'],
    author: ['author'],
    book: ['eisbn', 'isbn'],
    market: ['country'],
    type: ['content type'],
    price: ['list price lp', 'list price'],
  })
  const month = topMonth(table.top) || monthInName(name)
  addLines(report, table, c, row => {
    const units = N(table, row, c.copies)
    const royalty = N(table, row, c.paid)
    const date = D(table, row, c.date, 'home') || month
    return {
      date,
      royalty,
      format: isAudio(S(row, c.type)) ? 'audio' : 'ebook',
      ...sold(units, royalty, readsZero(table, row, c.price)),
    }
  })
}

/** The reading subscription pays by reading time: money alone, no copies. */
function koboPlus(report: Bag, table: Table) {
  const c = columns(table.H, {
    period: ['read period'],
    paid: ['total publisher revenue share in payable currency', 'total in payable currency', 'total payable'],
    currency: ['payable currency'],
    title: ['title'],
    author: ['author'],
    book: ['eisbn', 'isbn'],
    market: ['region', 'country'],
    type: ['content type'],
  })
  addLines(report, table, c, row => {
    const royalty = N(table, row, c.paid)
    const date = D(table, row, c.period, 'home').slice(0, 7) || monthIn(S(row, c.period))
    return {
      date,
      royalty,
      format: isAudio(S(row, c.type)) ? 'audio' : 'pages',
    }
  })
}

const isKoboSales = (H: Header) => has(H, 'title') && has(H, ...KOBO_COPIES) && has(H, ...KOBO_PAID)
const isKoboPlus = (H: Header) =>
  has(H, 'title') && has(H, 'read period') && has(H, 'total minutes', 'reads', 'total in payable currency')

export const kobo: Reader = doc => {
  const report = bag('kobo')
  let known = false
  for (const sheet of doc.sheets) {
    const table = open(sheet, isKoboSales)
    const plus = table ? null : open(sheet, isKoboPlus)
    if (table) koboSales(report, table, doc)
    if (plus) koboPlus(report, plus)
    known ||= !!(table || plus)
  }
  return known ? report : null
}

const isGoogleSummary = (H: Header) =>
  has(H, 'primary isbn') && has(H, 'country of sale') && has(H, 'units purchased') && !has(H, 'transaction date')
const isGoogle = (H: Header) => has(H, 'title') && has(H, 'primary isbn') && has(H, 'transaction date') && has(H, 'qty')

export const google: Reader = doc => {
  if (tables(doc, isGoogleSummary).length) {
    return fail(
      'This is Google’s summary report, which gives no dates and no currency. Bring in the “Sales transaction report” or the “Earnings report” instead.',
    )
  }
  const found = tables(doc, isGoogle)
  if (!found.length) return null
  const report = bag('google')
  for (const table of found) {
    const c = columns(table.H, {
      date: ['transaction date'],
      copies: ['qty'],
      earned: ['earnings amount', 'payment amount'],
      earnedIn: ['earnings currency', 'payment currency'],
      revenue: ['publisher revenue'],
      revenueIn: ['list price currency'],
      title: ['title'],
      author: ['author'],
      book: ['primary isbn'],
      market: ['country of sale'],
      product: ['product'],
      preorder: ['preorder'],
      type: ['type'],
      price: ['list price tax exclusive', 'list price', 'original list price'],
    })
    addLines(report, table, c, row => {
      // A preorder's own line comes again when it is fulfilled.
      if (/authori[sz]ed|cancell?ed/i.test(S(row, c.preorder))) return null
      const [paid, paidIn] = S(row, c.earned) ? [c.earned, c.earnedIn] : [c.revenue, c.revenueIn]
      const units = N(table, row, c.copies)
      const royalty = N(table, row, paid)
      const date = D(table, row, c.date)
      return {
        date,
        royalty,
        format: isAudio(S(row, c.product)) ? 'audio' : 'ebook',
        currency: currency(row[paidIn] ?? ''),
        ...sold(units, royalty, /promo/i.test(S(row, c.type)) || readsZero(table, row, c.price)),
      }
    })
  }
  return report
}

const DAY = 86_400_000
const MORE_THAN_A_MONTH =
  'This report puts more than a month into one line, so its sales are shown in the month it starts.'

const appleForm = (type: string) => (/^a?b\d*$|audio/i.test(type) ? 'audio' : 'ebook')
const firstId = (row: Cell[], ...found: number[]) => found.map(column => bookId(row[column] ?? '')).find(Boolean) ?? ''

function appleSales(report: Bag, table: Table) {
  const c = columns(table.H, {
    copies: ['units'],
    each: ['publisher proceeds', 'developer proceeds', 'royalty price'],
    currency: ['currency of proceeds', 'royalty currency'],
    price: ['customer price'],
    begin: ['begin date'],
    end: ['end date'],
    title: ['title'],
    author: ['author', 'artist show', 'developer'],
    market: ['country or region code', 'country code'],
    type: ['product type identifier'],
    isbn: ['isbn'],
    vendor: ['vendor identifier', 'sku'],
    apple: ['apple identifier'],
  })
  addLines(report, table, c, row => {
    const units = N(table, row, c.copies)
    const each = N(table, row, c.each)
    const begin = D(table, row, c.begin)
    const end = D(table, row, c.end) || begin
    if (Date.parse(end) - Date.parse(begin) > 32 * DAY) report.warn(MORE_THAN_A_MONTH)
    return {
      date: span(begin, end),
      // A return never pays, also where its price is written below zero as well.
      royalty: units * (units < 0 ? Math.abs(each) : each),
      bookId: firstId(row, c.isbn, c.vendor, c.apple),
      format: appleForm(S(row, c.type)),
      ...sold(units, each, c.price === -1 || readsZero(table, row, c.price)),
    }
  })
}

function appleFinances(report: Bag, table: Table) {
  const c = columns(table.H, {
    copies: ['quantity'],
    each: ['partner share'],
    paid: ['extended partner share'],
    currency: ['partner share currency'],
    back: ['sale or return', 'sales or return'],
    day: ['transaction date'],
    start: ['start date'],
    end: ['end date'],
    title: ['title'],
    author: ['artist show developer author', 'author', 'developer name'],
    market: ['country region of sale', 'country of sale'],
    type: ['product type identifier'],
    isbn: ['isrc isbn', 'isbn'],
    vendor: ['vendor identifier', 'sku'],
    apple: ['apple identifier'],
  })
  addLines(report, table, c, row => {
    const count = N(table, row, c.copies)
    const paid = S(row, c.paid) ? N(table, row, c.paid) : count * N(table, row, c.each)
    // The store's financial month is named after the calendar month in which it ends.
    const date = D(table, row, c.day) || (D(table, row, c.end) || D(table, row, c.start)).slice(0, 7)
    const back = /^r/i.test(S(row, c.back))
    return {
      date,
      royalty: back ? -Math.abs(paid) : paid,
      bookId: firstId(row, c.isbn, c.vendor, c.apple),
      format: appleForm(S(row, c.type)),
      ...copies(back ? -Math.abs(count) : count),
    }
  })
}

const isAppleSales = (H: Header) =>
  has(H, 'title') &&
  has(H, 'units') &&
  has(H, 'begin date') &&
  has(H, 'publisher proceeds', 'developer proceeds', 'royalty price')
const isAppleFinances = (H: Header) =>
  has(H, 'title') && has(H, 'quantity') && has(H, 'partner share') && has(H, 'extended partner share')

export const apple: Reader = doc => {
  const report = bag('apple')
  let known = false
  for (const sheet of doc.sheets) {
    const table = open(sheet, isAppleSales)
    const finances = table ? null : open(sheet, isAppleFinances)
    if (table) appleSales(report, table)
    if (finances) appleFinances(report, finances)
    known ||= !!(table || finances)
  }
  return known ? report : null
}

const isBn = (H: Header) =>
  has(H, 'title') &&
  (has(H, 'bn id isbn') || (has(H, 'unit royalty') && has(H, 'total royalty'))) &&
  has(H, 'net units sold', 'units sold')

export const bn: Reader = doc => {
  const found = tables(doc, isBn)
  if (!found.length) return null
  const report = bag('bn')
  for (const table of found) {
    const c = columns(table.H, {
      date: ['sale date', 'date'],
      back: ['units returned'],
      net: ['net units sold'],
      sold: ['units sold'],
      paid: ['total royalty'],
      each: ['unit royalty'],
      currency: ['payment currency'],
      title: ['title'],
      author: ['author'],
      isbn: ['ebook isbn'],
      book: ['bn id isbn'],
      form: ['format'],
      price: ['list price'],
    })
    const month = topMonth(table.top) || monthInName(doc.name)
    addLines(report, table, c, row => {
      const returned = backIn(table, row, c.back)
      const net = c.net !== -1 ? N(table, row, c.net) : N(table, row, c.sold) - returned
      const royalty = c.paid !== -1 ? N(table, row, c.paid) : net * N(table, row, c.each)
      const date = D(table, row, c.date) || month
      return {
        date,
        royalty,
        bookId: firstId(row, c.isbn, c.book),
        format: formatOf(S(row, c.form), 'ebook'),
        ...sold(net, royalty, readsZero(table, row, c.price), returned),
      }
    })
  }
  return report
}
