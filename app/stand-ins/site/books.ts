// The person's books on the writing site, and the calls that its Write page makes. The suite reads and saves through
// that page, so the calls want the page's session and its anti-forgery token.

import { countWords } from '../../src/common/language/every-script.ts'
import { changeOf, isLent, isOvertaken, note, write } from './book-texts.ts'
import { troubled } from './book-troubles.ts'
import { done, type PageActions, pageCalls, refuse } from './callers.ts'
import type { Routes } from './http.ts'
import type { Person } from './people.ts'
import { SAMPLE } from './sample-book.ts'
import type { Services } from './services.ts'

export interface Chapter {
  id: number
  /**
   * One more than the highest number in the book at the time of adding, so it may differ from the
   * place in the array.
   */
  chapter_number: number
  title: string
  content: string
  /** Earlier texts, the newest first. */
  revisions: { content: string; source: string; at?: number }[]
}

export interface Book {
  id: number
  /**
   * The id of a person. Lookups compare it, so somebody else's book is answered like one that does
   * not exist.
   */
  owner: number
  title: string
  /** What the author gave when the book was begun. */
  summary: string
  notes: string
  /** The chapters' titles in the AI's plan. */
  planned?: string[]
  finished: boolean
  /**
   * Milliseconds, set anew by each `changed`. Lists are sorted by it, and a cover's address takes
   * it as its version.
   */
  updated: number
  chapters: Chapter[]
}

const AI_WRITES = 'The AI is writing in this chapter. Wait until it has finished.'

const text = (value: unknown) => (typeof value === 'string' ? value : '')
const words = ({ chapters }: Book) => chapters.reduce((sum, { content }) => sum + countWords(content), 0)

/**
 * For example "1 chapter · 1,250 words". The words are counted anew from all chapters at each
 * call.
 */
export const bookLine = (book: Book) => {
  const count = book.chapters.length
  return `${count} chapter${count === 1 ? '' : 's'} · ${words(book).toLocaleString('en')} words`
}

interface Counted {
  /**
   * The id given last, not the next one: it is raised before use, so a fresh store gives 101
   * first. Books and chapters share it.
   */
  next: number
  /** Who has found the first book there. */
  welcomed: number[]
  /** Accounts from before held all books in their one file. */
  books?: Book[]
}

/**
 * Each call works on the same stored state, so several shelves may exist side by side. The steps
 * before the functions bring that state up to date and do no harm when repeated.
 */
export function shelf({ store, things }: Pick<Services, 'store' | 'things'>) {
  const held = store<Counted>('books', () => ({ next: 100, welcomed: [] }))
  const kept = things<Book>('book')
  // Before the ids are gathered, so that the books moved here count too. Clearing the old list
  // afterwards keeps a later call from putting them over newer ones.
  held.books?.forEach(kept.changed)
  held.books = undefined
  const ids = kept.all().flatMap(({ chapters }) => (chapters ?? []).map(({ id }) => id))
  // The counter is written after the books, so after an interrupted run it may be behind them.
  // With 100 in the counter, 120 as the last book and 125 as a chapter's id, it becomes 125 and
  // the next id is 126.
  held.next = Math.max(held.next, kept.last(), ...ids)

  function changed(book: Book) {
    book.updated = Date.now()
    kept.changed(book)
  }

  // Takes only these three fields; chapters have to be added one by one. An empty title counts as
  // none.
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
    // The inner `changed` is not needed, as `updated` was set just above.
    kept.changed(book)
    return book
  }

  function addChapter(book: Book, title = '', content = '') {
    // Chapters 1 and 3 give 4; the 0 makes the first chapter of an empty book 1.
    const number = Math.max(0, ...book.chapters.map(chapter => chapter.chapter_number)) + 1
    const chapter: Chapter = { id: ++held.next, chapter_number: number, title, content, revisions: [] }
    book.chapters.push(chapter)
    changed(book)
    return chapter
  }

  /** The others keep their numbers, so there is a gap. */
  function removeChapter(book: Book, chapter: Chapter) {
    book.chapters = book.chapters.filter(one => one !== chapter)
    changed(book)
  }

  return {
    add,
    addChapter,
    removeChapter,
    /** To be called whenever something of the book is. */
    changed,
    /** Newest first. Everybody finds one book there at first. */
    of(person: Person) {
      // Listing the books can therefore write. The mark is set by person, so the sample comes once
      // and is not added again later.
      if (!held.welcomed.includes(person.id)) {
        held.welcomed.push(person.id)
        const book = add(person.id, SAMPLE as Partial<Book>)
        for (const { title, content } of SAMPLE.chapters) addChapter(book, title, content)
      }
      return kept
        .all()
        .filter(book => book.owner === person.id)
        .sort((a, b) => b.updated - a.updated)
    },
    // Ids come as text from a form or an address and as numbers from JSON; `Number` makes both
    // fit. A missing id becomes NaN, which equals no id.
    book: (person: Person, id: unknown) =>
      kept.all().find(book => book.owner === person.id && book.id === Number(id)) ?? null,
    // Gives the book as well, because whoever alters the chapter must pass its book to `changed`.
    chapter(person: Person, id: unknown) {
      for (const book of kept.all()) {
        const chapter = book.owner === person.id && book.chapters.find(one => one.id === Number(id))
        if (chapter) return { book, chapter }
      }
      return null
    },
  }
}

