// The person's books on the writing site, and the calls that its Write page makes. The suite reads and saves through
// that page, so the calls want the page's session and its anti-forgery token.

import { countWords } from '../../src/common/every-script.ts'
import { troubled } from './book-troubles.ts'
import { done, type PageActions, pageCalls, refuse } from './callers.ts'
import type { Routes } from './http.ts'
import type { Person } from './people.ts'
import { SAMPLE } from './sample-book.ts'
import type { Services } from './services.ts'

export interface Chapter {
  id: number
  chapter_number: number
  title: string
  content: string
  /** Earlier texts, the newest first. */
  revisions: { content: string; source: string; at?: number }[]
}

export interface Book {
  id: number
  owner: number
  title: string
  /** What the author gave when the book was begun. */
  summary: string
  notes: string
  /** The chapters' titles in the AI's plan. */
  planned?: string[]
  finished: boolean
  updated: number
  chapters: Chapter[]
}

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

const text = (value: unknown) => (typeof value === 'string' ? value : '')
const words = ({ chapters }: Book) => chapters.reduce((sum, { content }) => sum + countWords(content), 0)

export const bookLine = (book: Book) => {
  const count = book.chapters.length
  return `${count} chapter${count === 1 ? '' : 's'} · ${words(book).toLocaleString('en')} words`
}

export function shelf({ store }: Pick<Services, 'store'>) {
  const held = store('books', () => ({ next: 100, books: [] as Book[], welcomed: [] as number[] }))

  function add(owner: number, { title = '', summary = '', notes = '' }: Partial<Book> = {}) {
    const book: Book = {
      id: ++held.next,
      owner,
      title: title || 'Untitled book',
      summary,
      notes,
      finished: false,
      updated: Date.now(),
      chapters: [],
    }
    held.books.push(book)
    return book
  }

  function addChapter(book: Book, title = '', content = '') {
    const number = Math.max(0, ...book.chapters.map(chapter => chapter.chapter_number)) + 1
    const chapter: Chapter = { id: ++held.next, chapter_number: number, title, content, revisions: [] }
    book.chapters.push(chapter)
    book.updated = Date.now()
    return chapter
  }

  return {
    add,
    addChapter,
    /** Newest first. Everybody finds one book there at first. */
    of(person: Person) {
      if (!held.welcomed.includes(person.id)) {
        held.welcomed.push(person.id)
        const book = add(person.id, SAMPLE as Partial<Book>)
        for (const { title, content } of SAMPLE.chapters) addChapter(book, title, content)
      }
      return held.books.filter(book => book.owner === person.id).sort((a, b) => b.updated - a.updated)
    },
    book: (person: Person, id: unknown) =>
      held.books.find(book => book.owner === person.id && book.id === Number(id)) ?? null,
    chapter(person: Person, id: unknown) {
      for (const book of held.books) {
        const chapter = book.owner === person.id && book.chapters.find(one => one.id === Number(id))
        if (chapter) return { book, chapter }
      }
      return null
    },
  }
}

export function books(services: Services): Routes {
  const own = shelf(services)
  /** What a page of Write sent last for a chapter. */
  const last = new WeakMap<Chapter, { page: string; typed: number }>()
  /** The changes of a chapter, and how many of them each page of Write knows. */
  const changes = new WeakMap<Chapter, { count: number; known: Map<unknown, number> }>()

  function changesOf(chapter: Chapter) {
    const found = changes.get(chapter) ?? { count: 0, known: new Map() }
    changes.set(chapter, found)
    return found
  }

  const chapterActions: PageActions = {
    list_meta(person, { project_id }) {
      const book = own.book(person, project_id)
      if (!book) return refuse('This book was not found.')
      return done({
        chapters: book.chapters.map(({ id, chapter_number, title }) => ({ id, chapter_number, title })),
      })
    },
    get(person, { chapter_id, page }) {
      const found = own.chapter(person, chapter_id)
      if (!found) return refuse('This chapter was not found.')
      const { count, known } = changesOf(found.chapter)
      if (page) known.set(page, count)
      const { id, chapter_number, title, content } = found.chapter
      return done({ chapter: { id, chapter_number, title, content } })
    },
    revisions(person, { chapter_id }) {
      const found = own.chapter(person, chapter_id)
      return found ? done({ revisions: found.chapter.revisions }) : refuse('This chapter was not found.')
    },
    add(person, { project_id }) {
      const book = own.book(person, project_id)
      if (!book) return refuse('This book was not found.')
      const { id, chapter_number, title } = own.addChapter(book)
      return done({ chapter: { id, chapter_number, title } })
    },
    update(person, { chapter_id, content, revision_source, page, typed }) {
      const found = own.chapter(person, chapter_id)
      if (!found || typeof content !== 'string') return refuse('This chapter was not found.')
      const { book, chapter } = found
      if (typeof page === 'string' && typeof typed === 'number') {
        const known = last.get(chapter)
        // It was overtaken on its way.
        if (known?.page === page && typed <= known.typed) return done()
        last.set(chapter, { page, typed })
      }
      const old = chapter.content
      const made = changesOf(chapter)
      // Written in another window or on another computer, which this page never showed.
      const isUnseen = (made.known.get(page) ?? made.count) < made.count
      made.known.set(page, ++made.count)
      if (revision_source || lost(old, content) > (isUnseen ? 0 : MUCH)) {
        chapter.revisions.unshift({ content: old, source: text(revision_source) || 'edit', at: Date.now() })
        chapter.revisions.length = Math.min(chapter.revisions.length, MOST_REVISIONS)
      }
      chapter.content = content
      book.updated = Date.now()
      return done()
    },
    update_title(person, { chapter_id, title }) {
      const found = own.chapter(person, chapter_id)
      if (!found) return refuse('This chapter was not found.')
      found.chapter.title = text(title).slice(0, 200)
      found.book.updated = Date.now()
      return done()
    },
  }

  const bookActions: PageActions = {
    load_project(person, { project_id }) {
      const book = own.book(person, project_id)
      return book ? done({ summary: book.summary, title: book.title }) : refuse('This book was not found.')
    },
    save_project(person, { project_id, title, notes, finished }) {
      const book = own.book(person, project_id)
      if (!book) return refuse('This book was not found.')
      if (typeof title === 'string') book.title = title.trim().slice(0, 200) || 'Untitled book'
      if (typeof notes === 'string') book.notes = notes
      if (typeof finished === 'boolean') book.finished = finished
      book.updated = Date.now()
      return done()
    },
    new_project: (person, { title, summary }) =>
      done({ id: own.add(person.id, { title: text(title).slice(0, 200), summary: text(summary) }).id }),
  }

  return {
    'POST /api/chapters.php': troubled(services, pageCalls(services, chapterActions)),
    'POST /api/story-wizard.php': pageCalls(services, bookActions),
  }
}
