import { readFile } from 'node:fs/promises'
import type { Font } from '@pdf-lib/fontkit'
import { ownFile } from '../../../common/places.ts'
import { fontkit } from './font-reader.ts'
import { settable } from './missing.ts'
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

function reader(bytes: Uint8Array) {
  const font: Font = fontkit.create(bytes)
  const known = new Map<string, boolean>()
  const shaped = new Map<string, Shaped>()
  const cleaned = new Map<string, string>()
  const shape = shaper(font)

  function has(char: string) {
    let found = known.get(char)
    if (found === undefined) {
      found = font.hasGlyphForCodePoint(char.codePointAt(0)!)
      known.set(char, found)
    }
    return found
  }

  return {
    clean(text: string) {
      let out = cleaned.get(text)
      if (out === undefined) {
        out = [...settable(text)].filter(has).join('')
        cleaned.set(text, out)
      }
      return out
    },
    shape(text: string) {
      let out = shaped.get(text)
      if (!out) {
        out = shape(text)
        shaped.set(text, out)
      }
      return out
    },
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
  const width = (cut: Cut, text: string): number =>
    text.length > LONGEST ? [...text].reduce((sum, char) => sum + shape(cut, char).w, 0) : shape(cut, text).w
  return {
    files,
    clean: (cut, text) => readers.get(cut)!.clean(text),
    shape,
    width,
  }
}
