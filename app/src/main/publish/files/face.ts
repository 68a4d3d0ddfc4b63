import { readFile } from 'node:fs/promises'
import type { Font } from '@pdf-lib/fontkit'
import { ownFile } from '../../../common/places.ts'
import { remembering } from './kept.ts'
import { settable, standIn } from './missing.ts'
import { fontkit } from './pdf-libraries.ts'
import { type Shaped, shaper } from './shaper.ts'

export const CUTS = ['regular', 'italic', 'bold', 'bolditalic'] as const
export type Cut = (typeof CUTS)[number]

/** The print typeface, measured and ready to embed. */
export interface Face {
  files: Record<Cut, Uint8Array>
  /** The text as it can be set: composed letters, without what the cut has no glyph for. */
  clean(cut: Cut, text: string): string
  shape(cut: Cut, text: string): Shaped
  width(cut: Cut, text: string): number
}

/** Longer texts are not shaped as one. */
const LONGEST = 400
/** Most words: every cut has their letters, and there is nothing to compose. */
const PLAIN = /^[ -~“”‘’]*$/

function reader(bytes: Uint8Array) {
  const font: Font = fontkit.create(bytes)
  const shape = shaper(font)
  const has = remembering((char: string) => font.hasGlyphForCodePoint(char.codePointAt(0)!))
  const set = (char: string) => (has(char) ? char : standIn(char, has))
  const cleaned = remembering((text: string) => [...settable(text)].map(set).join(''))
  return {
    clean: (text: string) => (PLAIN.test(text) ? text : cleaned(text)),
    shape,
    // Only the width is kept: most of what is measured is a syllable that is never drawn.
    width: remembering((text: string) => shape(text).w),
  }
}

/** Reads the four cuts; measurements are kept for as long as the face is. */
export async function loadFace(): Promise<Face> {
  const read = (cut: Cut) => readFile(ownFile(`print-fonts/source-serif-4-${cut}.ttf`))
  const [regular, italic, bold, bolditalic] = await Promise.all([
    read('regular'),
    read('italic'),
    read('bold'),
    read('bolditalic'),
  ])
  const files = { regular, italic, bold, bolditalic }
  const readers = new Map(CUTS.map(cut => [cut, reader(files[cut])]))
  const shape = (cut: Cut, text: string) => readers.get(cut)!.shape(text)
  // An endless word is cut before it is drawn: until then the sum of its letters will do.
  function width(cut: Cut, text: string) {
    const { width } = readers.get(cut)!
    return text.length > LONGEST ? [...text].reduce((sum, char) => sum + width(char), 0) : width(text)
  }
  return {
    files,
    clean: (cut, text) => readers.get(cut)!.clean(text),
    shape,
    width,
  }
}
