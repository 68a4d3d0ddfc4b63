// A book's lists of itself: where its contents stand, and which of the chapters found are only a list or a title page.

import { countWords } from '../../../common/language/every-script.ts'
import { namesContents } from './heading-words.ts'
import { hasHeadingForm, isHeading, PICTURE_HEADING } from './headings.ts'
import { keyOf } from './titles.ts'

const CONTENTS = /^(?:table of )?contents$/i
const LIST_TITLE = /^(?:table of contents|contents|(?:list of )?(?:illustrations|plates))\.?$/i
const LIST_OF = /^list of \p{L}+$|^(?:abbildungs|tabellen)verzeichnis$/iu
const CONTENTS_ENTRY = /^(?:[IVXLC]+|\p{Nd}{1,3})\.?\s{2,}\S/u
/** Stands, unseen, for the tab before a page number where white space is folded. */
export const TAB_SIGN = '\u2063'
const LIST_ENTRY = /\S(?:\s{2,}|[\t\u2063]\s*|\s*\.{3,}[\s.]*)(?:\p{Nd}{1,4}|[ivxlcdm]{1,7})\.?$/iu
const TABBED_ENTRY = /\S\s*[\t\u2063]\s*(?:\p{Nd}{1,4}|[ivxlcdm]{1,7})\.?$/iu
const PAGE = /(?:\s{2,}|\s*[\t\u2063]\s*|\s*\.{3,}[\s.]*)(?:\p{Nd}{1,4}|[ivxlcdm]{1,7})\.?$/iu
const NUMBER = /^(?:(?:chapter|chap\.|book|part|volume|letter|act|canto)\s+)?(?:[ivxlcdm]+|\d{1,3})[.:\s—–-]+/i

/** Most lines hold no tab, and looking for one costs far less. */
const isTabbed = (row: string) => (row.includes('\t') || row.includes(TAB_SIGN)) && TABBED_ENTRY.test(row)
const endsInPage = (row: string) => /[\p{Nd}ivxlcdm]\.?$/iu.test(row.slice(-3)) && LIST_ENTRY.test(row.slice(-200))

const isListTitle = (line: string) => line.length <= 30 && (CONTENTS.test(line) || namesContents(line))
/** Longer lines are prose, and most blocks are one such line. */
const LONGEST = 90

interface Block {
  from: number
  to: number
}

function blocksIn(lines: readonly string[]) {
  const blocks: Block[] = []
  lines.forEach((line, n) => {
    if (!line) return
    if (blocks.at(-1)?.to === n) blocks.at(-1)!.to = n + 1
    else blocks.push({ from: n, to: n + 1 })
  })
  return blocks
}

/** What a contents page may call a chapter that its heading calls this: with its number, or by its name alone. */
const keysOf = (line: string) => {
  const entry = line.replace(PAGE, '')
  return [entry, entry.replace(NUMBER, ''), NUMBER.exec(`${entry} `)?.[0] ?? ''].map(keyOf).filter(Boolean)
}

const LEAST_ROWS = 3
const LEAST_NAME = 4
/** A row may name a chapter by its number, with more of its name than the heading has. */
function numberIn(row: string) {
  const words = row.split(/\s+/, 3)
  return words
    .map((_, n) => words.slice(0, n + 1).join(' '))
    .flatMap(begin => (hasHeadingForm(begin) ? keyOf(begin) : []))
}

const namesIn = (row: string) => [...keysOf(row), ...numberIn(row)]

/** The rows of a text that only name a book's headings, as those of a contents page do, and the text without them. */
export function contentsIn(text: string, headings: readonly string[], chapters: number) {
  const known = new Set(headings.flatMap(keysOf))
  const rows = text.split(/\n+/)
  const isKnown = (row: string) => row.length <= LONGEST && namesIn(row).some(name => known.has(name))
  const written = rows.flatMap((row, n) => (/[\p{L}\p{N}]/u.test(row) ? n : []))
  const listed = written.map(n => isKnown(rows[n]) || isTabbed(rows[n]))
  // One that stands alone between paragraphs heads them, as in an introduction.
  const together = new Set(written.filter((_, at) => listed[at] && (listed[at - 1] || listed[at + 1])))
  const names = rows.map((row, n) => together.has(n) && isKnown(row))
  const count = names.filter(Boolean).length
  if (count < LEAST_ROWS || count * 2 < chapters) return null
  // Beside the chapters it may list their sections, figures and tables.
  const isRow = rows.map((row, n) => names[n] || isTabbed(row))
  const isListed = (row: string, n: number) => isRow[n] || (isRow[n + 1] && (isListTitle(row) || LIST_OF.test(row)))
  return {
    list: rows.filter(isListed).join('\n'),
    story: rows.filter((row, n) => !isListed(row, n)).join('\n\n'),
  }
}

