import { CLOSING_MARK, OPENING_MARKS } from '../../../common/language/set-apart.ts'
import { clamp } from '../../../common/values.ts'
import type { Cut, Face } from './face.ts'
import type { Hyphenate } from './hyphenate.ts'
import { kept, remembering } from './kept.ts'
import { withoutHoles } from './missing.ts'
import type { Run } from './text.ts'

/** A stretch of one word in one cut. `sz` is its own size, on small capitals only. */
export interface Piece {
  t: string
  cut: Cut
  w: number
  sz?: number
}

/** What lies between white space; it may cross runs. */
export interface Word {
  pieces: Piece[]
  w: number
}

export interface Line {
  words: Word[]
  /** With a normal space between each two words. */
  w: number
  /** It ends inside a word: at a hyphenation point or at a compound's own hyphen. */
  hyph: boolean
  last: boolean
}

/** What text is set with: a face and the language's ways. */
export interface Type {
  face: Face
  hyphenate: Hyphenate | null
  /** Only words that are wider than a line are broken by the language's patterns. */
  sparing: boolean
  /** Capitals as the book's language writes them. */
  upper(text: string): string
  /** The book's, by its tag. */
  language?: string
}

const MARK = '\u0001'
const SMALL = 0.8
/** No-break spaces hold a word together. */
const SPACE = /[^\S\u00a0\u202f\u2007]+/
const breaks = new WeakMap<Hyphenate, (letters: string) => number[]>()

export const measured = (type: Type, cut: Cut, t: string, sz: number): Piece => ({
  t,
  cut,
  w: type.face.width(cut, t) * sz,
})
export const wordOf = (pieces: Piece[]): Word => ({ pieces, w: pieces.reduce((sum, piece) => sum + piece.w, 0) })
export const spaceOf = (type: Type, sz: number) => type.face.width('regular', ' ') * sz
export const plainRun = (t: string): Run[] => [{ t, i: false, b: false }]
export const textOf = ({ pieces }: Word) => (pieces.length === 1 ? pieces[0]!.t : pieces.map(piece => piece.t).join(''))

const cutOf = ({ b, i }: Run): Cut => (b ? (i ? 'bolditalic' : 'bold') : i ? 'italic' : 'regular')

/** Capitals keep their size, everything else becomes a smaller capital. */
function smallCapitals(type: Type, cut: Cut, text: string, sz: number) {
  return (text.match(/\p{Lu}+|\P{Lu}+/gu) ?? []).map((stretch): Piece => {
    const own = /^\p{Lu}/u.test(stretch) ? sz : sz * SMALL
    return { ...measured(type, cut, type.upper(stretch), own), sz: own }
  })
}

/** By type, by dress, by what was typed: a book says the same words again and again, and each is made once. */
const vocabularies = new WeakMap<Type, Map<string, Map<string, Word>>>()

function vocabulary(type: Type, run: Run, sz: number) {
  const cut = cutOf(run)
  const dresses = kept(vocabularies, type, () => new Map<string, Map<string, Word>>())
  const known = kept(dresses, `${cut} ${sz} ${!!run.sc}`, () => new Map<string, Word>())
  const make = (typed: string) => {
    const text = type.face.clean(cut, typed)
    return wordOf(!text ? [] : run.sc ? smallCapitals(type, cut, text, sz) : [measured(type, cut, text, sz)])
  }
  return (typed: string) => kept(known, typed, make)
}

/** Equal words are one object, which nobody may change. */
export function wordsOf(type: Type, runs: Run[], sz: number): Word[] {
  const words: Word[] = []
  let open = false
  for (const run of runs) {
    const wordFor = vocabulary(type, run, sz)
    const text = withoutHoles(run.t, found => type.face.clean(cutOf(run), found))
    text.split(SPACE).forEach((typed, at) => {
      if (at > 0) open = false
      const word = wordFor(typed)
      if (!word.pieces.length) return
      words.push(open ? wordOf([...words.pop()!.pieces, ...word.pieces]) : word)
      open = true
    })
  }
  return words
}

/** The text of a word that may be broken inside; null for words in small capitals or in more than one cut. */
export function breakable({ pieces }: Word) {
  return pieces.length === 1 && pieces[0]!.sz === undefined ? pieces[0]! : null
}

/** A place inside a word where a line may end: after a dash, after a compound's own hyphen, or with a hyphen added. */
export interface Break {
  at: number
  kind: 'dash' | 'compound' | 'hyphen'
}

