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

const GREEK_ACCENT = /[\u0300\u0301\u0342]/

/**
 * A letter that stands in for one whose marks a face lacks, else ''. Classical Greek is set as modern Greek is: ἡ as η,
 * ῆ as ή. A word may lose a mark, but no letter.
 */
export function standIn(char: string, has: (char: string) => boolean) {
  const [letter, ...marks] = char.normalize('NFD')
  // Without its stroke, ≮ would say <.
  if (!marks.length || !/\p{L}/u.test(letter)) return ''
  const accented = /\p{Script=Greek}/u.test(letter) && GREEK_ACCENT.test(marks.join(''))
  return [...(accented ? [`${letter}\u0301`.normalize('NFC')] : []), letter].find(has) ?? ''
}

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

/**
 * Which characters of a text a face has no glyph for, each time they occur; `chars` names the first twelve, with what stands
 * in for them. Those leave no gap and are not counted.
 */
export function missingLetters(fonts: { create(bytes: Uint8Array): Font }, bytes: Uint8Array, text: string) {
  let font: Font
  try {
    font = fonts.create(bytes)
  } catch {
    return { count: 0, letters: 0, chars: [] as string[] }
  }
  const has = (char: string) => font.hasGlyphForCodePoint(char.codePointAt(0)!)
  const counts = countsOf(text).filter(([char]) => !UNSEEN.test(char))
  const missing = counts.filter(([char]) => !has(char))
  const sum = (all: [string, number][]) => all.reduce((total, [, count]) => total + count, 0)
  const gone = missing.filter(([char]) => !standIn(char, has))
  const changed = missing.flatMap(([char]) => {
    const other = standIn(char, has)
    return other ? [`${char} (set as ${other})`] : []
  })
  return {
    count: sum(gone),
    letters: sum(counts),
    // What is gone altogether must not be crowded out by what lost a mark.
    chars: [...gone.map(([char]) => char), ...changed].slice(0, 12),
  }
}