/** Headings with nothing between them; where one comes a second time, the list has ended and the book begins. */
function headingStretches(lines: readonly string[], blocks: readonly Block[]) {
  const stretches: Block[][] = []
  let seen = new Set<string>()
  let isOpen = false
  let wasTabbed = false
  for (const block of blocks) {
    const isProse = lines[block.from].length > LONGEST
    const rows = isProse ? [] : lines.slice(block.from, block.to)
    if (isProse || !rows.every(row => isHeading(row) || isTabbed(row))) {
      isOpen = false
      continue
    }
    const keys = rows.map(row => keyOf(row.replace(PAGE, '')))
    // Behind a tab is its page's number: such a row is none of the book, though another has the same name.
    const areTabbed = rows.every(isTabbed)
    const isAgain = !areTabbed && keys.some(key => seen.has(key))
    // What follows on them is the book, though its parts and chapters may be counted anew later on.
    if (isOpen && isAgain && wasTabbed) {
      isOpen = false
      continue
    }
    wasTabbed = areTabbed
    if (!isOpen || isAgain) {
      stretches.push([])
      seen = new Set()
    }
    stretches.at(-1)!.push(block)
    for (const key of keys) seen.add(key)
    isOpen = true
  }
  const isRow = ({ from, to }: Block) => lines.slice(from, to).every(isTabbed)
  // Where rows have their page, a heading behind the last of them is the book's first.
  return stretches.map(stretch => (stretch.some(isRow) ? stretch.slice(0, stretch.findLastIndex(isRow) + 1) : stretch))
}

/**
 * The lines of contents pages, which open no chapter and are none of the story; and those of blocks that only look
 * like one (a telegram, a sign on a door), which open no chapter either but are story. A contents page stands under
 * its title, or the book's headings say most of it again.
 */
export function listedLines(lines: readonly string[]) {
  const blocks = blocksIn(lines)
  const listed = new Set<number>()
  const plain = new Set<number>()
  const mark = ({ from, to }: Block, as = listed) => {
    for (let n = from; n < to; n++) as.add(n)
  }
  let later: Map<string, number> | undefined
  /** Where each heading stands last. */
  const headings = () => {
    if (later) return later
    later = new Map()
    // A longer block of such lines is no heading itself.
    for (const { from, to } of blocks)
      if (to - from < 3 || hasHeadingForm(lines[from]))
        for (let n = from; n < Math.min(to, from + 2); n++)
          if (n === from || isHeading(lines[n]))
            // No row is longer, and most lines are whole paragraphs.
            for (const key of keysOf(lines[n].slice(0, 2 * LONGEST))) later.set(key, n)
    return later
  }
  const comesAgain = (row: string, after: number) => namesIn(row).some(name => (headings().get(name) ?? -1) > after)

  blocks.forEach((block, place) => {
    if (lines[block.from].length > LONGEST) return
    const rows = lines.slice(block.from, block.to)
    if (rows.length === 1) {
      if (isListTitle(rows[0])) mark(block)
      return
    }
    if (rows.length < 3 || rows.some(row => row.length > LONGEST)) return
    const isEntry = (row: string) => isHeading(row) || CONTENTS_ENTRY.test(row) || isTabbed(row)
    if (rows.filter(isEntry).length < rows.length * 0.8) return
    const before = blocks[place - 1]
    if (rows.filter(row => comesAgain(row, block.to)).length >= rows.length / 2) mark(block)
    // A chapter's number over its name, which runs over several lines.
    else if (hasHeadingForm(rows[0]) && !rows.slice(1).some(hasHeadingForm)) return
    else mark(block, isListTitle(rows[0]) || (before && listed.has(before.from)) ? listed : plain)
  })
  const rowsOf = (stretch: readonly Block[]) => stretch.flatMap(({ from, to }) => lines.slice(from, to))
  /** Behind a list its book begins, whose first heading may be worded in another way: "Chapter 1: Salt" … "Chapter 1", "Salt". */
  function withoutFirstHeading(stretch: readonly Block[]) {
    const last = stretch.length - 1
    const { from, to } = stretch[last]
    if (last < 1 || isTabbed(lines[from])) return stretch
    const namesBefore = (at: number) => new Set(rowsOf(stretch.slice(0, at)).flatMap(namesIn))
    const isFirst = (at: number) => {
      const row = lines[stretch[at].from]
      const key = keyOf(row)
      const names = namesBefore(at)
      if (names.has(key) || comesAgain(row, to)) return names.has(key)
      // "Adventure I. Salt" is numbered in its own way, but ends as its row does.
      const isNamed = (name: string) => name.length >= LEAST_NAME && key.endsWith(name)
      return namesIn(row).some(name => names.has(name)) || [...names].some(isNamed)
    }
    let first = [last - 1, last].find(at => at > 0 && isFirst(at))
    // "Part One" or "Chapter I" may stand over it.
    const isOver = ({ from: at, to: end }: Block) =>
      end - at === 1 && hasHeadingForm(lines[at]) && !comesAgain(lines[at], to)
    while (first && first > 1 && isOver(stretch[first - 1])) first--
    if (first) return stretch.slice(0, first)
    // The list may have its name alone, and that stands under its number.
    let next = to
    while (lines[next] === '') next++
    const name = lines[next] ?? ''
    const isNumber = name.length <= LONGEST && !comesAgain(lines[from], to) && namesBefore(last).has(keyOf(name))
    return isNumber ? stretch.slice(0, last) : stretch
  }
  // Each entry may be a paragraph of its own.
  for (const stretch of headingStretches(lines, blocks)) {
    if (rowsOf(stretch).length < 3) continue
    const list = withoutFirstHeading(stretch)
    const rows = rowsOf(list)
    const end = list.at(-1)!.to
    if (rows.length >= 3 && rows.filter(row => comesAgain(row, end)).length >= rows.length / 2)
      for (const block of list) mark(block)
  }
  return { listed, plain }
}

