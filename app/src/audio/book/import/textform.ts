import { countWords, hasSquareLetters } from '../../../common/language/every-script.ts'
import { isMatter } from '../../../common/language/matter.ts'
import { countIn, isBareNumeral, isGreaterPart } from '../cleanup/chapter-numbers.ts'
import { contentsIn, isList } from '../cleanup/contents-lists.ts'
import { hasHeadingForm } from '../cleanup/headings.ts'
import {
  type ChapterText,
  chaptersAmong,
  type Part,
  type SplitOptions,
  splitParts,
  TITLE_PAGE,
  tidyTitle,
} from '../cleanup/index.ts'
import { holdsSentences } from '../cleanup/story.ts'
import { asWritten, hasWords } from './plain/text.ts'
import type { ImportOptions } from './result.ts'

export { asParagraph, htmlToText } from './html/text.ts'
export { withoutMarks } from './plain/text.ts'

/** The chapter made of what stands before the first heading. */
export const OPENING = 'Opening'
const OPENING_WORDS = 200

const LONGEST_VERSE = 80
/** Characters that are each as wide as two letters, and say as much as three. */
const LONGEST_SQUARE = 25
const MOST_VERSES = 0.9

/** Poems and the like, with hardly a line that would fill a page's width: run together, they would lose their names. */
function areVerses(chapters: readonly Part[]) {
  const lines = chapters.flatMap(({ text, aside }) => (aside ? [] : text.split('\n').filter(line => line.trim())))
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
  const areNumbered = headed.every(({ title }) => countIn(title)?.form === 'named')
  if (!areNumbered && headed.some(({ title }) => isNumber(title))) return null
  if (!areNumbered && sizes[sizes.length >> 1] > 250) return null
  // A by-line of only a name or a date is not read.
  const read = opening || (countWords(lead) >= 4 && /[.!?"”’]/.test(lead))
  const parts = headed.flatMap(({ title, text }) => (title ? [title, text] : [text]))
  return { title: '', text: [...(read ? [lead.trim()] : []), ...parts].join('\n\n') }
}

const TINY = 40
const PAGE_NUMBER = /^[ivxlc]{1,7}$/

/** Joins a chapter of a few words, such as a part's title page, to the one after it. */
export function mergeTiny(chapters: readonly Part[]): Part[] {
  if (areVerses(chapters)) return [...chapters]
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

/**
 * The parts with their typed chapters apart, where only the book's name, its parts or what stands behind them have
 * headings of their own; null where the headings are those of chapters.
 */
function withTypedChapters(parts: readonly Part[]): Part[] | null {
  const headed = parts.filter(({ title, aside }) => !aside && title !== OPENING)
  const chapters = headed.filter(({ title }) => !isGreaterPart(title) && !isMatter(title))
  if (chapters.length > 1 && chapters.some(({ title }) => isNumber(title))) return null
  // A scene may have a mere number in a chapter that has a name.
  const isChapter = ({ title, aside }: Part) =>
    !aside && (chapters.length < 2 || (isNumber(title) && !isBareNumeral(title)))
  const typed = parts.map(part => {
    if (part.aside) return []
    const found = partsByWording(part.title === OPENING ? part.text : `${part.title}\n\n${part.text}`)
    return found.filter(isChapter).length > 1 ? found : []
  })
  if (typed.flat().filter(isChapter).length <= headed.length) return null
  return parts.flatMap((part, n) => (typed[n].length ? typed[n] : written(part)))
}

/** A chapter's number, or more of its name, that may stand as a heading of its own over its title. */
const isNumber = (heading: string) =>
  hasHeadingForm(heading) || !['named', 'unmarked', undefined].includes(countIn(heading)?.form)

/**
 * The text under each "# " line. A name without any joins the one under it, where it is a greater part's or several
 * stand so; others stand aside, such as the book's own. So does a chapter's number the name under it.
 */
function headedParts(pieces: readonly string[]) {
  const parts: Part[] = []
  const split = pieces.map(piece => {
    const end = piece.indexOf('\n')
    const heading = tidyTitle(end < 0 ? piece : piece.slice(0, end))
    return { heading, text: end < 0 ? '' : piece.slice(end).trim() }
  })
  const isOver = (n: number) => !split[n].text && !isNumber(split[n].heading) && !!split[n + 1]?.text
  const areParts = split.filter((_, n) => isOver(n)).length > 1
  let above: string[] = []
  let number = ''
  const leave = (headings: readonly string[]) => {
    for (const heading of headings) if (heading) parts.push({ title: heading, text: heading, aside: true })
  }
  const leaveNumber = () => {
    leave([number])
    number = ''
  }
  const leaveAbove = () => {
    leave(above)
    above = []
    leaveNumber()
  }
  for (const [n, { heading, text }] of split.entries()) {
    if (!heading || isNumber(heading)) leaveNumber()
    if (text) {
      // A mere number over a name is not read out.
      const name = number && !isBareNumeral(number) ? `${number}: ${heading}` : heading
      const part = { title: [above.join(': '), name].filter(Boolean).join(' — '), text }
      parts.push(isList(part) ? { ...part, aside: true } : part)
      above = []
      number = ''
    } else if (isGreaterPart(heading)) {
      leaveAbove()
      above = [heading]
    } else if (isNumber(heading)) number = heading
    else if (above.length === 1 && !number) above.push(heading)
    else {
      leaveAbove()
      if (areParts && isOver(n)) above = [heading]
      else leave([heading])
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

/** Cuts marked text at its "# " lines, in reading order and with every line of it. */
export function partsFromMarked(marked: string, options: ImportOptions = {}): Part[] {
  const [before, ...pieces] = marked.split(/^# /m)
  // Who sets no headings but begins with "# " types them so.
  if (!pieces.length)
    return TYPED_HEADING.test(asWritten(marked)) ? splitParts(asWritten(marked)) : partsByWording(marked)
  const found = headedParts(pieces)
  const headings = [...pieces.map(piece => /^.*/.exec(piece)![0]), ...found.map(({ title }) => title)]
  const headed = found.flatMap((part, n, all) =>
    isAtAnEnd(n, all) ? withoutContents(part, headings, found.length) : part,
  )
  const chapters = headed.filter(({ aside }) => !aside)
  if (!chapters.length) return partsByWording(marked)
  const [lead, ...lists] = withoutContents({ title: OPENING, text: before.trim() }, headings, found.length)
  const isChapter = !lead.aside && countWords(lead.text) > OPENING_WORDS
  const opening = isChapter ? lead : { title: TITLE_PAGE, text: lead.text, aside: true as const }
  const parts = [...(lead.text ? [opening] : []), ...lists, ...headed]
  const typed = withTypedChapters(parts)
  if (typed) return typed
  const essay = sections(isChapter ? [lead, ...chapters] : chapters, lead.text, options)
  if (essay) {
    // An essay reads a lead that holds a sentence.
    const unread = parts.filter(({ text }) => text !== lead.text || !essay.text.startsWith(lead.text))
    return [...unread.filter(({ aside }) => aside), essay].map(written)
  }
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
