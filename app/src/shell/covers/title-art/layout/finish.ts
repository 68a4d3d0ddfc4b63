// The eye's corrections. A look's tables give every book the same sizes; here the words that a book really has are given
// weight, room and the width of the cover, before any change that was asked for.

import type { Composition, Format, Part, Words } from '../record.ts'
import { textOf } from './title-words.ts'

const FINE = ['subtitle', 'series', 'tagline', 'narrator']
export const isFine = ({ role }: Pick<Part, 'role'>) => FINE.includes(role)

/** Least letter size of small words, in cover widths: about 15 points on a printed book. */
const FINE_SIZE = 0.035
/** One family's letters are smaller than their size. */
const leastSize = ({ font }: Part) => (font.startsWith('Cormorant') ? 1.15 : 1) * FINE_SIZE

/** About how wide a line comes out, in cover widths. Nothing is shaped yet. */
const widthOf = (text: string, { upper }: Part, size: number, tracking: number) =>
  text.length * size * ((upper ? 0.64 : 0.5) + tracking)

/** Letter spacing is a luxury: a long line gives it up before it gets smaller. */
function closedUp(part: Part, text: string, size: number, most: number) {
  const spare = (most - widthOf(text, part, size, 0)) / (text.length * size)
  return Math.min(part.tracking, Math.max(0.04, spare))
}

function readable(part: Part, text: string): Part {
  if (isFine(part)) {
    const size = Math.max(part.size, leastSize(part))
    return { ...part, size, weight: Math.max(part.weight, 600), tracking: closedUp(part, text, size, 0.78) }
  }
  if (part.role !== 'author' || part.fitW) return part
  return { ...part, weight: Math.max(part.weight, 600), tracking: closedUp(part, text, 0.07, 0.8) }
}

/** A title keeps its edges on the cover, and a long line its size rather than its letter spacing. */
function titleLine(part: Part, grown: number): Part {
  const size = isBig(part) ? part.size * grown : Math.min(part.size * grown, Math.max(part.size, 0.079))
  const edges = part.style.strokes.reduce((sum, { w }) => sum + 2 * w * size, 0)
  const maxW = Math.min(part.maxW, 0.93 - edges)
  const long = widthOf(part.text, part, size, part.tracking) > maxW
  return { ...part, size, maxW, tracking: long ? Math.min(part.tracking, 0.02) : part.tracking }
}

const isBig = ({ role, size }: Part) => role === 'title' && size >= 0.08

/** How much a title of short lines may grow, by its number of lines. */
const GROWTH: Record<Format, number[]> = { book: [2.2, 1.4, 1.25], square: [1.6, 1, 1] }

/** Four letters want to be bigger than fourteen. */
function growth(items: Part[], fmt: Format) {
  const lines = items.filter(part => isBig(part) && part.group && !part.fitW)
  const widest = Math.max(...lines.map(part => widthOf(part.text, part, part.size, part.tracking)))
  const most = GROWTH[fmt][Math.min(lines.length, 3) - 1] ?? 1
  return Math.max(1, Math.min(most, 0.74 / widest))
}

/** The one line of a title may be as big as its width allows. */
const alone = (part: Part): Part => ({ ...part, maxSize: 1.6 * (part.maxSize ?? part.size) })

/** Room between two neighbours in a stack, in cover widths. */
function room(above: Part, part: Part) {
  const [first, second] = [above.role, part.role]
  if (part.gap < 0 || part.badge) return part.gap
  // An ornament may hold on to the title; small words it would touch with its points and its shadow.
  if (first === 'ornament' || second === 'ornament') return first === 'title' || second === 'title' ? part.gap : 0.034
  if (first === 'title' && second === 'title') {
    // Lines without edges stand as close as their capitals: they need the air that edges give to others.
    if (!part.style.strokes.length) return 0.17 * part.size
    return above.ornament || part.ornament ? 0.016 : part.gap
  }
  if (first === 'title') return second === 'subtitle' ? 0.034 : 0.065
  return second === 'title' ? 0.032 : 0.029
}

function finished(part: Part, text: string, grown: number, single: boolean) {
  if (part.role !== 'title') return readable(part, text)
  if (part.fitW) return single ? alone(part) : part
  return part.group ? titleLine(part, grown) : part
}

export function finish(items: Part[], words: Words, fmt: Format): Composition['items'] {
  const grown = growth(items, fmt)
  const single = items.filter(part => part.role === 'title').length === 1
  const above = new Map<string, Part>()
  return items.map(given => {
    const part = finished(given, textOf(words, given), grown, single)
    const before = above.get(part.group)
    if (part.group && before) part.gap = Math.max(part.gap, room(before, part))
    above.set(part.group, part)
    return part
  })
}