/**
 * The lines that a contents page names as chapters, whatever their wording: 1957, Mam. Each stands behind it as often as
 * the page has it.
 */
export function linesNamed(lines: readonly string[], listed: ReadonlySet<number>) {
  const places = new Map<string, { rows: number; at: number[] }>()
  // French sets a mark apart by a no-break space in one place and a plain one in the other: "Qui va là ?"
  const folded = (line: string) => line.replace(/\s+/g, ' ')
  const entries = [...listed].flatMap(n => {
    const entry = lines[n].replace(PAGE, '')
    // Without its page number a row may be anything, such as a title.
    return entry === lines[n] ? [] : [...new Set([entry, entry.replace(NUMBER, '')].map(folded))]
  })
  if (!entries.length) return new Set<number>()
  for (const entry of entries) {
    const place = places.get(entry)
    if (place) place.rows++
    else if (entry) places.set(entry, { rows: 1, at: [] })
  }
  const end = [...listed].reduce((last, n) => Math.max(last, n), 0)
  lines.forEach((line, n) => {
    if (n > end && line.length <= LONGEST && !lines[n - 1]) places.get(folded(line))?.at.push(n)
  })
  return new Set([...places.values()].flatMap(({ rows, at }) => (at.length <= rows ? at : [])))
}

/** A contents page or a list of pictures: most lines end in a page number. */
function isListPage(text: string) {
  const rows = text.split('\n').flatMap(line => line.trimEnd() || [])
  return rows.length >= 5 && rows.filter(endsInPage).length >= rows.length * 0.6
}

const INDEX_TITLE =
  /^(?:(?:(?:general|subject|name) )?index(?: of .{1,30}| des .{1,30})?|(?:(?:personen|namen|orts|sach)-?)?register|stichwortverzeichnis|índice (?:onomástico|alfabético|analítico|de nombres)|indice (?:analitico|dei nomi)|dizin)$/i
const INDEX_ENTRY = /\p{L}.*[,\s]\d{1,4}(?:[–-]\d{1,4})?(?:n|ff?\.?)?$/u

/** A book's index: its pages are those of another setting, and nobody wants them read out. */
function isIndex(title: string, text: string) {
  if (!INDEX_TITLE.test(title)) return false
  const rows = text.split('\n').flatMap(line => line.trim() || [])
  return rows.length >= 5 && rows.filter(row => INDEX_ENTRY.test(row.slice(-60))).length >= rows.length * 0.6
}

/** Whether a chapter is only a list of the book's own parts or words, by its title or by the page numbers in it. */
export const isList = ({ title, text }: { title: string; text: string }) =>
  LIST_TITLE.test(title.trim()) || namesContents(title.trim()) || isListPage(text) || isIndex(title.trim(), text)

/**
 * Those of a book's chapters that are the lists and the title page before its first one. What it names is `sure` to be no
 * row of a list, be it as short as a haiku.
 */
export function frontLists<Chapter extends { title: string; text: string }>(
  chapters: readonly Chapter[],
  sure: ReadonlySet<Chapter> = new Set(),
) {
  const lists = new Set<Chapter>()
  const size = (chapter: Chapter) => countWords(chapter.text)
  for (const chapter of chapters) if (isList(chapter)) lists.add(chapter)

  const keys = chapters.map(({ title }) => keyOf(title.split(':')[0]))
  const last = new Map(keys.map((key, n) => [key, n]))
  const comesAgain = (n: number) => n < keys.length && keys[n] !== '' && last.get(keys[n])! > n
  for (let from = 0; from < chapters.length; from++) {
    let to = from
    while (comesAgain(to)) to++
    const stretch = chapters.slice(from, to)
    if (stretch.length >= 3 && stretch.filter(chapter => size(chapter) <= 60).length >= stretch.length * 0.8)
      for (const chapter of stretch) if (!sure.has(chapter)) lists.add(chapter)
    if (to > from) from = to - 1
  }

  const first = chapters.findIndex(({ title }) => PICTURE_HEADING.test(title))
  for (const chapter of chapters.slice(0, Math.max(0, first))) {
    const rows = chapter.text.split('\n').filter(row => row.trim())
    if (size(chapter) <= 80 && rows.filter(row => countWords(row) <= 4).length >= rows.length * 0.6) lists.add(chapter)
  }
  return lists
}
