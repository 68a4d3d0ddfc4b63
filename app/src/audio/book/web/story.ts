import { PersonError } from '../../../common/errors.ts'
import { splitChapters } from '../cleanup/index.ts'
import type { ImportedChapter, ImportResult } from '../import/index.ts'
import { fold } from '../import/text.ts'
import { withoutMarks } from '../import/textform.ts'
import { siteName } from './address.ts'
import { type FetchedPage, getPage, type PageFetch, SiteError, type Waiting, wait } from './fetch.ts'
import { withoutHeadings } from './look.ts'
import { namedNumber } from './words.ts'

export interface ReadProgress {
  /** Chapters read so far. */
  n: number
  /** How many there will be, where a list tells. */
  of?: number
  title: string
  url: string
}

export interface WebOptions extends Waiting {
  fetch: PageFetch
  /** Reads the chapters after the first too, up to `maxPages`. */
  follow?: boolean
  /** 1 when left out; at most 1,000. */
  maxPages?: number
  onPage?: (progress: ReadProgress) => void
  /** Between two pages, in milliseconds. */
  pause?: number
  /** A single page stays one chapter. */
  noSplit?: boolean
}

const MAX_CHAPTERS = 1000
const PAUSE_MS = 1200

const stopped = () => new PersonError('Stopped.', { code: 'stopped', cancelled: true })
export const noStory = () =>
  new PersonError(
    'No story text was found on that page. Try the address of the first chapter itself, or copy the text and use Paste text.',
    { code: 'no_text' },
  )
export const lockedAt = (url: string) =>
  new PersonError(
    `That chapter is locked on ${siteName(url)}. Start from a free chapter, or copy the text and use Paste text.`,
    { code: 'locked' },
  )

const plural = (count: number) => `${count} ${count === 1 ? 'chapter' : 'chapters'}`

/** One read under way: what it has, and its pace. */
export function beginStory(start: string, options: WebOptions) {
  const chapters: (ImportedChapter & { marked: string })[] = []
  const warnings: string[] = []
  const most = Math.min(MAX_CHAPTERS, Math.max(1, Math.floor(options.maxPages || 1)))
  let last = start
  let isStopped = false

  /** Before each page: false once the person pressed Stop with something read; with nothing read it ends all. */
  function goesOn(read = chapters.length) {
    if (!options.cancelled?.()) return true
    if (!read) throw stopped()
    isStopped = true
    return false
  }

  const story = {
    start,
    options,
    most,
    book: '',
    author: '',
    /** The chapter list's address, when the read goes by a contents page. */
    contents: undefined as string | undefined,
    /** Chapters read and pages that are none. */
    seen: new Set([start]),
    chapters,
    goesOn,
    isFull: () => chapters.length >= most,
    get: (url: string, n: number): Promise<FetchedPage> => getPage(options.fetch, url, options, n),

    /** The pause between two pages, and the last chance to press Stop before the next. */
    async rest(read?: number) {
      await wait(options.pause ?? PAUSE_MS)
      return goesOn(read)
    },

    add(title: string, marked: string, url: string) {
      const text = withoutHeadings(marked)
      if (!text) return
      const { book } = story
      let name = fold(title)
      if (book && name.toLowerCase().startsWith(`${book.toLowerCase()} `))
        name = name.slice(book.length).replace(/^[\s|–—:,-]+/, '')
      chapters.push({ title: namedNumber(name) || `Chapter ${chapters.length + 1}`, text, url, marked })
      last = url
    },

    tell(title: string, of?: number) {
      options.onPage?.({ n: chapters.length, of, title, url: last })
    },

    warn: (sentence: string) => void warnings.push(sentence),

    /** A page failed: with nothing read that ends all, else the person is told why there is no more. */
    failed(error: unknown) {
      if (!chapters.length) throw error
      const site = siteName(last)
      const read = plural(chapters.length)
      const { blocked, slowDown } = error instanceof SiteError ? error : {}
      if (blocked)
        warnings.push(`${site} stopped letting the app read after ${read}. Check for new chapters later to carry on.`)
      else if (slowDown)
        warnings.push(
          `${site} asked the app to slow down after ${read}. Check for new chapters in a while to carry on.`,
        )
      else warnings.push(`Stopped after ${read}: ${error instanceof Error ? error.message : String(error)}`)
    },

    result(): ImportResult {
      if (!chapters.length) throw isStopped ? stopped() : noStory()
      if (isStopped)
        warnings.push(
          `Stopped after ${plural(chapters.length)}. Only those are here; Check for new chapters reads the rest.`,
        )
      let read: ImportedChapter[] = chapters.map(({ title, text, url }) => ({ title, text, url }))
      // A whole book on one page.
      if (read.length === 1 && !options.noSplit) {
        const parts = splitChapters(withoutMarks(chapters[0].marked)).filter(({ text }) => text.trim())
        if (parts.length > 1) read = parts.map(({ title, text }, n) => ({ title: title || `Chapter ${n + 1}`, text }))
      }
      return {
        title: story.book || 'Web book',
        author: story.author,
        chapters: read,
        warnings,
        source: {
          kind: 'url',
          url: start,
          follow: options.follow === true,
          last,
          ...(story.contents && { contents: story.contents }),
          pages: read.length,
          at: Date.now(),
        },
      }
    },
  }
  return story
}

export type Story = ReturnType<typeof beginStory>
