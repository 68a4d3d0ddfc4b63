// Who writes in a book: pages of Write, the book check and the AI, whose saves and answers may arrive in any order. What
// is stored never gives way to something older, and nobody's words go without a copy.

import { recordOf } from '../../src/common/values.ts'
import type { Book, Chapter } from './books.ts'
import type { Json } from './http.ts'

const MOST_REVISIONS = 10
/** Characters: of a chapter that loses more at once, as when all is selected and a key pressed, the text is kept. */
const MUCH = 300

/** How much of a text is gone, from the first change to the last. */
function lost(old: string, now: string) {
  let [start, end] = [0, 0]
  while (start < old.length && old[start] === now[start]) start++
  while (end < Math.min(old.length, now.length) - start && old.at(-end - 1) === now.at(-end - 1)) end++
  return old.length - start - end
}

/** What each page of Write sent last: a book's and its chapters' texts, by the page and the text's name. */
const sent = new WeakMap<object, Map<string, number>>()

/**
 * Whether the same page, or one that took over its words, has sent something newer already, or this very text; if not, it
 * counts as the newest.
 */
export function isOvertaken(of: object, what: string, { page, before, typed }: Json) {
  if (typeof page !== 'string' || typeof typed !== 'number') return false
  const known = sent.get(of) ?? new Map<string, number>()
  sent.set(of, known)
  const newest = (by: string) => known.get(`${what} ${by}`) ?? 0
  if (typed <= newest(page)) return true
  for (const [by, at] of Object.entries({ ...recordOf(before), [page]: typed }))
    known.set(`${what} ${by}`, Math.max(newest(by), Number(at) || 0))
  return false
}

/** How often a chapter's text or a book's notes changed, and the newest of these changes that each page made itself. */
const changes = new WeakMap<Chapter | Book, { count: number; own: Map<unknown, number> }>()

function changesOf(of: Chapter | Book) {
  const found = changes.get(of) ?? { count: 0, own: new Map() }
  changes.set(of, found)
  return found
}

/** A page says it with what it saves, so that the site knows which text it was written in. */
export const changeOf = (of: Chapter | Book) => changesOf(of).count

/** Whether there was something from another window, another computer or the AI that the page never showed. */
function change(of: Chapter | Book, { page, before, seen }: Json) {
  const made = changesOf(of)
  made.count++
  if (typeof page !== 'string') return false
  const known = [Number(seen) || 0, ...[page, ...Object.keys(recordOf(before))].map(one => made.own.get(one) ?? 0)]
  made.own.set(page, made.count)
  return Math.max(...known) < made.count - 1
}

/** `seen` is the change that the page showed when it was typed in. */
export function write(chapter: Chapter, content: string, fields: Json = {}) {
  const old = chapter.content
  const { revision_source } = fields
  const isUnseen = change(chapter, fields)
  if (revision_source || lost(old, content) > (isUnseen ? 0 : MUCH)) {
    const source = typeof revision_source === 'string' ? revision_source : ''
    chapter.revisions.unshift({ content: old, source: source || 'edit', at: Date.now() })
    chapter.revisions.length = Math.min(chapter.revisions.length, MOST_REVISIONS)
  }
  chapter.content = content
}

/** Lines of the notes that a page never showed. */
const unseen = new WeakMap<Book, Map<unknown, string[]>>()

/** Notes have no revisions: what the page never showed stays below its own. */
export function note(book: Book, notes: string, fields: Json = {}) {
  const ofPages = unseen.get(book) ?? new Map<unknown, string[]>()
  unseen.set(book, ofPages)
  const pages = [fields.page, ...Object.keys(recordOf(fields.before))]
  const others = pages.flatMap(page => ofPages.get(page) ?? [])
  if (change(book, fields)) others.push(...book.notes.split('\n'))
  const missing = [...new Set(others)].filter(line => !notes.includes(line.trim()))
  ofPages.set(fields.page, missing)
  book.notes = missing.length ? [notes, '', ...missing].join('\n') : notes
}

const writers = new WeakMap<Chapter, () => boolean>()

/** Nobody else writes in the chapter while its AI `isAtWork`: that goes on from the text as it was. */
export const lend = (chapter: Chapter, isAtWork: () => boolean) => void writers.set(chapter, isAtWork)
export const isLent = (chapter: Chapter) => writers.get(chapter)?.() === true
