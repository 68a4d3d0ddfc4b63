// A book's review record: which chapters the author has checked, and what their notes taught.

import { isRecord } from '../../../common/values.ts'
import type { Book } from '../projects/book.ts'
import type { Review, ReviewState } from '../types.ts'

const MOST_LESSONS = 30

/** The record itself, to change in place; made when the book has none. */
export function reviewOf({ data }: Book): Review {
  if (!isRecord(data.review)) data.review = { mode: 'later', chapters: {}, lessons: [] }
  const { review } = data
  if (review.mode !== 'each') review.mode = 'later'
  if (!isRecord(review.chapters)) review.chapters = {}
  if (!Array.isArray(review.lessons)) review.lessons = []
  return review
}

export const stateOf = (book: Book): ReviewState => structuredClone({ chosen: false, ...reviewOf(book) })

/** Each stands once, the newest last; the caller saves the book. */
export function addLessons(book: Book, lessons: readonly string[]) {
  const review = reviewOf(book)
  const earlier = review.lessons.filter(lesson => !lessons.includes(lesson))
  review.lessons = [...earlier, ...new Set(lessons)].slice(-MOST_LESSONS)
}

export const lastLessons = (book: Book) => reviewOf(book).lessons.slice(-8)

/** The book's chapters in a state, in book order. One that was removed waits for nobody. */
export function chaptersIn(book: Book, ...states: Review['chapters'][string]['state'][]) {
  const { chapters } = reviewOf(book)
  return book.data.chapters.filter(({ id }) => states.includes(chapters[id]?.state))
}

export function setState(book: Book, cid: string, change: Omit<Review['chapters'][string], 'at'>) {
  const { chapters } = reviewOf(book)
  chapters[cid] = { ...chapters[cid], ...change, at: Date.now() }
}
