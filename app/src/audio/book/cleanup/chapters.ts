import {
  BOOK_HEAD,
  capsTitle,
  hasHeadingForm,
  isBareNumeral,
  isHeading,
  isLicenceLine,
  noLowerCase,
  PICTURE_HEADING,
  pieces,
  titleLike,
} from './headings.ts'
import { stripGutenberg } from './licence.ts'
import { tidyTitle } from './titles.ts'
import { isNote } from './webnovel.ts'

export interface ChapterText {
  title: string
  text: string
}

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

const LIST_TITLE = /^(?:table of contents|contents|(?:list of )?(?:illustrations|plates))\.?$/i
const CONTENTS_ENTRY = /^(?:[IVXLC]+|\d{1,3})\.?\s{2,}\S/
const LIST_ENTRY = /\S(?:\s{2,}|\s*\.{3,}[\s.]*)(?:\d{1,4}|[ivxlcdm]{1,7})\.?$/i

const withoutHashes = (line: string) => line.replace(/^#{1,3}\s+/, '')
const withoutStop = (line: string) => line.replace(/\.$/, '')
const withoutEnd = (line: string) => line.replace(/[.:]$/, '')

/** Drops a story's number in a collection, which nobody reads out. */
const stripNumber = (title: string) => title.replace(/^(?:[IVXLC]+|\d{1,3})\.\s+(?=.*[a-zA-Z]{3})/s, '')

/** Marks the lines that belong to a contents page. */
function contentsLines(lines: readonly string[]) {
  const blocks: { from: number; to: number }[] = []
  lines.forEach((line, n) => {
    if (!line) return
    if (blocks.at(-1)?.to === n) blocks.at(-1)!.to = n + 1
    else blocks.push({ from: n, to: n + 1 })
  })
  const marked = new Set<number>()
  const mark = ({ from, to }: { from: number; to: number }) => {
    for (let n = from; n < to; n++) marked.add(n)
  }
  for (const block of blocks) {
    const rows = lines.slice(block.from, block.to)
    const listed = () => rows.filter(row => isHeading(row) || CONTENTS_ENTRY.test(row)).length
    if (
      rows.length === 1
        ? /^(?:table of )?contents$/i.test(rows[0])
        : rows.length >= 3 && rows.every(row => row.length <= 90) && listed() >= rows.length * 0.8
    )
      mark(block)
  }
  // A part's name between two parts of the page. Such a block never makes its neighbours qualify, so one pass does.
  const between = blocks.filter((block, n) => {
    const [before, after] = [blocks[n - 1], blocks[n + 1]]
    return (
      before &&
      after &&
      !marked.has(block.from) &&
      marked.has(before.from) &&
      marked.has(after.from) &&
      lines.slice(block.from, block.to).every(isHeading)
    )
  })
  between.forEach(mark)
  return marked
}

/** A heading that stands alone, and is neither a signature nor a speaker in a play. */
function standsAsHeading(lines: readonly string[], n: number) {
  const line = lines[n]
  if ((n > 0 && lines[n - 1]) || !isHeading(line)) return false
  const next = lines[n + 1]
  if (!next || hasHeadingForm(line)) return true
  const signature = capsTitle(line) && noLowerCase(next) && /[A-Z]{2}/.test(next) && !isHeading(next)
  const speaker = /^[A-Z][A-Z .’'-]{1,30}\.$/.test(line)
  return !signature && !speaker
}

/** Standing headings with nothing but blank and contents lines between them. */
function headingRuns(lines: readonly string[], contents: ReadonlySet<number>) {
  const runs: number[][] = []
  let open = false
  lines.forEach((line, n) => {
    if (!line || contents.has(n)) return
    if (!standsAsHeading(lines, n)) open = false
    else if (open) runs.at(-1)!.push(n)
    else {
      runs.push([n])
      open = true
    }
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
  for (let n = run.at(-1)! + 1; n < next && words < 30; n++) words += pieces(lines[n]).length
  return words < 30
}

function headOf(lines: readonly string[], run: readonly number[]): Head {
  const line = run.at(-1)!
  const earlier = run.slice(0, -1)
  const numeral = isBareNumeral(lines[line])
  if (numeral && earlier.length && !isBareNumeral(lines[earlier.at(-1)!]))
    return { line, group: earlier.at(-1)!, above: [] }
  if (numeral) return { line, above: [] }
  const book = BOOK_HEAD.test(lines[line]) ? undefined : earlier.findLast(n => BOOK_HEAD.test(lines[n]))
  return { line, book, above: namedAbove(lines, line, book === undefined ? earlier : earlier.filter(n => n > book)) }
}

/** The headings above a title from its chapter's number on. */
function namedAbove(lines: readonly string[], line: number, earlier: readonly number[]) {
  // In small letters only its wording makes a heading.
  const isTitle = (n: number) => !isHeading(withoutHashes(lines[n]).toLowerCase())
  const number = isTitle(line) ? earlier.findLastIndex(n => !isTitle(n)) : -1
  return number < 0 ? [] : earlier.slice(number)
}

function usedHeads(lines: readonly string[], heads: Head[]) {
  if (heads.some(head => head.group !== undefined)) {
    // Each bare numeral goes on with the story named last.
    let group: number | undefined
    return heads.map(head => {
      if (head.group !== undefined) group = head.group
      else if (!isBareNumeral(lines[head.line])) group = undefined
      return { ...head, group }
    })
  }
  const worded = heads.filter(head => !isBareNumeral(lines[head.line]))
  return worded.length >= 2 ? worded : heads
}

function isSubtitle(line: string, after: string | undefined) {
  if (after || line.length > 70 || /^scene\.?$/i.test(line) || /^["“‘]/.test(line) || isNote(line)) return false
  if (isLicenceLine(line)) return false
  if (!/[.!?,;”’"]$/.test(line)) return true
  return line.endsWith('?') && pieces(line).length >= 2 && titleLike(line.slice(0, -1))
}

/** What stands above a chapter's title, less a mere number, which nobody reads out. */
const namesAbove = (lines: readonly string[], { above }: Head) =>
  above.flatMap(n => (isBareNumeral(lines[n]) ? [] : withoutEnd(withoutHashes(lines[n]))))

/** A chapter's title and text; `body` are the lines under its head. */
function chapterAt(lines: readonly string[], head: Head, body: string[]): ChapterText {
  const name = withoutHashes(lines[head.line])
  if (head.group !== undefined) {
    const story = tidyTitle(stripNumber(withoutHashes(lines[head.group])))
    return { title: `${story}, Part ${withoutStop(name)}`, text: body.join('\n').trim() }
  }
  let title = name
  const first = body.findIndex(line => line.trim())
  if (first >= 0 && first < 3 && isSubtitle(body[first].trim(), body[first + 1]?.trim())) {
    title = `${withoutEnd(name)}: ${body[first].trim()}`
    body = body.slice(first + 1)
  }
  const book = head.book === undefined ? '' : `${tidyTitle(withoutHashes(lines[head.book]))}. `
  const above = namesAbove(lines, head).map(tidyTitle)
  return { title: book + [...above, tidyTitle(stripNumber(title))].join(': '), text: body.join('\n').trim() }
}

/** A contents page or a list of pictures: most lines end in a page number. */
function listPage(text: string) {
  const rows = text.split('\n').flatMap(line => line.trimEnd() || [])
  return rows.length >= 5 && rows.filter(row => LIST_ENTRY.test(row.slice(-200))).length >= rows.length * 0.6
}

/** Leaves out the lists and the title page that stand before a book's first chapter. */
function dropFrontLists(chapters: readonly ChapterText[]) {
  const drop = new Set<ChapterText>()
  const size = (chapter: ChapterText) => pieces(chapter.text).length
  for (const chapter of chapters) if (LIST_TITLE.test(chapter.title.trim())) drop.add(chapter)

  const keys = chapters.map(({ title }) =>
    title
      .split(':')[0]
      .toLowerCase()
      .replace(/[^a-z\d]+/g, ' ')
      .trim(),
  )
  const last = new Map(keys.map((key, n) => [key, n]))
  const comesAgain = (n: number) => n < keys.length && keys[n] !== '' && last.get(keys[n])! > n
  for (let from = 0; from < chapters.length; from++) {
    let to = from
    while (comesAgain(to)) to++
    const stretch = chapters.slice(from, to)
    if (stretch.length >= 3 && stretch.filter(chapter => size(chapter) <= 60).length >= stretch.length * 0.8)
      for (const chapter of stretch) drop.add(chapter)
    if (to > from) from = to - 1
  }

  for (const chapter of chapters.slice(
    0,
    Math.max(
      0,
      chapters.findIndex(c => PICTURE_HEADING.test(c.title)),
    ),
  )) {
    const rows = chapter.text.split('\n').filter(row => row.trim())
    if (size(chapter) <= 80 && rows.filter(row => pieces(row).length <= 4).length >= rows.length * 0.6)
      drop.add(chapter)
  }
  return chapters.filter(chapter => !drop.has(chapter))
}

/** Whether a text holds a sentence, and not only the names and dates of a title page. */
const holdsProse = (text: string) =>
  stripGutenberg(`${text}\n`)
    .text.split('\n')
    .some(line => /[.!?…]["”’»]?\s*$/.test(line) && pieces(line).length >= 4)

export interface SplitOptions {
  /** What stands before the first heading is story, however short, unless it is a mere title page. */
  keepOpening?: boolean
}

/** Finds the chapters of a long text by their headings; a text without any is one chapter without a title. */
export function splitChapters(text: string, { keepOpening }: SplitOptions = {}): ChapterText[] {
  const raw = text.replace(/\r\n?/g, '\n').split('\n')
  const lines = raw.map(line => line.trim())
  const whole = [{ title: '', text: text.replace(/\r\n?/g, '\n').trim() }]
  const contents = contentsLines(lines)
  const runs = headingRuns(lines, contents)
  const heads = usedHeads(
    lines,
    runs.filter((run, n) => !listRun(lines, run, runs[n + 1]?.[0] ?? lines.length)).map(run => headOf(lines, run)),
  )
  if (heads.length < 2) {
    const only = heads[0]
    if (!only || isBareNumeral(lines[only.line])) return whole
    if (lines.slice(0, only.above[0] ?? only.line).some(Boolean)) return whole
    const title = [...namesAbove(lines, only), withoutHashes(lines[only.line])].join(': ')
    const rest = raw
      .slice(only.line + 1)
      .join('\n')
      .trim()
    return rest ? [{ title, text: rest }] : whole
  }

  /** Where the text before a head ends: at its book's heading or its story's title, when those stand above it. */
  const endBefore = (head: Head, from: number, sameGroup: boolean) => {
    const start = head.book ?? head.above[0] ?? head.line
    if (head.group === undefined || sameGroup) return start
    for (let n = from; n < head.line; n++) if (lines[n] === lines[head.group] && !contents.has(n)) return n
    return start
  }

  const chapters: ChapterText[] = []
  const opening = raw
    .slice(0, endBefore(heads[0], 0, false))
    .join('\n')
    .trim()
  const isStory = keepOpening && holdsProse(opening)
  if (!isStory && pieces(opening).length > 400) chapters.push({ title: 'Opening', text: opening })
  heads.forEach((head, n) => {
    const next = heads[n + 1]
    const end = next ? endBefore(next, head.line + 1, next.group === head.group) : raw.length
    const body: string[] = []
    for (let i = head.line + 1; i < end; i++) if (!contents.has(i)) body.push(raw[i])
    const chapter = chapterAt(lines, head, body)
    if (chapter.text && !listPage(chapter.text)) chapters.push(chapter)
  })
  const kept = dropFrontLists(chapters)
  if (!kept.length) return whole
  return isStory ? [{ title: 'Opening', text: opening }, ...kept] : kept
}

export { isHeading } from './headings.ts'
export { SCENE_RX, sceneBreaks } from './scenes.ts'
export { noticeChapter, numberGaps, repeatedTitle, tidyTitle } from './titles.ts'
