import { countWords } from '../../../common/language/every-script.ts'
import type { ImportedChapter, ImportResult } from '../import/index.ts'
import { lettersAndDigits } from './address.ts'
import { type Look, look } from './look.ts'
import { withoutBook } from './titles.ts'

export interface Added {
  added: number
  /** Chapters that were in the list before. */
  already: number
  /** A sentence for the person. */
  message: string
  next: string | null
  /** Only when nothing could be added: where a contents page's first chapter is. */
  first?: string | null
}

interface Kept extends Required<ImportedChapter> {
  words: number
  key: string
}

/** The same chapter reads the same, wherever it stands. */
const keyOf = (text: string) => lettersAndDigits(text.slice(0, 3000)).slice(0, 300)

function nothingFound({ contents, locked }: Look) {
  if (contents) return 'This is the book’s contents page. Open the first chapter, then press Add.'
  if (locked)
    return 'This chapter looks locked on the site. If you can read it here (signed in, or bought), select the story text, then press Add.'
  return 'No story found on this page. Select the story text with the mouse, then press Add again.'
}

/** The chapters that a person adds page by page; `lookAt` may read the page in a thread. */
export function collector(lookAt: (html: string, url: string, selected: string) => Look | Promise<Look> = look) {
  const chapters: Kept[] = []
  let book = ''
  let author = ''
  let first = ''
  let last = ''

  return {
    async add(html: string, url: string, selected = ''): Promise<Added> {
      const page = await lookAt(html, url, selected)
      const { next } = page
      book ||= page.book
      author ||= page.author
      if (!page.chapters.length) return { added: 0, already: 0, message: nothingFound(page), next, first: page.first }
      let added = 0
      for (const { title, text, url: from } of page.chapters) {
        const key = keyOf(text)
        if (chapters.some(chapter => chapter.key === key)) continue
        chapters.push({
          title: title || `Chapter ${chapters.length + 1}`,
          text,
          url: from || url,
          words: countWords(text),
          key,
        })
        added++
      }
      const already = page.chapters.length - added
      if (!added) return { added, already, message: 'That chapter is already in the list.', next }
      last = url
      first ||= url
      const { title } = chapters.at(-1)!
      const told = page.fromSelection
        ? `Added the text you selected, as “${title}”.`
        : added === 1
          ? `Added “${title}”.`
          : `Added ${added} chapters.`
      return { added, already, message: told + (already ? ` ${already} already in the list.` : ''), next }
    },

    remove(place: number) {
      if (!Number.isInteger(place) || !chapters[place]) return false
      chapters.splice(place, 1)
      if (!chapters.length) first = last = ''
      return true
    },

    list: () => ({ book, author, chapters: chapters.map(({ title, words }) => ({ title, words })) }),

    result: (): ImportResult => ({
      title: book || 'Web book',
      author,
      chapters: chapters.map(({ title, text, url }) => ({ title: withoutBook(title, book) || title, text, url })),
      source: { kind: 'url', url: first, follow: true, last, pages: chapters.length, at: Date.now(), browsed: true },
      warnings: [],
    }),

    get count() {
      return chapters.length
    },
  }
}

export type Collector = ReturnType<typeof collector>
