import { kept } from './kept.ts'
import {
  breakable,
  breaksOf,
  endless,
  holdsLetters,
  isLetter,
  type Line,
  measured,
  spaceOf,
  type Type,
  textOf,
  tied,
  type Word,
  wordOf,
  wordsOf,
} from './lines.ts'
import type { Run } from './text.ts'

/** What follows a fragment: a space, a space that must not end a line, a break inside a word, the paragraph's end. */
const SPACE = 0
const TIE = 1
const HYPHEN = 2
const COMPOUND = 3
const DASH = 4
const END = 5
const INSIDE = { hyphen: HYPHEN, compound: COMPOUND, dash: DASH }

/** A word, or a stretch of it between two places where it may be broken. */
interface Fragment {
  t: string
  /** As it stands on a line by itself. */
  w: number
  /** What follows it inside its word; null for a word's last. */
  inside: number | null
}

const fragmentsByType = new WeakMap<Type, Map<Word, Fragment[]>>()

function cutUp(type: Type, word: Word, sz: number): Fragment[] {
  const piece = breakable(word)
  const breaks = piece ? breaksOf(type, piece.t) : []
  if (!piece || !breaks.length) return [{ t: textOf(word), w: word.w, inside: null }]
  return [...breaks, { at: piece.t.length, kind: null }].map(({ at, kind }, n) => {
    const t = piece.t.slice(n ? breaks[n - 1]!.at : 0, at)
    return { t, w: type.face.width(piece.cut, t) * sz, inside: kind && INSIDE[kind] }
  })
}

/** A paragraph's fragments in a row, with what follows each and which word it belongs to. */
function fragmentsOf(type: Type, words: Word[], sz: number, holds: boolean) {
  const parts: Fragment[] = []
  const joins: number[] = []
  const owners: number[] = []
  const known = kept(fragmentsByType, type, () => new Map<Word, Fragment[]>())
  const cut = (word: Word) => cutUp(type, word, sz)
  words.forEach((word, at) => {
    const next = words[at + 1]
    const isTied = next && (tied(textOf(word), textOf(next)) || (holds && isLetter(textOf(word))))
    const end = !next ? END : isTied ? TIE : SPACE
    for (const fragment of kept(known, word, cut)) {
      parts.push(fragment)
      joins.push(fragment.inside ?? end)
      owners.push(at)
    }
  })
  return { words, parts, joins, owners }
}

type Fragments = ReturnType<typeof fragmentsOf>

/** The line of the fragments from `from` up to `end`. */
function lineFrom(type: Type, all: Fragments, from: number, end: number, sz: number, space: number): Line {
  const { parts, joins, owners } = all
  const words: Word[] = []
  const last = joins[end - 1]
  for (let at = from; at < end; ) {
    const first = at
    const owner = owners[first]!
    while (at < end && owners[at] === owner) at++
    if (owners[first - 1] !== owner && owners[at] !== owner) {
      words.push(all.words[owner]!)
      continue
    }
    const stretch = parts.slice(first, at).map(({ t }) => t)
    const text = stretch.join('') + (at === end && last === HYPHEN ? '-' : '')
    words.push(wordOf([measured(type, all.words[owner]!.pieces[0]!.cut, text, sz)]))
  }
  const w = words.reduce((sum, one) => sum + one.w, 0) + space * (words.length - 1)
  return { words, w, hyph: last === HYPHEN || last === COMPOUND, last: last === END }
}

const LOOSE = 10_000_000
const WORD_ALONE = 1e9
/** The end of a broken word as a paragraph's whole last line. */
const WORD_TAIL = 100_000
const HAIR = 1e-6
/** In place of a line's cost, which is never below 0. */
const UNFIT = -1
const TOO_LONG = -2

export interface FitOptions {
  /** The line, from 0, that will end a page: it may not end inside a word. */
  foot?: number
  /** What the paragraph cost without the foot rule, which may add no line looser than the limits. */
  cost?: number
}

/** All breaks of a justified paragraph chosen together; null where a word would have to stand alone on a line. */
export function fitLines(
  type: Type,
  runs: Run[],
  sz: number,
  width: number,
  indent = 0,
  options: FitOptions = {},
): { lines: Line[]; cost: number } | null {
  const words = wordsOf(type, runs, sz)
  if (words.length < 3 || words.some(word => endless(word, width))) return null
  const broken = (holds: boolean) => fitWords(type, words, sz, width, indent, options, holds)
  const free = broken(false)
  if (!free || !holdsLetters(type)) return free
  // For its letters no book gets another page.
  const held = broken(true)
  return held?.lines.length === free.lines.length ? held : free
}

