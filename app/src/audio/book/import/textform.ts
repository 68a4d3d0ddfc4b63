import { countWords } from '../../../common/every-script.ts'
import { type ChapterText, type SplitOptions, splitChapters, tidyTitle } from '../cleanup/index.ts'
import { parsePage } from './dom.ts'
import type { ImportOptions } from './result.ts'
import { asUnmarked, asWritten, hasWords } from './text.ts'
import { isControl, isMark, raisedNumber } from './unread.ts'

export { withoutMarks } from './text.ts'

const names = (list: string) => new Set(list.split(' '))
const SKIPPED = names('script style noscript nav svg head template iframe button select')
const HEADINGS = names('h1 h2 h3')
const BLOCKS = names(
  'p div section article blockquote li tr h4 h5 h6 pre figure figcaption dd dt header footer aside main center table ul ol dl form fieldset',
)
const CELLS = names('td th')

/** A paragraph's text as it is kept; no-break spaces stay. */
export const asParagraph = (text: string) =>
  // Most texts have nothing to fold, and looking costs far less than writing each space anew.
  (/[\t\r\n]| {2}/.test(text) ? text.replace(/[ \t\r\n]+/g, ' ') : text).trim()

/** The paragraphs under an element; inside a heading, other headings and rules only part its words. */
function paragraphsUnder(root: Node, inHeading = false) {
  const found: string[] = []
  let pieces: string[] = []
  const end = () => {
    const paragraph = asParagraph(pieces.join(''))
    if (paragraph) found.push(inHeading ? paragraph : asUnmarked(paragraph))
    pieces = []
  }
  const parts = (name: string) => BLOCKS.has(name) || (inHeading && HEADINGS.has(name))
  /** Whether the element's content is read in its turn. */
  const enter = (element: Element, name: string) => {
    if (SKIPPED.has(name) || name === 'img' || isControl(element, name)) return false
    if (isMark(element, name)) {
      if (parts(name) || name === 'hr') end()
      // The space between two words may stand inside it.
      else if (/^\s|\s$/.test(element.textContent ?? '')) pieces.push(' ')
      return false
    }
    if (name === 'sup') {
      const left = raisedNumber(element, pieces.slice(-3).join(''))
      if (left !== null) pieces.push(left)
      return left === null
    }
    if (CELLS.has(name)) pieces.push(' ')
    else if (name === 'br') end()
    else if (name === 'hr') {
      end()
      if (!inHeading) found.push('* * *')
    } else if (HEADINGS.has(name) && !inHeading) {
      end()
      const heading = paragraphsUnder(element, true).join(' ')
      if (heading) found.push(`# ${heading}`)
      return false
    } else if (parts(name)) end()
    return true
  }

  let node: Node | null = root.firstChild
  while (node) {
    const name = node.nodeName.toLowerCase()
    if (node.nodeType === 3) pieces.push(node.nodeValue ?? '')
    else if (node.nodeType === 1 && enter(node as Element, name)) {
      if (node.firstChild) {
        node = node.firstChild
        continue
      }
      if (parts(name)) end()
    }
    while (node && !node.nextSibling) {
      node = node.parentNode
      if (!node || node === root) {
        end()
        return found
      }
      if (parts(node.nodeName.toLowerCase())) end()
    }
    node = node?.nextSibling ?? null
  }
  return found
}

/** HTML as the importer's text: a blank line between paragraphs, and headings (1 to 3) as lines that begin "# ". */
export function htmlToText(html: Node | string) {
  const root = typeof html === 'string' ? parsePage(`<!doctype html><html><body>${html}</body></html>`).body : html
  return paragraphsUnder(root).join('\n\n')
}

const CHAPTER_NAME = new RegExp(
  String.raw`^(?:(?:chapter|chap|part|book|volume|prologue|epilogue|interlude|story|episode)\b|` +
    String.raw`(?:[ivxlc]+|\d+|one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve)\.?$)`,
  'i',
)
const NUMBERED = /^(?:[IVXLC]{1,7}|\d{1,2})\.\s+\S/
/** The chapter made of what stands before the first heading. */
export const OPENING = 'Opening'
const OPENING_WORDS = 200

