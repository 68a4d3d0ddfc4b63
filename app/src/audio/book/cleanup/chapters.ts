import { countWords, endsSentence, hasSquareLetters } from '../../../common/language/every-script.ts'
import { meantLines } from '../../../common/language/typed-lines.ts'
import { frontLists, isList, linesNamed, listedLines } from './contents-lists.ts'
import { isNamedPart } from './heading-words.ts'
import {
  capsTitle,
  hasHeadingForm,
  isBareNumeral,
  isBookHead,
  isHeading,
  isLicenceLine,
  isScene,
  noLowerCase,
  titleLike,
} from './headings.ts'
import { stripGutenberg } from './licence.ts'
import { numberedNames } from './numbered-names.ts'
import { SCENE_RX } from './scenes.ts'
import { boldNames, boldYears, partNames } from './set-names.ts'
import { isStory } from './story.ts'
import { speakers, tellers } from './tellers.ts'
import { tidyTitle } from './titles.ts'
import { isNote } from './webnovel.ts'

export interface ChapterText {
  title: string
  text: string
}

/** A stretch of a book as it was read: a chapter, or what a rule takes for none, such as a title page or a list. */
export interface Part extends ChapterText {
  aside?: true
}

export const chaptersAmong = (parts: readonly Part[]): ChapterText[] =>
  parts.flatMap(({ title, text, aside }) => (aside ? [] : { title, text }))

/** A heading that opens a chapter, with the lines of the headings above it that belong to it. */
interface Head {
  line: number
  /** The story's title, of which the chapter is a part. */
  group?: number
  /** Names the book that the chapter opens. */
  book?: number
  /** The chapter's number, or more of its name, each on a line of its own above its title. */
  above: number[]
}

const withoutHashes = (line: string) => line.replace(/^#{1,3}\s+/, '')
const withoutStop = (line: string) => line.replace(/\.$/, '')
const withoutEnd = (line: string) => line.replace(/[.:]$/, '')

const NUMBERED = /^(?:[IVXLCDM]{1,8}|\p{Nd}{1,3})[.)]\s/u

const withoutNumber = (title: string) => title.replace(/^(?:[IVXLC]+|\d{1,3})\.\s+(?=.*\p{L}{3})/su, '')

/** Drops a story's number in a collection, which nobody reads out; in "1. Kapitel" it is the name itself. */
const stripNumber = (title: string) =>
  isNamedPart(title) || isScene(title) || /^\P{L}*\p{Ll}/u.test(withoutNumber(title)) ? title : withoutNumber(title)

const LEAST_WRAPPED = 45
/** The number of a heading set off from its name. */
const SET_OFF = /^\P{N}*(?:\p{N}+|[IVXLCDM]+|\p{L}+)\s*[.:—–-]/u

/** Whether a line only begins a wrapped paragraph: "Chapter 4 had told them how the boat was built, and by whom it ⏎ …" */
function runsOn(lines: readonly string[], n: number) {
  if (lines[n].length < LEAST_WRAPPED || !/^\p{Ll}/u.test(lines[n + 1]) || SET_OFF.test(lines[n])) return false
  let last = n + 1
  while (lines[last + 1]) last++
  return endsSentence(lines[last])
}

