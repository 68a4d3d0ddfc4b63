// Which words a part shows, and how a title breaks into lines.

import { inCapitals, upperIn } from '../../../../common/language/every-script.ts'
import { withHeldMarks } from '../../../../common/language/set-apart.ts'
import { isLittle, type Language } from '../../little-words.ts'
import { narratorLine } from '../../narrator.ts'
import type { Part, TitleLine, Words } from '../record.ts'

export type LineMode = 'stack' | 'words' | 'balanced' | 'single'

const folded = (text: unknown) =>
  String(text ?? '')
    .replace(/\s+/g, ' ')
    .trim()

export const wordsOf = (title: unknown) => folded(title).split(' ').filter(Boolean)

type IsSmall = (word: string) => boolean

/** Joins the two neighbours that are shortest together, the first such pair; false when none may be joined. */
function joinShortest(lines: TitleLine[], may: (a: TitleLine, b: TitleLine) => boolean) {
  let at = -1
  let least = Number.POSITIVE_INFINITY
  for (let i = 0; i + 1 < lines.length; i++) {
    const length = lines[i]!.t.length + lines[i + 1]!.t.length
    if (length < least && may(lines[i]!, lines[i + 1]!)) [at, least] = [i, length]
  }
  if (at < 0) return false
  const [a, b] = [lines[at]!, lines[at + 1]!]
  lines.splice(at, 2, { t: `${a.t} ${b.t}`, small: a.small })
  return true
}

/** A big word a line with the small words before it; short neighbours joined. */
function wordLines(words: string[], isSmall: IsSmall) {
  const lines: TitleLine[] = []
  let waiting: string[] = []
  for (const word of words) {
    waiting.push(word)
    if (isSmall(word)) continue
    lines.push({ t: waiting.join(' '), small: false })
    waiting = []
  }
  if (waiting.length) {
    const last = lines.at(-1)
    if (last) last.t += ` ${waiting.join(' ')}`
    else lines.push({ t: waiting.join(' '), small: false })
  }
  while (lines.length > 4) joinShortest(lines, () => true)
  for (let i = 0; i + 1 < lines.length; ) {
    if (lines[i]!.t.length + lines[i + 1]!.t.length > 9) i++
    else lines.splice(i, 2, { t: `${lines[i]!.t} ${lines[i + 1]!.t}`, small: false })
  }
  return lines
}

/** A big word a line, runs of small words on small lines of their own. */
function stackLines(words: string[], isSmall: IsSmall) {
  const lines: TitleLine[] = []
  let run: string[] = []
  words.forEach((word, i) => {
    if (isSmall(word) && i < words.length - 1) {
      run.push(word)
      return
    }
    if (run.length) lines.push({ t: run.join(' '), small: true })
    run = []
    lines.push({ t: word, small: false })
  })
  while (lines.length > 5 && joinShortest(lines, (a, b) => a.small === b.small));
  return lines
}

/** Every way to cut `count` words into up to three lines, by the places of the cuts, the earliest first. */
function* cuts(count: number, lines: number) {
  if (lines === 1) yield []
  for (let first = 1; first < count && lines > 1; first++) {
    if (lines === 2) yield [first]
    else for (let second = first + 1; second < count; second++) yield [first, second]
  }
}

function balancedLines(words: string[], length: number, isSmall: IsSmall) {
  const wanted = Math.min(length <= 10 ? 1 : length <= 24 ? 2 : 3, words.length)
  const small = words.map(isSmall)
  const starts = [0]
  for (const word of words) starts.push(starts.at(-1)! + word.length + 1)
  let best: number[] = []
  let least = Number.POSITIVE_INFINITY
  for (const way of cuts(words.length, wanted)) {
    const ends = [...way, words.length]
    const lengths = ends.map((end, i) => starts[end]! - starts[ends[i - 1] ?? 0]! - 1)
    const hangs = way.some(end => small[end - 1])
    const score = Math.max(...lengths) - Math.min(...lengths) / 2 + (hangs ? 40 : 0)
    if (score < least) [best, least] = [ends, score]
  }
  return best.map((end, i) => ({ t: words.slice(best[i - 1] ?? 0, end).join(' '), small: false }))
}

