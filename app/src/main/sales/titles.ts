// Which of the person's titles a sales line belongs to.

import { isRecord } from '../../common/values.ts'
import { fullNames, idKey, keysOf, titleKey } from './keys.ts'
import { isTitleId, type Line } from './ledger.ts'
import { HAND } from './reports/stores.ts'

/** As much of a book record as tying needs. */
export interface Title {
  id: string
  title: string
  subtitle: string
  author: string
  numbers: string[]
}

export interface Titles {
  byId: ReadonlyMap<string, Title>
  byNumber: ReadonlyMap<string, string>
  /** '' for a name that several titles share: it can't say which of them is meant. */
  byName: ReadonlyMap<string, string>
  /** With the subtitle, which tells the books of a series apart that all begin with its name; '' as above. */
  byFullName: ReadonlyMap<string, string>
}

/** What the person said about a name ("t:…") or a number ("i:…"): a title's id, or '' for none of theirs. */
export type Ties = ReadonlyMap<string, string>

const text = (value: unknown) => (typeof value === 'string' ? value : '')

/** The titles among book records, newest first. */
export function titlesAmong(records: readonly unknown[]): Title[] {
  return records.filter(isRecord).flatMap(({ id, title, subtitle, author, ids }) => {
    if (!isTitleId(text(id))) return []
    const { isbnEbook, isbnPrint, isbnHard, isbnAudio, asin } = isRecord(ids) ? ids : {}
    const numbers = [isbnEbook, isbnPrint, isbnHard, isbnAudio, asin].map(number => idKey(text(number))).filter(Boolean)
    return [{ id: text(id), title: text(title), subtitle: text(subtitle), author: text(author), numbers }]
  })
}

export function lookUp(titles: readonly Title[]): Titles {
  const byNumber = new Map<string, string>()
  const byName = new Map<string, string>()
  const byFullName = new Map<string, string>()
  for (const { id, title, subtitle, numbers } of titles) {
    for (const number of numbers) if (!byNumber.has(number)) byNumber.set(number, id)
    const name = titleKey(title)
    if (name) byName.set(name, byName.has(name) ? '' : id)
    for (const whole of new Set([title, `${title}: ${subtitle}`].map(full => fullNames(full)[0]))) {
      if (whole !== name) byFullName.set(whole, byFullName.has(whole) ? '' : id)
    }
  }
  return { byId: new Map(titles.map(title => [title.id, title])), byNumber, byName, byFullName }
}

type Book = Pick<Line, 'title' | 'bookId'>

/** Of titles that share a name, the one that a line gives with its subtitle. */
function byItsFullName({ title }: Book, name: string, { byName, byFullName }: Titles) {
  if (byName.get(name) !== '') return undefined
  return fullNames(title)
    .map(whole => byFullName.get(whole))
    .find(Boolean)
}

/**
 * The title that a line's number or name leads to, or ''. A number is surer than a name, and what the person said about
 * a number beats everything. What they said of a title that is gone waits until it comes back.
 */
export function tieOf(book: Book, ties: Ties, titles: Titles) {
  const { byId, byNumber, byName } = titles
  const { name, number } = keysOf(book)
  const said = (key: string) => {
    const id = ties.get(key)
    return id === '' || (id !== undefined && byId.has(id)) ? id : undefined
  }
  return (
    (number ? (said(`i:${number}`) ?? byNumber.get(number)) : undefined) ??
    (name ? (byItsFullName(book, name, titles) ?? said(`t:${name}`) ?? byName.get(name)) : undefined) ??
    ''
  )
}

/** A line whose title the person chose in writing it in, or that was found then: it is not worked out again. */
export const isFixed = ({ importId, recId }: Pick<Line, 'importId' | 'recId'>) => importId === HAND.id && recId !== ''

/** The title that a line counts for now; `fixed` is the one it was given for good, if any. */
export const titleOf = (book: Book, fixed: string, ties: Ties, titles: Titles) =>
  titles.byId.has(fixed) ? fixed : tieOf(book, ties, titles)

/** Lines with one group key are shown and tied together. */
export function groupKey(book: Book, recId: string) {
  const { name, number } = keysOf(book)
  if (recId) return `r:${recId}`
  return name ? `t:${name}` : `i:${number}`
}
