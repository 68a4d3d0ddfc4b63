// The forms in which titles, book numbers and sales lines are compared. They stand in every ledger: a change here would
// count each sale a second time.

import { createHash } from 'node:crypto'
import type { SalesRow } from '../../common/records/sales-row.ts'

const words = (text: string) => text.replace(/[^\p{L}\p{N}]+/gu, ' ').trim()

/** Without accents and capitals. */
const plain = (title: string) =>
  title
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replaceAll('&', ' and ')

function withoutBrackets(name: string) {
  for (let group = 0; group < 4; group++) {
    name = name.trimEnd()
    const bracket = /[([{][^()[\]{}]*[)\]}]$/.exec(name)
    if (!bracket || !words(name.slice(0, bracket.index))) break
    name = name.slice(0, bracket.index)
  }
  return name
}

/** A title without its subtitle, the brackets at its end, accents, capitals and punctuation. */
export function titleKey(title: string) {
  const whole = plain(title)
  const colon = whole.indexOf(':')
  const name = withoutBrackets(colon > 0 && words(whole.slice(0, colon)) ? whole.slice(0, colon) : whole)
  return (words(name) || words(whole)).slice(0, 200)
}

/** An ISBN or ASIN as its bare digits and letters; an old ISBN as the thirteen digits it became. */
export function idKey(bookId: string) {
  const id = bookId
    .toUpperCase()
    .replace(/[^0-9A-Z]/g, '')
    .replace(/^ISBN(?=\d)/, '')
  if (!/^\d{9}[\dX]$/.test(id)) return id.slice(0, 40)
  const digits = `978${id.slice(0, 9)}`
  const sum = [...digits].reduce((total, digit, i) => total + Number(digit) * (i % 2 ? 3 : 1), 0)
  return digits + ((10 - (sum % 10)) % 10)
}

/** Keeps what a function made of the titles and numbers that come again on thousands of lines. */
function remembered<Made>(make: (text: string) => Made) {
  const made = new Map<string, Made>()
  return (text: string) => {
    let key = made.get(text)
    if (key === undefined) {
      if (made.size > 50_000) made.clear()
      key = make(text)
      made.set(text, key)
    }
    return key
  }
}

const fullKey = (name: string) => `f:${words(name).slice(0, 200)}`

/**
 * What a title with its subtitle is known by, and the same without the brackets in which a store adds the series. Brackets
 * that stand for the subtitle, as "(Book 2)", stay.
 */
export const fullKeys = remembered(title => {
  const whole = fullKey(plain(title))
  const bare = fullKey(withoutBrackets(plain(title)))
  return { whole, bare: bare === `f:${titleKey(title)}` ? whole : bare }
})

const titleKeys = remembered(titleKey)
const idKeys = remembered(idKey)

/** The title key and the number key of a line. */
export const keysOf = ({ title, bookId }: Pick<SalesRow, 'title' | 'bookId'>) => ({
  name: titleKeys(title),
  number: idKeys(bookId),
})

/** What tells one sale from another, whichever report it comes in. */
export function keyOf(line: SalesRow & { store: string }) {
  const { name, number } = keysOf(line)
  const parts = [
    line.store,
    number || name || line.title.toLowerCase(),
    line.date,
    line.market.toLowerCase(),
    line.format,
    line.units,
    line.royalty,
    line.currency,
    line.free,
    line.pages,
  ]
  return createHash('sha1').update(parts.join('\u001f')).digest('hex').slice(0, 24)
}
