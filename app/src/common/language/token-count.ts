// What a text costs a writer to read. Vocabularies are made for English first: other languages take more of one.

/** Tokens of a character, up to this code. Measured with the vocabulary of a common writer, on the careful side. */
const COST: readonly (readonly [to: number, tokens: number])[] = [
  [0x0530, 0.55], // Greek, Cyrillic
  [0x0590, 0.9], // Armenian
  [0x0600, 0.45], // Hebrew
  [0x0780, 0.4], // Arabic
  [0x0e00, 0.9], // the scripts of India
  [0x0e80, 0.6], // Thai
  [0x1e00, 0.9], // Lao, Tibetan, Burmese, Georgian, Khmer
  [0x2000, 3], // Greek with its old accents, which also break up the words around them
  [0x3040, 0.7],
  [0x3100, 1.4], // Japanese kana
  [0xa000, 0.7], // Chinese characters
  [0xd800, 0.9], // Korean
  [0x10000, 1.5], // pairs that make up one character, such as an emoji
]

/** Characters of a token. Without marks: English, or another language that is written in Latin letters. */
const LATIN = { english: 3.6, other: 2.7 }
/** Letters with marks in a hundred, from which a text is no English one with a few borrowed words. */
const OTHER_FROM = 0.8

const isPlain = (code: number) => code < 0x80 || (code >= 0x2000 && code < 0x2c00)
const isMarked = (code: number) => code < 0x250 || (code >= 0x1e00 && code < 0x1f00)

/** An estimate; a part of one. */
export function tokensIn(text: string) {
  let plain = 0
  let marked = 0
  let tokens = 0
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    if (isPlain(code)) plain++
    else if (isMarked(code)) marked++
    else tokens += COST.find(([to]) => code < to)![1]
  }
  const isOther = marked * 100 >= (plain + marked) * OTHER_FROM
  return tokens + marked + plain / (isOther && marked ? LATIN.other : LATIN.english)
}

/** How many characters an English text that costs as much would have, for limits that were set in those. */
export const asInEnglish = (text: string) => tokensIn(text) * LATIN.english
