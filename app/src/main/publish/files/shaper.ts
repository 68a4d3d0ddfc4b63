// Kerning and ligatures. The font's tables are slow to ask and a novel has some 30,000 different words and syllables,
// so a word of plain letters is put together from its pairs, and the tables are asked once for each pair.

import type { Font } from '@pdf-lib/fontkit'
import { remembering } from './kept.ts'

/** A text as one cut sets it, at size 1. */
export interface Shaped {
  w: number
  /** For each glyph, how far the pen is pulled back before and after it, in thousandths of the size. */
  pull: readonly (readonly [before: number, after: number])[]
  /** The characters of each glyph, where each is the glyph that they give by themselves. */
  letters?: readonly string[]
}

/** Characters whose form and place depend on their next neighbour alone, in the typeface that is shipped: its test tries them. */
export const PAIRED = /^[A-Za-z0-9.,;:!?“”‘’"'()—–-]*$/

/** The whole text through the font's tables. */
export function shapeWhole(font: Font, text: string): Shaped {
  const scale = 1000 / font.unitsPerEm
  const { glyphs, positions } = font.layout(text)
  let w = 0
  const pull = glyphs.map((glyph, at) => {
    const { xAdvance, xOffset } = positions[at]!
    w += xAdvance
    return [-xOffset * scale, (glyph.advanceWidth - xAdvance + xOffset) * scale] as const
  })
  return { w: w / font.unitsPerEm, pull }
}

/** One glyph, and what is known of it before each other one. */
interface Letter {
  text: string
  id: number
  advance: number
  /** By the next character: the ligature that the two make, or null. */
  joins: (char: string) => Letter | null
  /** By the next glyph, or none: how this one is set; null where the two do more than kern. */
  before: (next: Letter | null) => { advance: number; pull: Shaped['pull'][number] } | null
}

export function shaper(font: Font) {
  const scale = 1000 / font.unitsPerEm
  const layOut = remembering((text: string) => font.layout(text))
  const letterOf = remembering(askLetter)

  /** Null where the text is more than one glyph. */
  function askLetter(text: string): Letter | null {
    const [glyph, more] = layOut(text).glyphs
    if (!glyph || more) return null
    const letter: Letter = {
      text,
      id: glyph.id,
      advance: glyph.advanceWidth,
      joins: remembering(char => letterOf(text + char)),
      before: remembering(next => askPair(letter, next)),
    }
    return letter
  }

  function askPair(first: Letter, next: Letter | null) {
    const own = next ? [first, next] : [first]
    const { glyphs, positions } = layOut(first.text + (next?.text ?? ''))
    const untouched = own.every(({ id }, at) => glyphs[at]?.id === id && !positions[at]!.xOffset)
    if (glyphs.length !== own.length || !untouched || (next && positions[1]!.xAdvance !== next.advance)) return null
    const advance = positions[0]!.xAdvance
    return { advance, pull: [0, (first.advance - advance) * scale] as const }
  }

  function lettersOf(text: string) {
    const out: Letter[] = []
    for (const char of text) {
      const joined = out.at(-1)?.joins(char)
      const letter = joined ?? letterOf(char)
      if (!letter) return null
      out[joined ? out.length - 1 : out.length] = letter
    }
    return out
  }

  return (text: string): Shaped => {
    const row = PAIRED.test(text) && lettersOf(text)
    if (!row) return shapeWhole(font, text)
    const pull: Shaped['pull'][number][] = []
    let w = 0
    for (let at = 0; at < row.length; at++) {
      const pair = row[at]!.before(row.at(at + 1) ?? null)
      if (!pair) return shapeWhole(font, text)
      w += pair.advance
      pull.push(pair.pull)
    }
    return { w: w / font.unitsPerEm, pull, letters: row.map(letter => letter.text) }
  }
}
