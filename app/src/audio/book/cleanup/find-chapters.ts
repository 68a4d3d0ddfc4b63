// How the chapters of a text are found when nothing but its wording marks them. Each way of naming chapters is a function
// that takes the lines and gives those that would open one; `chapterHeads` chooses between their answers.

import { countWords, endsSentence } from '../../../common/language/every-script.ts'
import { isMatter } from '../../../common/language/matter.ts'
import { isWord, type Numbered, numberedLines } from './chapter-numbers.ts'
import { contentsLines, linesListed } from './contents-lists.ts'
import {
  capsTitle,
  hasHeadingForm,
  isBareNumeral,
  isGreaterPart,
  isHeading,
  isShouted,
  noLowerCase,
} from './headings.ts'
import { SCENE_RX } from './scenes.ts'

/** Two that are worded are enough: Chapter 1, Chapter 2. */
const LEAST_COUNTED = 3
/** Less text under a number makes it the row of a list. */
const LEAST_TEXT = 60
const MOST_MISSING = 2

interface Step extends Numbered {
  before?: Step
  count: number
}

/** The longest way through some numbers on which each goes on from the one before it, or begins anew with 1. */
function longestCount(numbers: readonly Numbered[]) {
  const ends = new Map<number, Step>()
  let longest: Step | undefined
  for (const number of numbers) {
    const { value } = number
    let step: Step = { ...number, count: 1 }
    const goOn = (before: Step | undefined, gain: number) => {
      if (before && before.count + gain > step.count) step = { ...number, before, count: before.count + gain }
    }
    for (let missing = 0; missing <= MOST_MISSING; missing++) goOn(ends.get(value - 1 - missing), 1 - missing / 2)
    if (value === 1) goOn(longest, 1 / 2)
    // A contents page has the first of them too.
    if (step.count === 1 || step.count > (ends.get(value)?.count ?? 0)) ends.set(value, step)
    if (step.count > (longest?.count ?? 0)) longest = step
  }
  const way: Numbered[] = []
  for (let step = longest; step; step = step.before) way.push(step)
  return way.reverse()
}

/** How far a count goes without a new beginning: chapters go on where the sections in them begin anew. */
function lengthOf(count: readonly Numbered[]) {
  let longest = 0
  let from = 0
  count.forEach(({ value }, n) => {
    if (value <= (count[n - 1]?.value ?? 0)) from = n
    longest = Math.max(longest, n - from + 1)
  })
  return longest
}

/** Chapters that count on from 1: "IV", "- 4 -", "Chapter Four", "4. Kapitel: Salz", "Ночь четвертая". */
function countedHeads(lines: readonly string[]) {
  /** How many letters stand before each line. */
  const before = [0]
  for (const line of lines) before.push(before.at(-1)! + line.length)
  const withText = (numbers: readonly Numbered[]) =>
    numbers.filter(({ line }, n) => before[numbers[n + 1]?.line ?? lines.length] - before[line + 1] >= LEAST_TEXT)
  const kinds = new Map<string, Numbered[]>()
  for (const number of numberedLines(lines)) {
    if (!kinds.has(number.kind)) kinds.set(number.kind, [])
    kinds.get(number.kind)!.push(number)
  }
  const [best = []] = [...kinds.values()]
    .map(numbers => longestCount(withText(numbers)))
    .sort((one, other) => lengthOf(other) - lengthOf(one) || other.length - one.length)
  if (best.length < (best.length > 0 && isWord(best[0].kind) ? 2 : LEAST_COUNTED)) return []
  // The points of a list stand close together.
  const isList = (before[best.at(-1)!.line] - before[best[0].line]) * 10 < before.at(-1)!
  return isList ? [] : best.map(({ line }) => line)
}

const LEAST_SPEECHES = 5

/** The names in capitals over what is said in a play, which come again and again and head no chapter. */
function speakersIn(lines: readonly string[]) {
  const times = new Map<string, number>()
  for (const line of lines) if (isShouted(line)) times.set(line, (times.get(line) ?? 0) + 1)
  return new Set([...times].flatMap(([line, count]) => (count < LEAST_SPEECHES || hasHeadingForm(line) ? [] : line)))
}

