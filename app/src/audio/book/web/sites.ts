import { selectAll, selectFirst } from '../import/html/dom.ts'
import { abs } from './address.ts'
import type { FetchedPage } from './fetch.ts'
import { scrub } from './hidden.ts'
import { foldedText, meta } from './page-text.ts'
import type { ChapterLink } from './record.ts'
import { TABLE } from './site-table.ts'
import { loadWattpad, type StoryParts } from './wattpad.ts'

/** A selector, or what finds the text. */
export type Member = string | ((document: Document, url: string) => string)

export interface HtmlChapter extends ChapterLink {
  html: string
}

/** How one site is read better than pages in general; where it says nothing, the general way holds. */
export interface SiteReader {
  name: string
  host: (host: string) => boolean
  content?: string
  title?: Member
  book?: Member
  author?: Member
  /** Taken out before the story is looked for. */
  junk?: string
  next?: string
  /** The chapter list on the page. */
  toc?: (document: Document, url: string) => ChapterLink[]
  /** The chapters on the page, where it holds several. */
  chapters?: (document: Document, url: string, hidden: ReadonlySet<string>) => HtmlChapter[]
  /** Whether the address is a book's own page, however long its synopsis. */
  isIndex?: (url: string) => boolean
  /** The address to read in place of this one. */
  rewrite?: (url: string) => string
  /** The story through the site's own interface; null when this address has none. */
  load?: (url: string, get: (address: string) => Promise<FetchedPage>) => Promise<StoryParts | null>
}

const under =
  ({ hosts, otherHosts }: { hosts: readonly string[]; otherHosts?: RegExp }) =>
  (host: string) =>
    hosts.some(own => host === own || host.endsWith(`.${own}`)) || otherHosts?.test(host) === true

const { royalRoad, fanFiction, archive, wattpad, webNovel, scribbleHub, forum, gutenberg } = TABLE
const withoutNumber = (title: string) => title.replace(/^\d+\. */, '')

function royalRoadList(document: Document, url: string) {
  return selectAll(document, royalRoad.rows).flatMap(row => {
    const link = selectFirst(row, 'a[href*="/chapter/"]')
    const address = abs(row.getAttribute('data-url') ?? link?.getAttribute('href'), url)
    return link && address && !row.closest('thead') ? [{ url: address, title: foldedText(link) }] : []
  })
}

function fanFictionList(document: Document, url: string) {
  const [, story, name = ''] = /^\/s\/(\d+)\/\d+(?:\/([^/]*))?\/?$/.exec(new URL(url).pathname) ?? []
  if (!story) return []
  const chapters = new Map<string, ChapterLink>()
  for (const option of selectAll(document, fanFiction.options)) {
    const value = option.getAttribute('value')
    const address = value && abs(`/s/${story}/${value}/${name}`, url)
    // The page has the same list at its top and at its end.
    if (address && !chapters.has(value)) chapters.set(value, { url: address, title: withoutNumber(foldedText(option)) })
  }
  return [...chapters.values()]
}

function archiveStory(chapter: Element) {
  for (const selector of archive.story) {
    const box = selectFirst(chapter, selector)
    if (box) return box
  }
  return selectAll(chapter, archive.anyStory).findLast(box => !box.closest(archive.aside)) ?? null
}

function archiveChapters(document: Document, url: string, hidden: ReadonlySet<string>) {
  const story = (chapter: Element) => {
    const box = archiveStory(chapter)
    for (const landmark of box ? selectAll(box, archive.landmarks) : []) landmark.remove()
    return box && scrub(box, hidden).innerHTML
  }
  const chapters = selectAll(document, archive.chapters)
  if (!chapters.length) {
    const work = selectFirst(document, archive.work)
    const html = work && story(work)
    return html ? [{ title: foldedText(selectFirst(document, archive.book)), url, html }] : []
  }
  return chapters.flatMap((chapter, n) => {
    const heading = selectFirst(chapter, archive.chapterTitle)
    const title = foldedText(heading).replace(/^Chapter \d+(?: ?: ?| )(?=[^\s:])/i, '') || `Chapter ${n + 1}`
    const link = heading && selectFirst(heading, 'a[href]')
    const html = story(chapter)
    return html ? [{ title, url: abs(link?.getAttribute('href'), url) ?? url, html }] : []
  })
}

function forumChapters(document: Document, url: string, hidden: ReadonlySet<string>) {
  return selectAll(document, forum.posts).flatMap(post => {
    // Beside the title, the head may hold a span that says only "Threadmarks".
    const name = selectFirst(post, forum.postTitle) ?? selectFirst(post, forum.postHead)
    const title = foldedText(name).replace(/^threadmarks?(?: |$)/i, '')
    const body = selectFirst(post, forum.postBody)
    return body ? [{ title, url, html: scrub(body, hidden).innerHTML }] : []
  })
}

/** The first whose hosts match reads a page. */
export const SITES: readonly SiteReader[] = [
  {
    ...royalRoad,
    host: under(royalRoad),
    toc: royalRoadList,
    isIndex: url => /\/fiction\/\d+(?:\/[^/]+)?\/?$/.test(new URL(url).pathname),
  },
  {
    ...fanFiction,
    host: under(fanFiction),
    title: document => {
      const options = selectAll(document, fanFiction.options)
      return withoutNumber(foldedText(options.find(option => option.hasAttribute('selected'))))
    },
    toc: fanFictionList,
  },
  {
    name: archive.name,
    host: under(archive),
    book: archive.book,
    author: archive.author,
    rewrite(url) {
      const work = /^\/works\/\d+/.exec(new URL(url).pathname)?.[0]
      // The whole work on one page, past the notice that its writer chose to show.
      return work ? `https://${archive.hosts[0]}${work}?view_full_work=true&view_adult=true` : url
    },
    chapters: archiveChapters,
  },
  { name: wattpad.name, host: under(wattpad), load: loadWattpad },
  { ...webNovel, host: under(webNovel) },
  { ...scribbleHub, host: under(scribbleHub) },
  {
    ...forum,
    host: under(forum),
    rewrite(url) {
      const at = new URL(url)
      if (!/^\/threads\/[^/]+\.\d+\/?$/.test(at.pathname)) return url
      at.pathname = `${at.pathname.replace(/\/$/, '')}/reader/`
      return at.href
    },
    chapters: forumChapters,
  },
  {
    name: gutenberg.name,
    host: under(gutenberg),
    book: document =>
      meta(document, 'dc.title', 'og:title')
        .replace(/ *\| *Project Gutenberg$/i, '')
        .replace(/^The Project Gutenberg eBook of\s+/i, ''),
    author: document => meta(document, 'dc.creator', 'author').replace(/, *\d{3,4}-\d{0,4}$/, ''),
  },
]

export function siteFor(url: string) {
  const host = URL.canParse(url) ? new URL(url).hostname : ''
  return (host && SITES.find(site => site.host(host))) || null
}
