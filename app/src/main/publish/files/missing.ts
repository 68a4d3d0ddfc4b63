import type { Font } from '@pdf-lib/fontkit'

/** Characters that draw nothing: they neither count as letters nor are looked for in a face. */
const UNSEEN = /[\s\u200b-\u200f\u2060]|[\ufe00-\ufe0f]/

/** Marks for a program rather than a reader, such as soft hyphens and turns of direction; line ends and tabs stay. */
const SILENT = /\p{Cf}|[\ufe00-\ufe0f]|(?!\s)\p{Cc}/gu

/** The text in the form a face is asked for: letters composed, silent marks gone, no-break hyphens as hyphens. */
export const settable = (text: string) => text.normalize('NFC').replace(SILENT, '').replaceAll('\u2011', '\u2010')

const PICTURES = /\s+(?:\p{Extended_Pictographic}|\p{Emoji_Modifier}|[\u200d\ufe0f])+(?=[\s.,:;!?…)\]”’»])/gu

/** Pictures that a face lacks take the blank before them along: "Salt 🌊: A Novel" is set as "Salt: A Novel". */
export const withoutHoles = (text: string, clean: (text: string) => string) =>
  text.replace(PICTURES, found => (clean(found).trim() ? found : ''))

/** How often each character occurs, in the order they are met. */
function countsOf(text: string) {
  const counts = new Uint32Array(0x110000)
  const met: number[] = []
  for (let at = 0; at < text.length; at++) {
    const code = text.codePointAt(at)!
    if (code > 0xffff) at++
    if (!counts[code]++) met.push(code)
  }
  return met.map((code): [string, number] => [String.fromCodePoint(code), counts[code]])
}

/** Which characters of a text a face has no glyph for, each time they occur; `chars` names the first twelve. */
export function missingLetters(fonts: { create(bytes: Uint8Array): Font }, bytes: Uint8Array, text: string) {
  let font: Font
  try {
    font = fonts.create(bytes)
  } catch {
    return { count: 0, letters: 0, chars: [] as string[] }
  }
  const counts = countsOf(text).filter(([char]) => !UNSEEN.test(char))
  const missing = counts.filter(([char]) => !font.hasGlyphForCodePoint(char.codePointAt(0)!))
  const sum = (all: [string, number][]) => all.reduce((total, [, count]) => total + count, 0)
  return { count: sum(missing), letters: sum(counts), chars: missing.slice(0, 12).map(([char]) => char) }
}