function broken(words: string[], mode: LineMode, isSmall: IsSmall): TitleLine[] {
  const whole = words.join(' ')
  if (mode === 'single' || words.length === 1 || whole.length <= 9) return [{ t: whole, small: false }]
  if (mode === 'words') return wordLines(words, isSmall)
  if (mode === 'stack') return stackLines(words, isSmall)
  return balancedLines(words, whole.length, isSmall)
}

/** Never empty: a title without words is "Untitled". Marks that are set apart stay with their words. */
export function titleLines(title: unknown, mode: LineMode, language: Language): TitleLine[] {
  const isSmall: IsSmall = word => isLittle(word, language)
  const words = withHeldMarks(folded(title)).split(' ').filter(Boolean)
  if (!words.length) return [{ t: 'Untitled', small: false }]
  return broken(words, mode, isSmall).map(line => ({ ...line, t: folded(line.t) }))
}

/** Spoken letter by letter, or known in capitals. Such as "US" and "IT" are other words as well. */
const INITIALS = new Set(
  'AI BBC CEO CIA DNA FBI GPS IQ KGB NASA NATO NSA NYPD SAS SOS TV UFO UK USA USSR VIP'.split(' '),
)

/** Flowing letters are made for few capitals: "A SUMMER TO REMEMBER" is set as "A Summer to Remember". */
export function inSmallLetters(lines: TitleLine[], language: Language): TitleLine[] {
  const title = lines.map(({ t }) => t).join(' ')
  if (!inCapitals(title) || !/\p{L}{4}/u.test(title)) return lines
  let isFirst = true
  const lowered = (word: string) => {
    const [first, ...rest] = word
    const isSmall = !isFirst && isLittle(word, language)
    isFirst = false
    const [stem = ''] = word.split(/[’']/)
    // In Italian and Romanian "AI" is a word.
    const areInitials = INITIALS.has(stem) && (stem !== 'AI' || language === 'en')
    if (areInitials || /^[IVX]{2,}$/.test(stem)) return stem + word.slice(stem.length).toLocaleLowerCase(language)
    const small = (isSmall ? first!.toLocaleLowerCase(language) : first) + rest.join('').toLocaleLowerCase(language)
    return small.replace(/^O[’']\p{L}/u, start => start.toLocaleUpperCase(language))
  }
  return lines.map(line => ({ ...line, t: line.t.replace(/\p{L}[\p{L}\p{M}’']*/gu, lowered) }))
}

function ownWords(words: Words, part: Pick<Part, 'role' | 'text' | 'lang'>) {
  switch (part.role) {
    case 'title':
    case 'extra':
    case 'number':
      return part.text
    case 'ornament':
      return ''
    case 'narrator':
      return part.text || narratorLine(words)
    default:
      return words[part.role]
  }
}

/** Empty when the cover has no such words: then the part is not there. */
export function textOf(words: Words, part: Pick<Part, 'role' | 'text' | 'upper' | 'lang'>) {
  const text = folded(ownWords(words, part))
  return part.upper ? upperIn(text, part.lang) : text
}

const NUMBERS = ['one', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine', 'ten']
const NAMED = new RegExp(
  `(?:(?:book|volume|vol\\.?|part|#)\\s*(\\d{1,3}|${NUMBERS.join('|')})|no\\.?\\s*(\\d{1,3}))\\b`,
  'i',
)

/** The book's place in its series, as digits; '' when the series line names none. */
export function numberIn(series: unknown) {
  const text = String(series ?? '')
  const named = NAMED.exec(text)
  const found = named?.[1] ?? named?.[2] ?? /\b(\d{1,2})\s*$/.exec(text)?.[1] ?? ''
  const place = NUMBERS.indexOf(found.toLowerCase())
  return place < 0 ? found : String(place + 1)
}