/** A heading that stands alone, and is neither a signature nor a speaker in a play. */
function standsAsHeading(lines: readonly string[], n: number) {
  const line = lines[n]
  if ((n > 0 && lines[n - 1]) || !isHeading(line)) return false
  const next = lines[n + 1]
  // "Chapter 4 had told them how the boat was built, and by whom it ⏎ …"
  if (next && /^\p{Ll}/u.test(next)) return false
  if (!next || hasHeadingForm(line)) return true
  const signature = capsTitle(line) && noLowerCase(next) && /[A-Z]{2}/.test(next) && !isHeading(next)
  const speaker = /^[A-Z][A-Z .’'-]{1,30}\.$/.test(line)
  return !signature && !speaker
}

function kindOf(heading: string) {
  const word = /^[a-z]+/i.exec(heading)?.[0].toLowerCase() ?? ''
  return /^(?:[ivxlcdm]*|the|a)$/.test(word) ? '' : word
}

/** A run of headings of one kind with next to nothing after it: a list on a page, not chapters. */
function isListRun(lines: readonly string[], run: readonly number[], next: number) {
  const kinds = new Map<string, number>()
  for (const n of run) kinds.set(kindOf(lines[n]), (kinds.get(kindOf(lines[n])) ?? 0) + 1)
  kinds.delete('')
  if (Math.max(0, ...kinds.values()) < 3) return false
  let words = 0
  for (let n = run.at(-1)! + 1; n < next && words < 30; n++) words += countWords(lines[n])
  return words < 30
}

const LONGEST_TITLE_PAGE = 80

/** Chapters with a heading that is worded or set as one: "Prologue", "Chapter the Last", "THE IRON YEAR". */
function wordedHeads(lines: readonly string[], speakers: ReadonlySet<string>) {
  const runs: number[][] = []
  let isOpen = false
  lines.forEach((line, n) => {
    if (!line || SCENE_RX.test(line)) return
    const opens = standsAsHeading(lines, n) && !speakers.has(line)
    if (opens && isOpen) runs.at(-1)!.push(n)
    else if (opens) runs.push([n])
    isOpen = opens
  })
  const isNumber = (n: number) => isBareNumeral(lines[n])
  const chapters = runs.filter((run, n) => !isListRun(lines, run, runs[n + 1]?.[0] ?? lines.length))
  const worded = chapters.filter(run => !run.every(isNumber))
  const hasForm = (n: number) => hasHeadingForm(lines[n])
  const heads = (worded.length > 1 ? worded : chapters).map(
    run => run.findLast(n => hasForm(n) && !isNumber(n)) ?? run.findLast(hasForm) ?? run.at(-1)!,
  )
  // Before the first chapter that says what it is, a few words in capitals are the title page.
  const isLong = (head: number, at: number) => {
    const next = heads[at + 1] ?? lines.length
    let words = 0
    for (let n = head; n < next && words <= LONGEST_TITLE_PAGE; n++) words += countWords(lines[n])
    return words > LONGEST_TITLE_PAGE
  }
  const first = heads.find(n => hasForm(n) && !isNumber(n)) ?? heads.find(isLong) ?? 0
  return heads.filter((n, at) => n >= first || isLong(n, at))
}

/** So many lines hold a part's name over its first chapter. */
const FARTHEST = 9

/** "Part two." may well be said. */
const isSaid = (line: string) => /\S\s+\S/.test(line) && endsSentence(line) && !isShouted(line)

const inOrder = (heads: readonly number[]) => [...new Set(heads)].sort((a, b) => a - b)

/** The names of parts right over some headings, with nothing but more of their name between. */
function partsOver(lines: readonly string[], heads: readonly number[]) {
  return heads.flatMap(head => {
    const parts: number[] = []
    for (let n = head - 1; n >= 0 && n > head - FARTHEST && (!lines[n] || !endsSentence(lines[n])); n--) {
      if (!lines[n] || lines[n - 1]) continue
      if (isGreaterPart(lines[n])) parts.push(n)
      else if (parts.length || hasHeadingForm(lines[n])) break
    }
    return parts
  })
}

const isFirst = (line: string) => /^(?:I|1|一)\P{L}{0,3}$/iu.test(line)
/** So many letters make a part of a story a chapter. */
const LEAST_PART = 1000

/** The stories whose parts have mere numbers: by the line of each first number, that of the story's name over it. */
function storiesIn(lines: readonly string[]) {
  const stories = new Map<number, number>()
  lines.forEach((line, n) => {
    if (!isFirst(line)) return
    let over = n - 1
    while (over >= 0 && !lines[over]) over--
    if (over >= 0 && !lines[over - 1] && isHeading(lines[over]) && !hasHeadingForm(lines[over])) stories.set(n, over)
  })
  return stories
}

/** A single story is the book, unless it stands among others; then its parts open chapters in its place. */
function withParts(lines: readonly string[], found: readonly number[], stories: Map<number, number>) {
  const firsts = new Map([...stories].map(([first, name]) => [name, first]))
  if (stories.size < 2 && !found.some(n => firsts.has(n))) return { heads: found, stories: new Map<number, number>() }
  const heads = new Set(found)
  for (const [at, name] of found.entries()) {
    const first = firsts.get(name)
    if (first === undefined) continue
    let next = at + 1
    while (next < found.length && isBareNumeral(lines[found[next]])) next++
    const end = found[next] ?? lines.length
    const parts: number[] = []
    for (let n = first; n < end; n++) if (lines[n] && !lines[n - 1] && isBareNumeral(lines[n])) parts.push(n)
    const areLong = lines.slice(first, end).join('').length >= parts.length * LEAST_PART
    if (areLong) heads.delete(name)
    else stories.delete(first)
    for (const n of parts)
      if (areLong) heads.add(n)
      else heads.delete(n)
  }
  return { heads: inOrder([...heads]), stories }
}

/** Thanks and the page about the author, which follow the last chapter and are none of it. */
function behindStory(lines: readonly string[], last: number) {
  const end = lines.findLastIndex(Boolean)
  return Array.from(lines.keys()).filter(
    n =>
      n > last &&
      n < end &&
      lines[n] &&
      !lines[n - 1] &&
      !lines[n + 1] &&
      !endsSentence(lines[n]) &&
      isMatter(lines[n]),
  )
}

/**
 * The lines that open a text's chapters, and those of its contents pages, which open none. A count decides, and what has
 * a chapter's name without a number, such as a prologue, joins it; only a contents page may name more of them.
 */
export function chapterHeads(given: readonly string[]) {
  const contents = contentsLines(given)
  const lines = given.map((line, n) => (contents.has(n) ? '' : line))
  const counted = countedHeads(lines)
  const speakers = speakersIn(lines)
  const worded = wordedHeads(lines, speakers)
  const listed = linesListed(given, contents)
  const others = listed.length >= LEAST_COUNTED ? listed : worded
  // Parts are counted too, but they hold chapters.
  const areParts = counted.every(n => isGreaterPart(lines[n]))
  const isCounted = others.length <= counted.length || (counted.length > 0 && !areParts && others === worded)
  const named = storiesIn(lines)
  // Beside stories whose parts are counted stand those without any.
  let next = 0
  const isStory = (n: number) => {
    while (counted[next] < n) next++
    return named.size > 1 && (next === counted.length || isFirst(lines[counted[next]]))
  }
  const joining = worded.filter(n => (hasHeadingForm(lines[n]) ? !isSaid(lines[n]) : isStory(n)))
  const { heads, stories } = withParts(lines, isCounted ? inOrder([...counted, ...joining]) : others, named)
  const behind = heads.length > 1 ? behindStory(lines, heads.at(-1)!) : []
  return { heads: inOrder([...heads, ...partsOver(lines, heads), ...behind]), stories, contents, speakers }
}
