import { isCancelled } from '../../../common/errors.ts'
import { apart } from './apart.ts'
import { readsAsChapter } from './chapter-words.ts'
import { chapterNumber, inOrder } from './contents.ts'
import { type FetchedPage, isBlocked } from './fetch.ts'
import { noList } from './lists.ts'
import type { ChapterLink, PageRecord } from './record.ts'
import { LOADED_LIST } from './site-table.ts'
import { siteFor } from './sites.ts'
import type { Story } from './story.ts'

const CHAPTER_ADDRESS = /(?:chapter|chap|ch|episode|ep|part)[-_/]?\d|\/c\d+(?:\/|$)|\/s\/\d+\/\d+|_\d+\.html$/i
/** Pages with less are no chapter of their own beside a list or a link to the first one. */
const SYNOPSIS = 6000
const MOST_LIST_PAGES = 60

/** Where a read stands before it goes on to the chapters. */
export interface Opening {
  /** The chapter to begin with, or the contents page itself. */
  page: PageRecord
  url: string
  list: ChapterLink[]
  isContents: boolean
  /** The page that holds the list. */
  listUrl: string
}

const sizeOf = ({ chapters }: PageRecord) => chapters.reduce((sum, { text }) => sum + text.length, 0)

/** A list cut to its newest chapters. */
const startsLate = (list: readonly ChapterLink[]) => list.length > 0 && (chapterNumber(list[0]) ?? 1) > 1

/** The name that a book's own page gives it. */
export function bookTitle({ titleParts, headings }: PageRecord) {
  const parts = titleParts.filter(part => !readsAsChapter(part))
  const alike = (heading: string) =>
    parts.some(part => {
      const [one, other] = [part.toLowerCase(), heading.toLowerCase()]
      return one.includes(other) || other.includes(one)
    })
  const said = headings.find(heading => heading.length > 1 && alike(heading))
  return said ?? parts[0] ?? headings.find((heading, n) => n === 0 && heading.length < 120) ?? ''
}

/** A page beside the story's road: one that can't be had changes nothing, but a site that turns apps away ends all. */
async function aside(story: Story, url: string, place: number) {
  await story.rest()
  return story.get(url, place).catch(error => {
    if (isBlocked(error) || isCancelled(error)) throw error
    return null
  })
}

/** Reads the first page and finds out whether it is a chapter, a book's page or a chapter list. */
export async function openBook(story: Story, start: string): Promise<Opening> {
  const { options } = story
  story.goesOn()
  const opened = await story.get(start, 0)
  const firstPage = await apart.page(opened.html, opened.url)
  story.book = firstPage.book
  story.author = firstPage.author
  story.seen.add(start).add(opened.url)
  const at: Opening = {
    page: firstPage,
    url: opened.url,
    list: firstPage.contents,
    isContents: siteFor(opened.url)?.isIndex?.(opened.url) === true,
    listUrl: opened.url,
  }
  let listPage: FetchedPage = opened
  let bookPage = at.isContents ? firstPage : null

  // A whole work on one page links to its own chapters.
  const { chapters } = firstPage
  const isWork = chapters.length > 1 || chapters.some(chapter => chapter.url === firstPage.links.first)
  if (!isWork && !firstPage.contents.length && !CHAPTER_ADDRESS.test(new URL(opened.url).pathname)) {
    const size = sizeOf(firstPage)
    const { links } = await apart.list(opened.html, opened.url)
    at.isContents ||= links.length >= 20 || (links.length >= 5 && size < 1500) || (links.length >= 3 && size < 300)
    at.list = at.isContents ? links : []
    if ((!at.isContents || startsLate(links)) && firstPage.links.list && size < SYNOPSIS) {
      const full = await aside(story, firstPage.links.list, 1)
      const { links: more } = full ? await apart.list(full.html, full.url) : noList()
      if (full && more.length && (!links.length || !startsLate(more) || more.length > links.length)) {
        Object.assign(at, { list: more, isContents: true, listUrl: full.url })
        listPage = full
        story.seen.add(full.url)
      }
    }
    const { first } = firstPage.links
    if (at.isContents || first) bookPage = firstPage
    if (first && (!at.isContents || startsLate(at.list)) && size < SYNOPSIS) {
      await story.rest()
      const { html, url } = await story.get(first, 0)
      at.page = await apart.page(html, url)
      Object.assign(at, { url, list: at.page.contents, isContents: false, listUrl: url })
    }
  }

  if (bookPage) {
    if (!story.book || firstPage.bookWeak || bookPage !== at.page)
      story.book = (!bookPage.bookWeak && bookPage.book) || bookTitle(bookPage) || story.book
    story.author = bookPage.author || story.author
  }
  story.book ||= at.page.book
  story.author ||= at.page.author
  if (options.follow && at.isContents) at.list = await wholeList(story, at, listPage)
  return at
}

/** The list with what its page loads by script, and with its further pages. */
async function wholeList(story: Story, { list, listUrl }: Opening, listPage: FetchedPage) {
  const { loadId, next: second } = await apart.list(listPage.html, listUrl, 1)
  let links = list
  if (loadId) {
    const address = new URL(LOADED_LIST.path, listUrl)
    address.searchParams.set('novelId', loadId)
    await story.rest()
    const answer = await story.get(address.href, 1).catch(() => null)
    const html = `<div id="chapter-archive">${answer?.html ?? ''}</div>`
    const loaded = await apart.list(html, listUrl)
    if (loaded.links.length > links.length) links = loaded.links
  }
  const listed = new Set([listUrl, ...links.map(({ url }) => url)])
  const before = links.length
  let next = second
  for (let count = 0; next && !listed.has(next) && count < MOST_LIST_PAGES && links.length < story.most; count++) {
    const url: string = next
    listed.add(url)
    story.seen.add(url)
    await story.rest()
    const answer = await story.get(url, 1).catch(() => null)
    if (!answer) break
    const page = await apart.list(answer.html, answer.url, 1)
    const more = page.links.filter(link => !listed.has(link.url))
    if (!more.length) break
    for (const link of more) listed.add(link.url)
    links = [...links, ...more]
    story.options.onPage?.({ n: 0, title: `Reading the chapter list: ${links.length} chapters so far`, url })
    next = page.next
  }
  return links.length > before ? inOrder(links) : links
}