/** A short essay or article divided by headings, as one chapter in which the headings are read where they stand. */
export function sections(chapters: readonly ChapterText[], lead: string, { keepShort }: ImportOptions = {}) {
  if (chapters.length < 2 || keepShort) return null
  const opening = chapters[0].title === OPENING && chapters[0].text === lead.trim()
  const headed = opening ? chapters.slice(1) : chapters
  const sizes = chapters.map(chapter => countWords(chapter.text)).sort((a, b) => a - b)
  if (sizes.at(-1)! > 600 || sizes.reduce((sum, size) => sum + size, 0) > 3000) return null
  if (headed.some(chapter => CHAPTER_NAME.test(chapter.title.trim()))) return null
  if (!headed.every(chapter => NUMBERED.test(chapter.title)) && sizes[sizes.length >> 1] > 250) return null
  // A by-line of only a name or a date is not read.
  const read = opening || (countWords(lead) >= 4 && /[.!?"”’]/.test(lead))
  const parts = headed.flatMap(({ title, text }) => (title ? [title, text] : [text]))
  return { title: '', text: [...(read ? [lead.trim()] : []), ...parts].join('\n\n') }
}

const TINY = 40
const PAGE_NUMBER = /^[ivxlc]{1,7}$/

/** Joins a chapter of a few words, such as a part's title page, to the one after it. */
export function mergeTiny(chapters: readonly ChapterText[]) {
  const merged: ChapterText[] = []
  let held: ChapterText | null = null
  chapters.forEach((chapter, n) => {
    const joined: ChapterText = held
      ? {
          title: [held.title, chapter.title].filter(title => title && !PAGE_NUMBER.test(title)).join(' — '),
          text: `${held.text}\n\n${chapter.text}`,
        }
      : chapter
    const tiny = n < chapters.length - 1 && !hasWords(joined.text, TINY)
    held = tiny ? joined : null
    if (!tiny) merged.push(joined)
  })
  return merged
}

const TYPED_HEADING = /^#{1,3} [\p{Lu}\d]/u
const written = ({ title, text }: ChapterText) => ({ title: asWritten(title), text: asWritten(text) })

/** Cuts marked text into chapters by the wording of its lines, whether they are marked or not. */
export const chaptersByWording = (marked: string, options?: SplitOptions) =>
  splitChapters(marked.replace(/^# /gm, ''), options).map(written)

/** Cuts marked text into chapters at its "# " lines. */
export function chaptersFromMarked(marked: string, options: ImportOptions = {}): ChapterText[] {
  const [lead, ...parts] = marked.split(/^# /m)
  // Who sets no headings but begins with "# " types them so.
  if (!parts.length)
    return TYPED_HEADING.test(asWritten(marked)) ? splitChapters(asWritten(marked)) : chaptersByWording(marked)
  const chapters = parts.flatMap(part => {
    const end = part.indexOf('\n')
    const text = end < 0 ? '' : part.slice(end).trim()
    return text ? [{ title: tidyTitle(part.slice(0, end)), text }] : []
  })
  if (countWords(lead) > OPENING_WORDS) chapters.unshift({ title: OPENING, text: lead.trim() })
  if (!chapters.length) return chaptersByWording(marked)
  const essay = sections(chapters, lead, options)
  return (essay ? [essay] : options.keepShort ? chapters : mergeTiny(chapters)).map(written)
}

const ENTITIES = new Map(
  Object.entries({
    nbsp: '\u00a0',
    mdash: '—',
    ndash: '–',
    hellip: '…',
    rsquo: '’',
    lsquo: '‘',
    rdquo: '”',
    ldquo: '“',
    amp: '&',
    lt: '<',
    gt: '>',
    quot: '"',
    apos: "'",
    eacute: 'é',
    egrave: 'è',
    aacute: 'á',
    oacute: 'ó',
    uacute: 'ú',
    iacute: 'í',
    ntilde: 'ñ',
    ouml: 'ö',
    uuml: 'ü',
    auml: 'ä',
    ccedil: 'ç',
    copy: '©',
  }),
)

/** Undoes the character references of short texts; what it doesn't know stays as written. */
export const decodeEntities = (text: string) =>
  text.replace(
    /&(?:#x([\da-f]{1,6})|#(\d{1,7})|([a-z]{2,8}));/gi,
    (whole, hex: string | undefined, decimal: string | undefined, name: string | undefined) => {
      if (name !== undefined) return ENTITIES.get(name.toLowerCase()) ?? whole
      const code = hex === undefined ? Number(decimal) : Number.parseInt(hex, 16)
      return code >= 1 && code <= 0x10ffff ? String.fromCodePoint(code) : whole
    },
  )
