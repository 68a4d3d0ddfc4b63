// Chapters that only their look names. Many writers of a Word file head them by hand: a short line in bold.

import { countWords, endsSentence } from '../../../common/language/every-script.ts'
import { fromRoman } from '../speech/normalize.ts'
import { cardinal } from '../speech/numbers.ts'
import { hasHeadingForm, titleLike } from './headings.ts'
import { SCENE_RX } from './scenes.ts'

const YEARS = /^(?:1\d|20)\d\d(?:\s*[–—-]\s*(?:\d\d|(?:1\d|20)\d\d))?$/
const LONGEST = 80
const LEAST_NAMES = 3
const FEW_HEADS = 3
/** So many words between two names are a chapter; bold words over a list, a recipe or a letter stand closer. */
const LEAST_CHAPTER = 400

const NONE: ReadonlySet<string> = new Set()

function standingBold(lines: readonly string[], bold = NONE) {
  if (!bold.size) return []
  return lines.flatMap((line, n) => (line && !lines[n - 1] && !lines[n + 1] && bold.has(line) ? [n] : []))
}

const COUNT = Array.from({ length: 100 }, (_, n) => cardinal(n))

/** "Chapter 7: The Ferry", "VII", "Chapter Twenty-One"; 0 for a heading that counts nothing. */
export function countOf(heading: string) {
  const [, digits, roman, word] =
    /^(?:\p{L}+\s+)?(?:(\d{1,3})|([IVXLC]+)|(\p{L}+(?:-\p{L}+)?))(?!\p{L})/u.exec(heading) ?? []
  return digits ? Number(digits) : roman ? fromRoman(roman) : Math.max(0, COUNT.indexOf(word?.toLowerCase()))
}

/**
 * Years in bold (1957, 1974 – 1979) that head chapters, each on a line of its own. Between chapters that count on from
 * one to the next they only part a chapter; where the count leaves room for them, or nothing counts, they are some.
 */
export function boldYears(lines: readonly string[], heads: readonly number[], bold?: ReadonlySet<string>) {
  const years = standingBold(lines, bold).filter(n => YEARS.test(lines[n]))
  const counted = heads.filter(n => countOf(lines[n]))
  // Such as a prologue and an epilogue.
  if (!counted.length) return heads.length <= FEW_HEADS ? years : []
  const hasRoom = (n: number) => {
    const before = counted.findLast(head => head < n)
    const after = counted.find(head => head > n)
    return before !== undefined && after !== undefined && countOf(lines[after]) > countOf(lines[before]) + 1
  }
  const between = years.filter(n => n > counted[0] && n < counted.at(-1)!)
  const roomy = between.filter(hasRoom)
  // Those at either end are what the others are.
  if (between.length && roomy.length === between.length) return years
  // Where most only part a chapter, a number was left out.
  return roomy.length * 2 >= between.length ? roomy : []
}

/** Lines in bold that part a book into chapters, where no wording does. Too many too close are none. */
export function boldNames(lines: readonly string[], bold?: ReadonlySet<string>): ReadonlySet<number> {
  const standing = standingBold(lines, bold).filter(
    n => lines[n].length <= LONGEST && (!endsSentence(lines[n]) || lines[n].endsWith('?')),
  )
  const names = new Set<number>()
  let close = 0
  standing.forEach((n, at) => {
    let words = 0
    const next = standing[at + 1] ?? lines.length
    for (let i = n + 1; i < next && words < LEAST_CHAPTER; i++) words += countWords(lines[i])
    if (words >= LEAST_CHAPTER) names.add(n)
    // What stands over the first chapter is the title page.
    else if (names.size) close++
  })
  if (names.size < LEAST_NAMES || close * 2 > names.size) return new Set()
  // A diary's short day is a day like the others.
  const isDated = (n: number) => /\p{Nd}/u.test(lines[n])
  const [first] = names
  return [...names].every(isDated) ? new Set(standing.filter(n => n >= first && isDated(n))) : names
}

const LONGEST_PART = 40
const LEAST_PARTS = 3

/** Set like a title, in a script without capitals one word; a chapter's last words may well lack a full stop. */
const isTitle = (line: string) => titleLike(line) || /^[^\s\p{Ll}]\S{0,11}$/u.test(line)

/**
 * The short lines right over some of the named ones, which name more of them or a greater part: "Summer" over the first
 * of its tellers. Each stands there once, one of them over the very first, and holds several; a chapter's last words
 * ("Your Anna", "CLOSED") do not.
 */
export function partNames(lines: readonly string[], names: ReadonlySet<number>): ReadonlySet<number> {
  const isPart = (n: number) => {
    const line = lines[n]
    const isShort = line && line.length <= LONGEST_PART && !lines[n - 1] && !lines[n + 1]
    return isShort && isTitle(line) && !hasHeadingForm(line) && !/^\p{Ll}|[,;:、，]/u.test(line) && !endsSentence(line)
  }
  const above = (name: number) => {
    let n = name - 1
    while (n >= 0 && (!lines[n] || SCENE_RX.test(lines[n]))) n--
    return n >= 0 && !names.has(n) && isPart(n) ? n : []
  }
  const over = [...names].flatMap(above)
  const times = new Map<string, number>()
  for (const n of [...names, ...over]) times.set(lines[n], (times.get(lines[n]) ?? 0) + 1)
  const parts = over.filter(n => times.get(lines[n]) === 1)
  const areParts = parts.length >= LEAST_PARTS && parts.length * 2 > over.length && parts.length * 2 <= names.size
  return new Set(areParts && parts[0] < Math.min(...names) ? parts : [])
}