/** Dashes set close between words, with the quotation marks that may follow them. */
const DASH = /(?<=[\p{L}\p{N}.,!?…”’"'])[\u2014\u2013]+(?=[“‘"']*[\p{L}\p{N}])/gu
const OWN_HYPHEN = /(?<=\p{L})-(?=\p{L})/gu

/** Where a word may be broken, in order; by dictionary only where it has no hyphen of its own. */
export function breaksOf(type: Type, text: string, sparing = type.sparing): Break[] {
  if (!/[-\u2013\u2014]/.test(text)) {
    return sparing ? [] : dictionaryBreaks(type, text).map(at => ({ at, kind: 'hyphen' }))
  }
  const dashes = [...text.matchAll(DASH)].map(found => found.index + found[0].length)
  return [...dashes, text.length].flatMap((end, at) => {
    const start = dashes[at - 1] ?? 0
    const part = text.slice(start, end)
    const own = [...part.matchAll(OWN_HYPHEN)].map(found => found.index + 1)
    const places = own.length || sparing ? own : dictionaryBreaks(type, part)
    const kind = own.length ? 'compound' : 'hyphen'
    const inside = places.map((place): Break => ({ at: start + place, kind }))
    return end < text.length ? [...inside, { at: end, kind: 'dash' }] : inside
  })
}

/** A word of letters among marks; an elided article before it, as in "l’extraordinaire", counts as one of them. */
const BY_DICTIONARY = /^(\P{L}*(?:\p{L}{1,2}[’'])?)(\p{L}{6,80})\P{L}*$/u

/** Places where the language's patterns let a word be broken, two letters from its start and three from its end. */
function dictionaryBreaks({ hyphenate }: Type, text: string): number[] {
  if (!hyphenate) return []
  const [, lead = '', letters = ''] = BY_DICTIONARY.exec(text) ?? []
  if (!letters) return []
  const breaksIn = kept(breaks, hyphenate, () => remembering((word: string) => patternBreaks(hyphenate, word)))
  return breaksIn(letters).map(at => at + lead.length)
}

function patternBreaks(hyphenate: Hyphenate, letters: string) {
  const places: number[] = []
  try {
    let at = 0
    for (const part of hyphenate(letters, MARK).split(MARK).slice(0, -1)) {
      at += part.length
      if (at >= 2 && letters.length - at >= 3) places.push(at)
    }
  } catch {
    return []
  }
  return places
}

/** A word's head that fits the room left, its tail, and whether the line then ends inside a word. */
export function split(type: Type, word: Word, room: number, sz: number, sparing = type.sparing) {
  const piece = breakable(word)
  if (!piece) return null
  const places = breaksOf(type, piece.t, sparing).reverse()
  for (const { at, kind } of [
    ...places.filter(place => place.kind === 'dash'),
    ...places.filter(place => place.kind !== 'dash'),
  ]) {
    const head = measured(type, piece.cut, piece.t.slice(0, at) + (kind === 'hyphen' ? '-' : ''), sz)
    if (head.w > room) continue
    return {
      head: wordOf([head]),
      tail: wordOf([measured(type, piece.cut, piece.t.slice(at), sz)]),
      hyph: kind !== 'dash',
    }
  }
  return null
}

/** How far an unbreakable word may stand out past the line before it is cut: it would leave the page. */
const OVERHANG = 18

/** Whether a word is so long that it has to be cut to stay on the page. */
export const endless = (word: Word, width: number) => word.w > width + OVERHANG

/** Cuts an endless word, such as a pasted address, into lines: each ends at its last mark, or where it is full. */
export function chop(type: Type, word: Word, room: number, width: number, sz: number): Word[] {
  const letters = word.pieces.flatMap(piece =>
    Array.from(piece.t, t => ({ t, piece, w: type.face.width(piece.cut, t) * (piece.sz ?? sz) })),
  )
  const out: Word[] = []
  let from = 0
  let mark = 0
  let w = 0
  const cutAt = (to: number) => {
    const pieces: Piece[] = []
    for (let at = from; at < to; ) {
      const { piece } = letters[at]!
      let t = ''
      while (at < to && letters[at]!.piece === piece) t += letters[at++]!.t
      pieces.push({ ...piece, ...measured(type, piece.cut, t, piece.sz ?? sz) })
    }
    out.push(wordOf(pieces))
    from = to
  }
  for (let at = 0; at < letters.length; ) {
    const own = letters[at]!
    if (at > from && w + own.w > (out.length ? width : room)) {
      cutAt(mark - from > 0.6 * (at - from) ? mark : at)
      at = from
      w = 0
      continue
    }
    w += own.w
    at++
    if ('/.-_?&=,;:'.includes(own.t)) mark = at
  }
  cutAt(letters.length)
  return out
}

const TITLES = new Set([
  'Mr.',
  'Mrs.',
  'Ms.',
  'Dr.',
  'St.',
  'Mt.',
  'Capt.',
  'Lt.',
  'Sgt.',
  'Prof.',
  'M.',
  'MM.',
  'Mme',
  'Mlle',
])
/** 1 250 francs */
const THOUSANDS = /^\d{1,3}$/
const HUNDREDS = /^\d{3}(?!\d)/

/** A dash between two halves of a sentence stays with the first; one that opens a speech follows a full stop. */
const DASH_APART = /^[\u2013\u2014][.,;:!?]*$/

/** Two words that no line may part: a title and its name, a word and its number, a mark and its word. */
export function tied(word: string, next: string) {
  if (TITLES.has(word) || OPENING_MARKS.has(word)) return true
  if (THOUSANDS.test(word) && HUNDREDS.test(next)) return true
  if (/^[A-Za-z]/.test(next)) return false
  return (
    CLOSING_MARK.test(next) ||
    (DASH_APART.test(next) && /[\p{L}\p{N},]$/u.test(word)) ||
    (/^\d{1,3}[.,;:!?)”’"']*$/.test(next) && /\p{L}$/u.test(word))
  )
}

/** In print, a Polish or Czech line that ends in "w" or "a" is an error. */
export const holdsLetters = ({ language = '' }: Type) => /^(?:pl|cs)(?![a-z])/i.test(language)
export const isLetter = (word: string) => /^[^\p{L}\p{N}]*\p{L}$/u.test(word)

/** Lines filled one after another. `whole`: no word is broken that fits on a line of its own. */
export function linesOf(type: Type, runs: Run[], sz: number, width: number, indent = 0, whole = false): Line[] {
  const space = spaceOf(type, sz)
  const lines: Line[] = []
  let words: Word[] = []
  let w = 0
  const close = (hyph: boolean) => {
    if (words.length) lines.push({ words, w, hyph, last: false })
    words = []
    w = 0
  }
  const add = (word: Word) => {
    w += (words.length ? space : 0) + word.w
    words.push(word)
  }
  const queue = wordsOf(type, runs, sz).reverse()
  for (let word = queue.pop(); word; word = queue.pop()) {
    const room = (lines.length ? width : width - indent) - (words.length ? w + space : 0)
    if (word.w <= room) {
      add(word)
      continue
    }
    const isLong = word.w > width
    const within = (room: number) => split(type, word, room, sz, type.sparing && !isLong)
    const parts = room > 2.2 * sz && (isLong || !whole) ? within(room) : null
    if (parts) {
      add(parts.head)
      close(parts.hyph)
      queue.push(parts.tail)
      continue
    }
    const isCut = endless(word, width) && room > 0.3 * width && !(words.length && within(width))
    if (isCut) {
      const parts = chop(type, word, room, width, sz)
      queue.push(parts.pop()!)
      for (const part of parts) {
        add(part)
        close(false)
      }
      continue
    }
    if (!words.length) {
      add(word)
      continue
    }
    queue.push(word)
    // A row of nothing but such marks has to end somewhere.
    for (let n = 0; n < 4 && words.length > 1 && tied(textOf(words.at(-1)!), textOf(queue.at(-1)!)); n++) {
      const carried = words.pop()!
      w -= carried.w + space
      queue.push(carried)
    }
    close(false)
  }
  close(false)
  const last = lines.at(-1)
  if (last) last.last = true
  return lines
}

const widest = (type: Type, runs: Run[], sz: number) => Math.max(0, ...wordsOf(type, runs, sz).map(({ w }) => w))

/** For the title of a book: the longer the smaller, and somewhat smaller yet where that keeps its longest word whole. */
export function titleSize(type: Type, runs: Run[], width: number, least: number, most: number) {
  const length = runs.reduce((sum, { t }) => sum + t.length, 0)
  const usual = clamp((1.9 * width) / Math.max(8, length), least, most)
  const fits = width / (widest(type, runs, 1) || 1)
  return fits < 0.75 * usual ? usual : Math.min(usual, fits)
}

/**
 * Lines of near-equal length for titles and headings, with every word whole that there is room for. A long one may take
 * `most` of the page in place of the width.
 */
export function headLines(type: Type, runs: Run[], sz: number, width: number, most = width): Line[] {
  const longest = widest(type, runs, sz)
  const line = clamp(longest, width, most)
  const full = linesOf(type, runs, sz, line, 0, true)
  if (full.length < 2) return full
  let low = Math.min(line, Math.max(0.35 * line, longest))
  let high = line
  for (let step = 0; step < 14; step++) {
    const middle = (low + high) / 2
    if (linesOf(type, runs, sz, middle, 0, true).length > full.length) low = middle
    else high = middle
  }
  return linesOf(type, runs, sz, high, 0, true)
}

/** The space between a line's words: stretched to the margin on a justified line, as far as it still looks right. */
export function gapOf(type: Type, line: Line, width: number, sz: number, justify: boolean) {
  const space = spaceOf(type, sz)
  const gaps = line.words.length - 1
  if (!justify || line.last || gaps < 1) return space
  const gap = (width - line.w) / gaps + space
  return gap > 0 && gap <= space * (gaps >= 4 ? 4 : 2.6) ? gap : space
}