export function books(services: Services): Routes {
  const own = shelf(services)

  const chapterActions: PageActions = {
    list_meta(person, { project_id }) {
      const book = own.book(person, project_id)
      if (!book) return refuse('This book was not found.')
      const { title, notes } = book
      const chapters = book.chapters.map(({ id, chapter_number, title }) => ({ id, chapter_number, title }))
      // `change` belongs to the notes. A page that returns it as `seen` lets `note` tell whether
      // it missed somebody else's lines.
      return done({ chapters, title, notes, change: changeOf(book) })
    },
    get(person, { chapter_id }) {
      const found = own.chapter(person, chapter_id)
      if (!found) return refuse('This chapter was not found.')
      const { id, chapter_number, title, content } = found.chapter
      // Both are read together with the text, so the number fits the content that the page is
      // about to show.
      const [change, isGrowing] = [changeOf(found.chapter), isLent(found.chapter)]
      return done({ chapter: { id, chapter_number, title, content, change, isGrowing } })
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
    remove(person, { chapter_id }) {
      const found = own.chapter(person, chapter_id)
      if (!found) return refuse('This chapter was not found.')
      if (isLent(found.chapter)) return refuse(AI_WRITES, 409)
      own.removeChapter(found.book, found.chapter)
      return done()
    },
    update(person, fields) {
      const found = own.chapter(person, fields.chapter_id)
      // Only the type is checked: an empty string is a valid text and clears the chapter.
      if (!found || typeof fields.content !== 'string') return refuse('This chapter was not found.')
      const { book, chapter } = found
      // Must come before `isOvertaken`, which notes the call as the newest. Otherwise a refused
      // text that is sent again would be taken for an old one and answered as done without being
      // stored.
      if (isLent(chapter)) return refuse(AI_WRITES, 409)
      // Answered as a success, since something newer from that page is already in place.
      if (isOvertaken(chapter, 'text', fields)) return done()
      write(chapter, fields.content, fields)
      own.changed(book)
      return done()
    },
    update_title(person, fields) {
      const found = own.chapter(person, fields.chapter_id)
      if (!found) return refuse('This chapter was not found.')
      // Titles are ordered apart from texts, so a late title is not dropped because of a newer
      // text. They may change while the AI writes.
      if (isOvertaken(found.chapter, 'title', fields)) return done()
      found.chapter.title = text(fields.title).slice(0, 200)
      own.changed(found.book)
      return done()
    },
  }

  const bookActions: PageActions = {
    load_project(person, { project_id }) {
      const book = own.book(person, project_id)
      return book ? done({ summary: book.summary, title: book.title }) : refuse('This book was not found.')
    },
    save_project(person, fields) {
      const { title, notes, finished } = fields
      const book = own.book(person, fields.project_id)
      if (!book) return refuse('This book was not found.')
      // One order for each call: with a title it counts among the titles, otherwise among the
      // notes, even if it brings only `finished`.
      if (isOvertaken(book, typeof title === 'string' ? 'title' : 'notes', fields)) return done()
      // A title of nothing but spaces falls back to the default as well.
      if (typeof title === 'string') book.title = title.trim().slice(0, 200) || 'Untitled book'
      if (typeof notes === 'string') note(book, notes, fields)
      if (typeof finished === 'boolean') book.finished = finished
      own.changed(book)
      return done()
    },
    new_project: (person, { title, summary }) =>
      done({ id: own.add(person.id, { title: text(title).slice(0, 200), summary: text(summary) }).id }),
  }

  // `troubled` is outermost, so a refused or dropped chapter call never reaches the check of
  // session and token, nor the action.
  return {
    'POST /api/chapters.php': troubled(services, pageCalls(services, chapterActions)),
    'POST /api/story-wizard.php': pageCalls(services, bookActions),
  }
}
