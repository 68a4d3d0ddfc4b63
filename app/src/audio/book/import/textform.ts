import { countWords } from '../../../common/every-script.ts'
import { isList } from '../cleanup/contents-lists.ts'
import { hasHeadingForm, isBareNumeral, isHeading } from '../cleanup/headings.ts'
import {
  type ChapterText,
  chaptersAmong,
  type Part,
  type SplitOptions,
  splitParts,
  TITLE_PAGE,
  tidyTitle,
} from '../cleanup/index.ts'
import { isStory } from '../cleanup/story.ts'
import type { ImportOptions } from './result.ts'
import { asWritten, hasWords } from './text.ts'

export { asParagraph, htmlToText } from './html-text.ts'
export { withoutMarks } from './text.ts'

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
export function sections(
  chapters: readonly ChapterText[],
  lead: string,
  { keepShort }: ImportOptions = {},
): Part | null {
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
export function mergeTiny(chapters: readonly Part[]) {
  const merged: Part[] = []
  const last = chapters.findLastIndex(({ aside }) => !aside)
  let held: ChapterText | null = null
  for (const [n, chapter] of chapters.entries()) {
    if (chapter.aside) {
      merged.push(chapter)
      continue
    }
    const joined: ChapterText = held
      ? {
          title: [held.title, chapter.title].filter(title => title && !PAGE_NUMBER.test(title)).join(' — '),
          text: `${held.text}\n\n${chapter.text}`,
        }
      : chapter
    const tiny = n < last && !hasWords(joined.text, TINY)
    held = tiny ? joined : null
    if (!tiny) merged.push(joined)
  }
  return merged
}

const TYPED_HEADING = /^#{1,3} [\p{Lu}\d]/u
const written = <Text extends ChapterText>(part: Text): Text => ({
  ...part,
  title: asWritten(part.title),
  text: asWritten(part.text),
})

/** Cuts marked text into parts by the wording of its lines, whether they are marked or not. */
export const partsByWording = (marked: string, options?: SplitOptions) =>
  splitParts(marked.replace(/^# /gm, ''), options).map(written)

/** The parts that typed lines tell, where one marked heading is the book's name; null when they don't tell two chapters. */
function typedParts(marked: string) {
  const parts = partsByWording(marked)
  const named = parts.filter(({ title, aside }) => !aside && (hasHeadingForm(title) || isBareNumeral(title)))
  return named.length >= 2 ? parts : null
}

/** The names of a book's greater parts, which may stand over its chapters without a word of text. */
const GREATER_PART =
  /^(?:part|book|volume|teil|buch|band|partie|livre|tome|parte|libro|livro|deel|boek|часть|книга|том)(?!\p{L})/iu
export const isGreaterPart = (heading: string) => GREATER_PART.test(heading) && isHeading(heading)

/** The text under each "# " line. A greater part's name without any joins the chapter after it; others stand aside. */
function headedParts(pieces: readonly string[]) {
  const parts: Part[] = []
  let above = ''
  const leaveAbove = () => {
    if (above) parts.push({ title: above, text: above, aside: true })
    above = ''
  }
  for (const piece of pieces) {
    const end = piece.indexOf('\n')
    const heading = tidyTitle(end < 0 ? piece : piece.slice(0, end))
    const text = end < 0 ? '' : piece.slice(end).trim()
    if (text) {
      const part = { title: above && heading ? `${above} — ${heading}` : above || heading, text }
      parts.push(isList(part) ? { ...part, aside: true } : part)
      above = ''
      continue
    }
    leaveAbove()
    above = heading
    if (!isGreaterPart(heading)) leaveAbove()
  }
  leaveAbove()
  return parts
}

/** Cuts marked text at its "# " lines, in reading order and with every line of it. */
export function partsFromMarked(marked: string, options: ImportOptions = {}): Part[] {
  const [before, ...pieces] = marked.split(/^# /m)
  // Who sets no headings but begins with "# " types them so.
  if (!pieces.length)
    return TYPED_HEADING.test(asWritten(marked)) ? splitParts(asWritten(marked)) : partsByWording(marked)
  const headed = headedParts(pieces)
  const chapters = headed.filter(({ aside }) => !aside)
  const typed = chapters.length === 1 ? typedParts(marked) : null
  if (typed || !chapters.length) return typed ?? partsByWording(marked)
  const lead = before.trim()
  const isChapter = countWords(lead) > OPENING_WORDS || isStory(lead)
  const opening: Part[] = isChapter
    ? [{ title: OPENING, text: lead }]
    : lead
      ? [{ title: TITLE_PAGE, text: lead, aside: true }]
      : []
  const essay = sections(isChapter ? [...opening, ...chapters] : chapters, lead, options)
  if (essay) {
    // An essay reads a lead that holds a sentence.
    const unread = essay.text.startsWith(lead) ? headed : [...opening, ...headed]
    return [...unread.filter(({ aside }) => aside), essay].map(written)
  }
  const parts = [...opening, ...headed]
  return (options.keepShort ? parts : mergeTiny(parts)).map(written)
}

export const chaptersFromMarked = (marked: string, options?: ImportOptions) =>
  chaptersAmong(partsFromMarked(marked, options))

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
