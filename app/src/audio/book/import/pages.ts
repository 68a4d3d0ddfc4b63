import { keyOf } from '../cleanup/titles.ts'
import { openTags, parsePage, selectFirst } from './dom.ts'
import { realTitle } from './names.ts'
import type { ImportOptions } from './result.ts'
import { chaptersFromMarked, htmlToText } from './textform.ts'

/** The page's own name and a few words of who wrote it and when, above the first chapter. */
const TITLE_PAGE = /^# ([^\n]*)\n([^#]{0,200})\n(?=# )/

function withoutTitlePage(marked: string, title: string) {
  const [page = '', name = '', words = ''] = TITLE_PAGE.exec(marked) ?? []
  const isTitlePage = title !== '' && keyOf(name) === keyOf(title) && !/[.!?…]["”’]?$/m.test(words)
  return isTitlePage ? marked.slice(page.length) : marked
}

/** A web page saved as a file. */
export function readWebPage(html: string, options: ImportOptions) {
  const page = /^\s*<\?xml|xmlns=/i.test(html.slice(0, 2000)) ? openTags(html) : html
  const document = parsePage(page)
  const title = realTitle(selectFirst(document, 'title')?.textContent)
  const marked = htmlToText(document.body)
  return { title, chapters: chaptersFromMarked(options.keepShort ? marked : withoutTitlePage(marked, title), options) }
}

/** A FictionBook: its first body, the notes in the others left out. */
export function readFictionBook(xml: string, options: ImportOptions) {
  const start = Math.max(0, xml.search(/<body[\s>]/))
  const end = xml.indexOf('</body', start)
  const html = openTags(xml.slice(start, end < 0 ? undefined : end))
    .replace(/<(\/?)section/g, '<$1div')
    .replace(/<(\/?)title>/g, '<$1h2>')
    // Lines of verse and the like are paragraphs: as unknown elements their words would run together.
    .replace(/<(\/?)(?:v|subtitle|text-author)(?=[\s>])/g, '<$1p')
  return { chapters: chaptersFromMarked(htmlToText(html), options) }
}
