import { countWords, endsSentence, hasSquareLetters } from '../../../common/language/every-script.ts'
import { contentsIn, isList } from '../cleanup/contents-lists.ts'
import { isNamedPart } from '../cleanup/heading-words.ts'
import { hasHeadingForm, isBareNumeral, isBookHead, isGreaterPart, isHeading } from '../cleanup/headings.ts'
import {
  type ChapterText,
  chaptersAmong,
  type Part,
  type SplitOptions,
  splitParts,
  TITLE_PAGE,
  tidyTitle,
} from '../cleanup/index.ts'
import { holdsSentences, isStory } from '../cleanup/story.ts'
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

const LONGEST_VERSE = 80
/** Characters that are each as wide as two letters, and say as much as three. */
const LONGEST_SQUARE = 25
const MOST_VERSES = 0.9

/** Hardly a line that would fill a page's width. */
function areVerses(chapters: readonly ChapterText[]) {
  const lines = chapters.flatMap(({ text }) => text.split('\n').filter(line => line.trim()))
  const isShort = (line: string) => line.length <= (hasSquareLetters(line) ? LONGEST_SQUARE : LONGEST_VERSE)
  return lines.filter(isShort).length > lines.length * MOST_VERSES
}

/** A short essay or article divided by headings, as one chapter in which the headings are read where they stand. */
export function sections(
  chapters: readonly ChapterText[],
  lead: string,
  { keepShort }: ImportOptions = {},
): Part | null {
  if (chapters.length < 2 || keepShort || areVerses(chapters)) return null
  const opening = chapters[0].title === OPENING && chapters[0].text === lead.trim()
  const headed = opening ? chapters.slice(1) : chapters
  const sizes = chapters.map(chapter => countWords(chapter.text)).sort((a, b) => a - b)
  if (sizes.at(-1)! > 600 || sizes.reduce((sum, size) => sum + size, 0) > 3000) return null
  if (headed.some(({ title }) => CHAPTER_NAME.test(title.trim()) || isNamedPart(title))) return null
  if (!headed.every(chapter => NUMBERED.test(chapter.title)) && sizes[sizes.length >> 1] > 250) return null
  // A by-line of only a name or a date is not read.
  const read = opening || (countWords(lead) >= 4 && /[.!?"”’]/.test(lead))
  const parts = headed.flatMap(({ title, text }) => (title ? [title, text] : [text]))
  return { title: '', text: [...(read ? [lead.trim()] : []), ...parts].join('\n\n') }
}

const TINY = 40
const PAGE_NUMBER = /^[ivxlc]{1,7}$/

/** "Chapter 19" with the one sentence that its author gave it, between chapters that are named so too. */
const isWhole = ({ title, text }: ChapterText, next: ChapterText | undefined) =>
  endsSentence(text) && isChapterNumber(title) && next !== undefined && isChapterNumber(next.title)
const isChapterNumber = (title: string) => hasHeadingForm(title) && !isBareNumeral(title) && !isGreaterPart(title)

const LEAST_PIECES = 3
const MOST = 2 / 3

/** More is a chapter, such as Anna's in each summer. */
const LONGEST_SECTION = 100
const isNameAlone = ({ title, text, aside }: Part) => !!aside && text === title

/** "Ingredients" and "Method", which come again under most recipes, stay in them, in their order. */
function withSections(chapters: readonly Part[]): readonly Part[] {
  const named = new Map<string, Part[]>()
  for (const part of chapters) {
    if (part.aside && !isNameAlone(part)) continue
    if (!named.has(part.title)) named.set(part.title, [])
    named.get(part.title)!.push(part)
  }
  // "Untitled" may stand twice in a row.
  const twice = new Set(chapters.flatMap(({ title }, n) => (title === chapters[n + 1]?.title ? title : [])))
  const isAgain = ([title, all]: [string, Part[]]) =>
    title !== '' && all.length >= LEAST_PIECES && !twice.has(title) && !isNumber(title)
  const others = [...named].filter(entry => !isAgain(entry)).reduce((sum, [, all]) => sum + all.length, 0)
  const under = [...named].filter(entry => isAgain(entry) && entry[1].length * 2 >= others && entry[1].length <= others)
  const isShort = ({ text }: Part) => !hasWords(text, LONGEST_SECTION)
  if (under.length < 2 || !under.some(([, all]) => all.filter(isShort).length > all.length * MOST)) return chapters
  const names = new Set(under.map(([title]) => title))
  const joined: Part[] = []
  for (const part of chapters) {
    const at = joined.findLastIndex(above => !above.aside || isNameAlone(above))
    if (part.aside || at < 0 || !names.has(part.title)) joined.push(part)
    else {
      const { title, text, aside } = joined[at]
      joined[at] = { title, text: [...(aside ? [] : [text]), part.title, part.text].join('\n\n') }
    }
  }
  return joined
}

const LEAST_POEMS = 8
/** A page holds about as many words. */
const LONGEST_POEM = 300
const MOST_POEMS = 0.9

/**
 * Where named chapters of a few words are no exception, or hardly one is longer than a page, they are poems or the
 * like: glued, they would lose their names.
 */
function holdsPieces(chapters: readonly Part[]) {
  const story = chapters.filter(({ aside }) => !aside)
  const isPiece = ({ title, text }: Part) =>
    title && !PAGE_NUMBER.test(title) && !isGreaterPart(title) && !hasWords(text, TINY)
  const pieces = story.filter(isPiece)
  if (pieces.length >= LEAST_PIECES && pieces.length > story.length / 3) return true
  const isShort = ({ text }: Part) => !hasWords(text, LONGEST_POEM)
  return pieces.length > 0 && story.length >= LEAST_POEMS && story.filter(isShort).length > story.length * MOST_POEMS
}

/** Joins a chapter of a few words, such as a part's title page, to the one after it. */
export function mergeTiny(read: readonly Part[]): Part[] {
  const chapters = withSections(read)
  if (holdsPieces(chapters)) return [...chapters]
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
    const tiny = n < last && !hasWords(joined.text, TINY) && !isWhole(chapter, chapters[n + 1])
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

/** A heading typed in bold reads like any other: its stars are none of its words. */
const withPlainHeadings = (marked: string, bold?: ReadonlySet<string>) =>
  marked.replace(/^(\u2063\S{1,9} )?\*\*([^*\n]{1,90})\*\*$/gm, (line, number = '', words: string) =>
    bold?.has(number + words) || isHeading(words) || isList({ title: words, text: '' }) ? number + words : line,
  )

/** Cuts marked text into parts by the wording of its lines, whether they are marked or not. */
export const partsByWording = (marked: string, options?: SplitOptions) =>
  splitParts(withPlainHeadings(marked.replace(/^# /gm, ''), options?.bold), options).map(part =>
    written({ ...part, title: part.title.replace(/\*\*([^*]+)\*\*/g, '$1') }),
  )

/** The parts that typed lines tell, where one marked heading is the book's name; null when they don't tell two chapters. */
function typedParts(marked: string, options: SplitOptions) {
  const parts = partsByWording(marked, options)
  const named = parts.filter(({ title, aside }) => !aside && (hasHeadingForm(title) || isBareNumeral(title)))
  return named.length >= 2 ? parts : null
}

/** A chapter's number, or more of its name, that may stand as a heading of its own over its title. */
const isNumber = (heading: string) => isBareNumeral(heading) || hasHeadingForm(heading)

/**
 * The text under each "# " line. A greater part's name without any joins the chapter after it, and a chapter's number
 * the name under it; others stand aside.
 */
function headedParts(pieces: readonly string[]) {
  const parts: Part[] = []
  let above = ''
  let number = ''
  const leave = (heading: string) => {
    if (heading) parts.push({ title: heading, text: heading, aside: true })
  }
  const leaveNumber = () => {
    leave(number)
    number = ''
  }
  const leaveAbove = () => {
    leave(above)
    above = ''
    leaveNumber()
  }
  for (const piece of pieces) {
    const end = piece.indexOf('\n')
    const heading = tidyTitle(end < 0 ? piece : piece.slice(0, end))
    const text = end < 0 ? '' : piece.slice(end).trim()
    if (!heading || isNumber(heading)) leaveNumber()
    if (text) {
      // A mere number over a name is not read out.
      const name = number && !isBareNumeral(number) ? `${number}: ${heading}` : heading
      const part = { title: above && name ? `${above} — ${name}` : above || name, text }
      parts.push(isList(part) ? { ...part, aside: true } : part)
      above = number = ''
    } else if (isGreaterPart(heading) || isBookHead(heading)) {
      leaveAbove()
      above = heading
    } else if (isNumber(heading)) number = heading
    else {
      leaveAbove()
      leave(heading)
    }
  }
  leaveAbove()
  return parts
}

/** A contents page may stand under the book's name, before its first heading or behind its last chapter. */
const isAtAnEnd = (n: number, all: readonly unknown[]) => n < 2 || n === all.length - 1

/** A part without the list of the book's chapters in it, which stands aside; with next to nothing else it does so whole. */
function withoutContents(part: Part, headings: readonly string[], chapters: number): Part[] {
  const found = part.aside ? null : contentsIn(part.text, headings, chapters)
  if (!found) return [part]
  const list: Part = { title: 'Contents', text: found.list, aside: true }
  if (holdsSentences(found.story)) return [{ ...part, text: found.story }, list]
  // A title page and a dedication are not of the list under them.
  return part.title === OPENING && found.story.trim()
    ? [{ ...part, text: found.story, aside: true }, list]
    : [{ ...part, aside: true }]
}

interface MarkedOptions extends ImportOptions, Pick<SplitOptions, 'bold'> {
  /** Each heading begins a page, as no essay's sections do. */
  arePages?: boolean
}

/** Cuts marked text at its "# " lines, in reading order and with every line of it. */
export function partsFromMarked(marked: string, options: MarkedOptions = {}): Part[] {
  const { bold, arePages } = options
  const [before, ...pieces] = marked.split(/^# /m)
  // Who sets no headings but begins with "# " types them so.
  if (!pieces.length)
    return TYPED_HEADING.test(asWritten(marked)) ? splitParts(asWritten(marked)) : partsByWording(marked, { bold })
  const found = headedParts(pieces)
  const headings = [...pieces.map(piece => /^.*/.exec(piece)![0]), ...found.map(({ title }) => title)]
  const headed = found.flatMap((part, n, all) =>
    isAtAnEnd(n, all) ? withoutContents(part, headings, found.length) : part,
  )
  const chapters = headed.filter(({ aside }) => !aside)
  const typed = chapters.length === 1 ? typedParts(marked, { bold }) : null
  if (typed || !chapters.length) return typed ?? partsByWording(marked, { bold })
  const first = before.trim()
  const [{ text: lead, aside }, ...lists] = withoutContents({ title: OPENING, text: first }, headings, found.length)
  const isChapter = !aside && (countWords(lead) > OPENING_WORDS || isStory(lead))
  const opening: Part[] = isChapter
    ? [{ title: OPENING, text: lead }, ...lists]
    : lead
      ? [{ title: TITLE_PAGE, text: lead, aside: true }, ...lists]
      : []
  const essay = arePages ? null : sections([...opening.filter(part => !part.aside), ...chapters], lead, options)
  if (essay) {
    // An essay reads a lead that holds a sentence.
    const unread = [...opening, ...headed].filter(({ text }) => text !== lead || !essay.text.startsWith(lead))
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
