// A long subtitle stands on several lines: on one it would be a hair's breadth high. It was shaped as one line, and is
// cut at its blanks.

import type { Glyph, GlyphShape } from '../../../../main/covers/glyphs.ts'
import type { Format, Part } from '../record.ts'
import { REF } from '../tables.ts'

/** Beyond that the letters get smaller: on a square more lines would take the title's room. */
const MOST_LINES: Record<Format, number> = { book: 6, square: 3 }
/** Words on a diagonal have a place of their own, and others close below it. */
const MOST_ALONE = 3
/** How much too wide a line may be and still be better off smaller than broken. */
const NEARLY = 1.15
/** From one line to the next, in letter sizes. */
const leadingOf = ({ upper }: Pick<Part, 'upper'>) => (upper ? 1.2 : 1.25)

/** A shape whose letters may stand in several lines. */
export interface Lettered extends GlyphShape {
  glyphs: (Glyph & { y?: number })[]
}

type Line = readonly Glyph[]

const startOf = (line: Line) => line[0]!.x
const widthOf = (line: Line) => line.at(-1)!.x + line.at(-1)!.w - startOf(line)

/** What is drawn between one blank and the next. */
function wordsIn(glyphs: Line) {
  const words: Glyph[][] = [[]]
  for (const glyph of glyphs) {
    if (glyph.d) words.at(-1)!.push(glyph)
    else words.push([])
  }
  return words.filter(word => word.length)
}

function brokenAt(most: number, words: readonly Line[]) {
  const lines: Line[] = []
  for (const word of words) {
    const longer = [...(lines.at(-1) ?? []), ...word]
    if (lines.length && widthOf(longer) <= most) lines[lines.length - 1] = longer
    else lines.push(word)
  }
  return lines
}

/** As few lines as there is room for, and those about as long as each other. */
function evenLines(words: readonly Line[], most: number, mostLines: number) {
  const count = Math.min(mostLines, brokenAt(most, words).length)
  const whole = widthOf(words.flat())
  let [low, high] = [whole / count / 2, whole]
  while (high - low > 0.01 * REF) {
    const middle = (low + high) / 2
    if (brokenAt(middle, words).length > count) low = middle
    else high = middle
  }
  return brokenAt(high, words)
}

/** The shape as it is when it fits on one line, or nearly does. */
export function onLines(shape: GlyphShape, part: Part, fmt: Format): Lettered {
  const most = ((part.maxW || 0.9) / part.size) * REF
  if (shape.width <= NEARLY * most) return shape
  const words = wordsIn(shape.glyphs)
  if (words.length < 2) return shape
  const lines = evenLines(words, most, part.group ? MOST_LINES[fmt] : MOST_ALONE)
  const width = Math.max(...lines.map(widthOf))
  const share = { left: 0, center: 0.5, right: 1 }[part.align]
  const glyphs = lines.flatMap((line, i) => {
    const x = share * (width - widthOf(line)) - startOf(line)
    return line.map(glyph => ({ ...glyph, x: glyph.x + x, y: i * leadingOf(part) * REF }))
  })
  return { ...shape, glyphs, width }
}