/** A heading that stands alone, and is neither a signature nor a speaker in a play. */
function standsAsHeading(lines: readonly string[], n: number) {
  const line = lines[n]
  if ((n > 0 && lines[n - 1]) || !isHeading(line)) return false
  const next = lines[n + 1]
  if (!next) return true
  if (hasHeadingForm(line)) return !runsOn(lines, n)
  const signature = capsTitle(line) && noLowerCase(next) && /[A-Z]{2}/.test(next) && !isHeading(next)
  const speaker = /^[A-Z][A-Z .’'-]{1,30}\.$/.test(line)
  return !signature && !speaker
}

/**
 * Standing headings with nothing but blank and contents lines between them; `plain` are lines that open none, `named`
 * those that the author names as chapters, whatever their wording.
 */
function headingRuns(
  lines: readonly string[],
  contents: ReadonlySet<number>,
  plain: ReadonlySet<number>,
  named: ReadonlySet<number>,
  numbered: ReadonlySet<number>,
) {
  const opens = (n: number) =>
    named.has(n) || numbered.has(n) || (standsAsHeading(lines, n) && !(numbered.size && NUMBERED.test(lines[n])))
  const runs: number[][] = []
  const isStoryName = (line: string) => isBareNumeral(line) || !hasHeadingForm(line)
  let open = false
  let parted = false
  lines.forEach((line, n) => {
    if (!line || contents.has(n)) return
    // Between two headings nothing is parted, though a story’s name and its first number may stand apart.
    if (SCENE_RX.test(line)) {
      parted = true
      return
    }
    if (plain.has(n) || !opens(n)) open = false
    else if (open && !(parted && isBareNumeral(line) && isStoryName(lines[runs.at(-1)!.at(-1)!]))) runs.at(-1)!.push(n)
    else {
      runs.push([n])
      open = true
    }
    parted = false
  })
  return runs
}

function kindOf(heading: string) {
  const word = /^[a-z]+/i.exec(heading)?.[0].toLowerCase() ?? ''
  return /^(?:[ivxlcdm]*|the|a)$/.test(word) ? '' : word
}

/** A run of headings of one kind with next to nothing after it: a list on a page, not chapters. */
function listRun(lines: readonly string[], run: readonly number[], next: number) {
  const kinds = new Map<string, number>()
  for (const n of run) kinds.set(kindOf(lines[n]), (kinds.get(kindOf(lines[n])) ?? 0) + 1)
  kinds.delete('')
  if (Math.max(0, ...kinds.values()) < 3) return false
  let words = 0
  for (let n = run.at(-1)! + 1; n < next && words < 30; n++) words += countWords(lines[n])
  return words < 30
}

/** `named` are the lines that may name a chapter or its part, whatever their wording. */
function headOf(lines: readonly string[], run: readonly number[], named: ReadonlySet<number>): Head {
  const line = run.at(-1)!
  const earlier = run.slice(0, -1)
  const numeral = isBareNumeral(lines[line])
  if (numeral && earlier.length && !isBareNumeral(lines[earlier.at(-1)!]))
    return { line, group: earlier.at(-1)!, above: [] }
  if (numeral) return { line, above: [] }
  const book = isBookHead(lines[line]) ? undefined : earlier.findLast(n => isBookHead(lines[n]))
  const between = book === undefined ? earlier : earlier.filter(n => n > book)
  const part = named.has(line) ? between.findLast(n => named.has(n)) : undefined
  return { line, book, above: part === undefined ? namedAbove(lines, line, between) : [part] }
}

/** The headings above a title from its chapter's number on. */
function namedAbove(lines: readonly string[], line: number, earlier: readonly number[]) {
  // In small letters only its wording makes a heading.
  const isTitle = (n: number) => !isHeading(withoutHashes(lines[n]).toLowerCase())
  const number = isTitle(line) ? earlier.findLastIndex(n => !isTitle(n)) : -1
  return number < 0 ? [] : earlier.slice(number)
}

/** Two words and more with a full stop: Erster Akt. */
const isSentence = (line: string) => /\p{L}\S*\s+\S*\p{L}/u.test(line) && endsSentence(line)
const FEW = 1 / 3

/** Where a book names its chapters otherwise, a short sentence that reads like a heading is told. */
function withoutSentences(lines: readonly string[], heads: Head[], named: ReadonlySet<number>) {
  const told = heads.filter(head => !named.has(head.line) && isSentence(lines[head.line]))
  return told.length <= (heads.length - 1) * FEW ? heads.filter(head => !told.includes(head)) : heads
}

function usedHeads(lines: readonly string[], heads: Head[], named: ReadonlySet<number>) {
  if (heads.some(head => head.group !== undefined)) {
    // Each bare numeral goes on with the story named last.
    let group: number | undefined
    const parts = heads.map(head => {
      if (head.group !== undefined) group = head.group
      else if (!isBareNumeral(lines[head.line])) group = undefined
      return { ...head, group }
    })
    // One story alone is the book, whose name its chapters don't repeat.
    const isBook = parts.length >= LEAST_COUNTED && parts.every(part => part.group === parts[0].group)
    return isBook ? parts.map(part => ({ ...part, group: undefined })) : parts
  }
  const worded = heads.filter(head => !isBareNumeral(lines[head.line]))
  if (worded.length < 2) return heads
  const numbered = (head: Head) => head.above.some(n => isBareNumeral(lines[n]))
  // Where chapters have a number over their name, one whose name is not seen (it may stand in quotes) has its number.
  const opening = worded.filter(numbered).length >= LEAST_COUNTED ? heads : worded
  return withoutSigns(lines, opening, named)
}

const LEAST_COUNTED = 3

/** Between chapters that are counted or named, a few lines in capitals are signatures, signs and the like. */
function withoutSigns(lines: readonly string[], heads: Head[], named: ReadonlySet<number>) {
  const isCounted = ({ line, above }: Head) =>
    [...above, line].some(n => named.has(n) || hasHeadingForm(lines[n]) || NUMBERED.test(lines[n]))
  const counted = heads.filter(isCounted)
  if (counted.length < 2 || (heads.length - counted.length) * 2 > counted.length) return heads
  const [first, last] = [counted[0].line, counted.at(-1)!.line]
  return heads.filter(head => head.line < first || head.line > last || isCounted(head))
}

/** Without the marks of a line that is set in italics or bold from end to end. */
const withoutMarks = (line: string) => line.replace(/^([*_]+)([^*_]+)\1$/, '$2')

/** "— Comment ?" speaks, while a subtitle may stand between two dashes. */
const SPEECH = /^["“‘„‚]|^[—–―-](?!.*[—–―-]$)/

function isSubtitle(typed: string, after: string | undefined) {
  const marked = typed.trim()
  if (isLicenceLine(marked) || SCENE_RX.test(marked)) return false
  // A paragraph in Chinese or Japanese is set in by a blank as wide as a letter.
  if (typed.startsWith('\u3000')) return false
  // Of a textbook's sections each has its number: 1.1 What You Need
  if (/^\d+\.\d/.test(marked)) return false
  // A letter and a thought in italics are story: "*My dear Anna,*", "*He never came back.*"
  const line = withoutMarks(marked)
  if (after || line.length > 70 || /^scene\.?$/i.test(line) || SPEECH.test(line) || isNote(line)) return false
  if (!endsSentence(line) && !/[,;:、，；”’"」』»]$/.test(line)) return true
  return line.endsWith('?') && countWords(line) >= 2 && titleLike(line.slice(0, -1))
}

/** What stands above a chapter's title, less a mere number, which nobody reads out. */
const namesAbove = (lines: readonly string[], { above }: Head) =>
  above.flatMap(n => (isBareNumeral(lines[n]) ? [] : withoutEnd(withoutHashes(lines[n]))))

/** A chapter's text. What stands before its first words or behind its last parts no scenes. */
function textOf(body: readonly string[]) {
  const isText = (line: string) => line.trim() !== '' && !SCENE_RX.test(line)
  return body
    .slice(Math.max(0, body.findIndex(isText)), body.findLastIndex(isText) + 1)
    .join('\n')
    .trim()
}

const beforeChapter = (book: string) => book + (hasSquareLetters(book) ? '　' : '. ')

/** A chapter's title and text; `body` are the lines under its head, of which each may be a paragraph. */
function chapterAt(
  lines: readonly string[],
  head: Head,
  body: string[],
  named: boolean,
  areParagraphs: boolean,
): ChapterText {
  const name = withoutHashes(lines[head.line])
  if (head.group !== undefined) {
    const story = tidyTitle(stripNumber(withoutHashes(lines[head.group])))
    return { title: `${story}, Part ${withoutStop(name)}`, text: textOf(body) }
  }
  let title = name
  const first = body.findIndex(line => line.trim())
  // A name has no subtitle: under it may stand a poem's first line.
  if (!named && first >= 0 && first < 3 && isSubtitle(body[first], areParagraphs ? '' : body[first + 1]?.trim())) {
    title = `${withoutEnd(name)}: ${withoutMarks(body[first].trim())}`
    body = body.slice(first + 1)
  }
  const bookName = head.book === undefined ? '' : tidyTitle(withoutHashes(lines[head.book]))
  const book = bookName && beforeChapter(bookName)
  const above = namesAbove(lines, head).map(tidyTitle)
  return { title: book + [...above, tidyTitle(stripNumber(title))].join(': '), text: textOf(body) }
}

/** Whether a text holds a sentence, and not only the names and dates of a title page. */
const holdsProse = (text: string) =>
  stripGutenberg(`${text}\n`)
    .text.split('\n')
    .some(line => endsSentence(line) && countWords(line) >= 4)

export interface SplitOptions {
  /** What stands before the first heading is story, however short, unless it is a mere title page. */
  keepOpening?: boolean
  /** The lines that the author set in bold from end to end: where headings are typed by hand, they are among them. */
  bold?: ReadonlySet<string>
}

/** More text before the first heading is a chapter, whatever it holds. */
const LONG_OPENING = 400

/** A list of persons has more. */
const SHORT_TITLE_PAGE = 30
/** So many headings may stand over a book's first chapter. */
const MOST_OVER = 3

/** What Prepare calls the few words over a book's first heading. */
export const TITLE_PAGE = 'Title page'

/** What stands before the first heading: story is a chapter, a title page or a dedication is not. */
function openingPart(text: string, keepOpening: boolean | undefined): Part[] {
  if (!text) return []
  const isChapter = countWords(text) > LONG_OPENING || isStory(text) || (keepOpening && holdsProse(text))
  return [isChapter ? { title: 'Opening', text } : { title: TITLE_PAGE, text, aside: true }]
}

/**
 * The parts of a long text by its headings, in reading order and with every line of it; a text without any heading is
 * one chapter without a title.
 */
export function splitParts(text: string, { keepOpening, bold }: SplitOptions = {}): Part[] {
  const given = text.replace(/\r\n?/g, '\n')
  const typed = given.split('\n')
  const { areParagraphs } = meantLines(typed.map(line => line.trim()))
  // Pasted from Word, a heading stands alone without blank lines: each line is looked at as if one followed it.
  const raw = areParagraphs ? typed.flatMap(line => [line, '']) : typed
  const isTyped = (n: number) => !areParagraphs || n % 2 === 0
  const lines = raw.map(line => line.trim())
  const whole = [{ title: '', text: given.trim() }]
  const { listed: contents, plain } = listedLines(lines)
  let named: ReadonlySet<number> = linesNamed(lines, contents)
  // A contents page would have named them too.
  if (!contents.size) named = tellers(lines)
  const saying = speakers(lines, named)
  const unheaded = new Set([...plain, ...saying])
  const headsWith = (numbered: ReadonlySet<number>) => {
    // A contents page names them too.
    const names = contents.size ? named : new Set([...named, ...partNames(lines, named)])
    const runs = headingRuns(lines, contents, unheaded, names, numbered)
    const found = runs
      .filter((run, n) => !listRun(lines, run, runs[n + 1]?.[0] ?? lines.length))
      .map(run => headOf(lines, run, names))
    return usedHeads(lines, withoutSentences(lines, found, named), named)
  }
  let heads = headsWith(new Set())
  // A contents page would have named them.
  const years = contents.size
    ? []
    : boldYears(
        lines,
        heads.map(({ line }) => line),
        bold,
      )
  if (years.length) {
    named = new Set(years)
    heads = headsWith(new Set())
  }
  if (heads.length < 2 || heads.every(({ line }) => NUMBERED.test(lines[line]))) {
    const numbered = numberedNames(lines)
    if (numbered.size > heads.length) heads = headsWith(numbered)
  }
  if (heads.length < 2) {
    const set = boldNames(lines, bold)
    if (set.size) {
      named = set
      heads = headsWith(new Set())
    }
  }
  /** `isListed` leaves the lines of contents pages alone, or only them. */
  const stretch = (from: number, to: number, isListed?: boolean) =>
    raw
      .slice(from, to)
      .filter(
        (line, n) => isTyped(from + n) && (isListed === undefined || !line || contents.has(from + n) === isListed),
      )
      .join('\n')
      .trim()
  if (heads.length < 2) {
    const only = heads[0]
    if (!only || isBareNumeral(lines[only.line])) return whole
    if (lines.slice(0, only.above[0] ?? only.line).some(Boolean)) return whole
    const title = [...namesAbove(lines, only), withoutHashes(lines[only.line])].join(': ')
    const rest = stretch(only.line + 1, raw.length)
    return rest ? [{ title, text: rest }] : whole
  }

  const isBookName = ({ line }: Head) => !named.has(line) && !hasHeadingForm(lines[line]) && capsTitle(lines[line])

  /** Where the text before a head ends: at its book's heading or its story's title, when those stand above it. */
  const endBefore = (head: Head, from: number, sameGroup: boolean) => {
    const start = head.book ?? head.above[0] ?? head.line
    if (head.group === undefined || sameGroup) return start
    for (let n = from; n < head.line; n++) if (lines[n] === lines[head.group] && !contents.has(n)) return n
    return start
  }

  // Its title page begins with what reads like a heading.
  if (heads.length > 2 && isBookName(heads[0])) {
    const over = stretch(0, endBefore(heads[1], 0, false))
    const isTitlePage =
      over.startsWith(lines[heads[0].line]) &&
      hasHeadingForm(lines[heads[1].line]) &&
      countWords(over) <= SHORT_TITLE_PAGE &&
      !holdsProse(over)
    if (areParagraphs ? countWords(over) <= LONG_OPENING : isTitlePage) heads = heads.slice(1)
  }
  const first = endBefore(heads[0], 0, false)
  const listed = stretch(0, first, true)
  const rows = listed.split(/\n+/)
  // "Book One", "Part I" and "Chapter 1" over the first words are no list.
  const isHeard = rows.length <= MOST_OVER && !isList({ title: rows[0], text: '' })
  const parts = openingPart(stretch(0, first, isHeard ? undefined : false), keepOpening)
  if (listed && !isHeard) parts.push({ title: 'Contents', text: listed, aside: true })
  const opening = parts.find(part => !part.aside)
  const sure = new Set<Part>()
  /** "Part One" with its name under it, which the next chapter opens. */
  let over = ''
  heads.forEach((head, n) => {
    const next = heads[n + 1]
    const end = next ? endBefore(next, head.line + 1, next.group === head.group) : raw.length
    const own: string[] = []
    const list: string[] = []
    for (let i = head.line; i < end; i++) if (isTyped(i)) (contents.has(i) ? list : own).push(raw[i])
    const isNamed = named.has(head.line) && !isHeading(lines[head.line])
    // Under a scene's number may stand who speaks first.
    let under = head.line + 1
    while (lines[under] === '') under++
    const chapter = chapterAt(lines, head, own.slice(1), isNamed || saying.has(under), areParagraphs)
    if (named.has(head.line)) sure.add(chapter)
    const rows = list.join('\n').trim()
    const isOpened = next && next.book === undefined && next.group === undefined && !isBookHead(lines[next.line])
    if (over && chapter.text) chapter.title = beforeChapter(over) + chapter.title
    else if (over) parts.push({ title: over, text: over, aside: true })
    over = !chapter.text && !rows && isOpened && isBookHead(lines[head.line]) ? chapter.title : ''
    if (chapter.text) parts.push(chapter)
    else if (!over) parts.push({ title: chapter.title, text: own.join('\n').trim(), aside: true })
    if (rows) parts.push({ title: 'Contents', text: rows, aside: true })
  })
  const lists = frontLists(
    parts.filter(part => !part.aside && part !== opening),
    sure,
  )
  const sorted = parts.map(part => (lists.has(part) ? { ...part, aside: true as const } : part))
  return sorted.some(part => !part.aside) ? sorted : whole
}

/** The chapters of a long text alone, without what is taken for its title page and its lists. */
export const splitChapters = (text: string, options?: SplitOptions) => chaptersAmong(splitParts(text, options))