function fitWords(
  type: Type,
  words: Word[],
  sz: number,
  width: number,
  indent: number,
  { foot = -1, cost = 0 }: FitOptions,
  holds: boolean,
) {
  const all = fragmentsOf(type, words, sz, holds)
  const { parts, joins, owners } = all
  const n = parts.length
  const space = spaceOf(type, sz)
  const hyphen = type.face.width('regular', '-') * sz

  // Widths and gaps of the fragments before each place, so that any line is two subtractions.
  const before = [0]
  const gapsBefore = [0]
  for (let at = 0; at < n; at++) {
    before[at + 1] = before[at]! + parts[at]!.w
    gapsBefore[at + 1] = gapsBefore[at]! + (joins[at]! <= TIE ? 1 : 0)
  }
  const joinAt = (at: number) => (at < 0 ? SPACE : joins[at]!)
  const insideWord = (join: number) => join === HYPHEN || join === COMPOUND

  /** The cost of the line of fragments `from` to `to`, or `UNFIT`, or `TOO_LONG`, which ends the search. */
  function lineCost(from: number, to: number) {
    const join = joins[to]!
    const room = from === 0 ? width - indent : width
    const gaps = gapsBefore[to]! - gapsBefore[from]!
    const natural = before[to + 1]! - before[from]! + gaps * space + (join === HYPHEN ? hyphen : 0)
    const single = from === to
    if (!single && natural - gaps * space * 0.2 > room + HAIR) return TOO_LONG
    if (join === END) {
      if (!single && natural > room + HAIR) return UNFIT
      const tail = insideWord(joinAt(from - 1))
      const short = single && parts[to]!.w < 0.15 * width
      return (tail ? 5000 : 0) + (short ? 2500 : 0) + (tail && owners[to] === owners[from] ? WORD_TAIL : 0)
    }
    const atHyphen = join === HYPHEN ? 6000 : join === COMPOUND ? 900 : 0
    if (!gaps) return (natural > room + HAIR ? 1000 * WORD_ALONE : WORD_ALONE) + atHyphen
    const ratio = (room - natural) / (gaps * space * (natural <= room ? 0.5 : 0.2))
    if (ratio > 3.2) return LOOSE * ratio + atHyphen
    // Multiplied out: a power is slow, and this is asked a million times.
    const badness = 10 + 100 * Math.abs(ratio * ratio * ratio)
    return badness * badness + atHyphen
  }

  // A state is how many lines in a row ended inside a word (0 to 2) and, with a foot, how many lines there are.
  const rows = foot < 0 ? 1 : foot + 2
  const states = rows * 3
  const totals = new Array<number>((n + 1) * states).fill(Number.POSITIVE_INFINITY)
  const origin = new Array<number>((n + 1) * states).fill(0)
  totals[0] = 0
  for (let to = 0; to < n; to++) {
    const join = joins[to]!
    if (join === TIE) continue
    const inside = insideWord(join)
    for (let from = to; from >= 0; from--) {
      if (joinAt(from - 1) === TIE) continue
      const line = lineCost(from, to)
      if (line === TOO_LONG) break
      if (line === UNFIT) continue
      for (let state = 0; state < states; state++) {
        const sofar = totals[from * states + state]!
        if (sofar === Number.POSITIVE_INFINITY) continue
        const row = Math.floor(state / 3)
        const inARow = inside ? (state % 3) + 1 : 0
        if (inARow > 2 || (inside && row === foot)) continue
        const total = sofar + line + (inARow === 2 ? 10_000 : 0)
        const next = (to + 1) * states + Math.min(row + 1, rows - 1) * 3 + inARow
        if (total < totals[next]!) {
          totals[next] = total
          origin[next] = from * states + state
        }
      }
    }
  }

  let best = n * states
  for (let state = 1; state < states; state++)
    if (totals[n * states + state]! < totals[best]!) best = n * states + state
  const total = totals[best]!
  if (total >= WORD_ALONE || (foot >= 0 && total >= (Math.floor(cost / LOOSE) + 1) * LOOSE)) return null

  const lines: Line[] = []
  for (let place = best; place >= states; place = origin[place]!) {
    const from = Math.floor(origin[place]! / states)
    lines.push(lineFrom(type, all, from, Math.floor(place / states), sz, space))
  }
  return { lines: lines.reverse(), cost: total }
}
