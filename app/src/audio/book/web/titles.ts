import { escapePattern } from '../../../common/text.ts'
import { fold } from '../import/plain/text.ts'
import { isSiteName, namedNumber, readsAsChapter, titleParts } from './chapter-words.ts'
import type { PageRecord } from './record.ts'

const NUMBER_PIECE = /\b(?:chapter|chap\.?|ch\.?|episode|ep\.?|part)\s*\d+/i
const LONGEST_HEADING = 140

export interface TitleSources {
  /** The chapter's title where its site keeps it. */
  own: string
  /** From the page's data for search engines. */
  told: string
  /** The page's heading, and its title without the site's words. */
  heading: string
  parts: readonly string[]
  /** What the reader view found. */
  article: string
}

/** A chapter's title from all places that may name it. */
export function chapterTitle({ own, told, heading, parts, article }: TitleSources) {
  const part = parts.find(readsAsChapter) ?? ''
  const piece = NUMBER_PIECE.exec(part)?.[0] ?? part
  const short = heading.length < LONGEST_HEADING
  // "Chapter 12 The Long Road Home" on the page beside "Chapter 12" in its title.
  const fuller =
    part !== '' && short && heading.length >= piece.length + 2 && heading.toLowerCase().startsWith(piece.toLowerCase())
  const plain = short && (readsAsChapter(heading) || !parts.length)
  return own || told || (fuller && heading) || part || (plain && heading) || parts[0] || article
}

/** A chapter's title without the book's name before or after it. */
export function withoutBook(title: string, book: string) {
  const clean = fold(title)
  if (!book) return clean
  const name = escapePattern(fold(book))
  return clean
    .replace(new RegExp(` ?[|–—-] ?${name}$`, 'i'), '')
    .replace(new RegExp(`^${name} ?[|–—:,-] ?`, 'i'), '')
    .trim()
}

function cleanTitle(title: string, book: string) {
  let clean = withoutBook(title, book)
  if (book) clean = clean.replace(new RegExp(`^${escapePattern(fold(book))} (?=\\S)`, 'i'), '')
  clean = titleParts(clean).join(' - ') || clean
  if (/ fanfic$/i.test(clean)) clean = clean.replace(/, an? \S.* fanfic$/i, '')
  return clean.trim()
}

const HOSTS_OF_BLOGS = /^(?:wordpress|blogger|blogspot|medium|substack|tumblr)/i
const ADDRESS = /^[\w-]+(?:\.[\w-]+)*\.[a-z]{2,}\/?$/i
const SHOP_WORDS = /\b(?:novels?|read|books?|library|fiction)\b/i
const WHOLE_BOOK = 60_000

/** Names the book when nothing named it yet, and tidies the chapters' titles; the record is completed in place. */
export function finish(page: PageRecord, parts: readonly string[]) {
  const isSite = (name: string) => isSiteName(name, page.url, page.siteName)
  if (isSite(page.author)) page.author = ''

  const first = page.chapters[0]
  const at = parts.findIndex(readsAsChapter)
  const part = at < 0 ? '' : parts[at]
  const next = (at > 0 && parts[at + 1]) || ''
  const after = readsAsChapter(next) || isSite(next) || next.length >= 100 ? '' : next
  if (first && part && after && fold(first.title) === part) first.title = `${part} - ${after}`

  const title = first?.title ?? ''
  if (!page.book && parts.length > 1) {
    const before = parts.slice(0, Math.max(0, at)).filter(name => name !== title && !isSite(name))
    const others = parts.filter(name => name !== title && name !== next && !readsAsChapter(name))
    page.book = before.at(-1) ?? others.at(-1) ?? parts.at(-1)!
  }
  const { siteName, crumb } = page
  const isBook =
    !HOSTS_OF_BLOGS.test(siteName) && siteName !== title && !ADDRESS.test(siteName) && !SHOP_WORDS.test(siteName)
  if (!page.book && siteName && isBook) {
    page.book = siteName
    page.bookWeak = true
  }
  const said = (name: string) => parts.some(one => one.toLowerCase().includes(name.toLowerCase()))
  if (!page.book && crumb && crumb.length < 120 && said(crumb)) page.book = crumb
  const whole = page.chapters.length === 1 && first.text.length > WHOLE_BOOK
  if (!page.book && parts.length === 1 && !readsAsChapter(parts[0]) && whole) page.book = parts[0]

  page.chapters.forEach((chapter, n) => {
    const clean = cleanTitle(chapter.title, page.book)
    chapter.title = namedNumber(clean || (page.chapters.length > 1 ? `Chapter ${n + 1}` : (parts[0] ?? '')))
  })
  return page
}
