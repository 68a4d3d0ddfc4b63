// What a rule needs to know of a text in whatever script it is written.

/** Letters of the scripts that put no blanks between words: from Thai to Khmer, Japanese, Chinese. */
export const UNSPACED =
  /[\u0e01-\u0e30\u0e40-\u0e46\u0e81-\u0eae\u0ec0-\u0ec6\u0f40-\u0f6c\u1000-\u102a\u1780-\u17b3\u3005-\u3007\u3041-\u3096\u30a1-\u30fa\u30fc\u3400-\u4dbf\u4e00-\u9fff\uf900-\ufaff\uff66-\uff9d]|[\ud840-\ud8bf][\udc00-\udfff]/g
const OTHER_WORD = /[\p{L}\p{N}][\p{L}\p{M}\p{N}'’-]*/gu

/** Beyond ASCII's. */
const WIDE_BLANK = /[^\S\0-\x7f]/

/** Letter by letter: books are counted again and again, and to match each word takes five times as long. */
function countRuns(text: string) {
  let count = 0
  let wasBlank = true
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    const isBlank = code <= 0x7f ? code === 0x20 || (code >= 9 && code <= 13) : WIDE_BLANK.test(text[at]!)
    if (wasBlank && !isBlank) count++
    wasBlank = isBlank
  }
  return count
}

/**
 * Words are runs between blanks, or what `word` matches; where a script has no blanks, two letters count as one.
 */
export function countWords(text: string, word?: RegExp) {
  if (text.search(UNSPACED) < 0) return word ? (text.match(word)?.length ?? 0) : countRuns(text)
  const runs = text.match(/\S+/g) ?? []
  return runs.reduce((count, run) => {
    const letters = run.match(UNSPACED)?.length
    if (!letters) return count + 1
    return count + Math.ceil(letters / 2) + (run.replace(UNSPACED, ' ').match(OTHER_WORD)?.length ?? 0)
  }, 0)
}

/** The marks that end a sentence, for use inside the `[…]` of a pattern. */
export const SENTENCE_ENDS = '.!?…‥。．！？｡\u037e؟۔।॥።։။៕'
/** What may follow such a mark and still belongs to its sentence, for the same use. */
export const CLOSING_MARKS = '"\'”’»«›‹“」』】〉》）)\\]'

/** What opens speech, for the same use. A German one is „so“ or »so«, a Swedish one ”so”. */
export const OPENING_MARKS = '"\'“”‘„‚«»‹›「『'

// A Greek question ends with the sign that is a semicolon elsewhere.
const ENDED = new RegExp(`(?:[${SENTENCE_ENDS}]|(?<=\\p{Script=Greek});)[${CLOSING_MARKS}\\s⁰¹²³⁴-⁹]*$`, 'u')

/** Whether its last mark, quotation marks, brackets and a note's raised number aside, is one that ends a sentence. */
export const endsSentence = (text: string) => ENDED.test(text.slice(-20))

/** Whether it begins with a capital, quotation marks and the like not counted. Many scripts have none. */
export const beginsLarge = (text: string) => /^[^\p{L}\p{N}]*[\p{Lu}\p{Lt}]/u.test(text)

/** Whether it is all in capitals: never so in a script that has none. */
export const inCapitals = (text: string) => /\p{Lu}/u.test(text) && !/\p{Ll}/u.test(text)

/** Chinese, Japanese and Korean letters fill a square, and so reach above those that a Latin typeface makes room for. */
export const hasSquareLetters = (text: string) =>
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u.test(text)

const SQUARE = String.raw`\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\u3001-\u303f\u30fc\uff01-\uff9f`
const ENDS_SQUARE = new RegExp(`[${SQUARE}][…—―”’"']*$`, 'u')
const BEGINS_SQUARE = new RegExp(`^[…—―“‘"']*[${SQUARE}]`, 'u')
const ENDS_IN_SQUARE_MARK = /[\u3001-\u3003\u3008-\u3011\uff01-\uff0f\uff1a-\uff1f][…—―”’"']*$/

/** What stands between two pieces of running text that are joined: Chinese and Japanese have no blanks. */
export function blankBetween(before: string, after: string) {
  const end = before.slice(-12)
  return ENDS_IN_SQUARE_MARK.test(end) || (ENDS_SQUARE.test(end) && BEGINS_SQUARE.test(after.slice(0, 12))) ? '' : ' '
}

/** The mark of Hebrew short forms, as in ד"ר: typed as a quotation mark, and none. That of ב"הארץ" opens a quote. */
export const SHORT_FORM_MARK =
  /(?<=\p{Script=Hebrew})["״”](?=\p{Script=Hebrew}(?:(?:ית|ים|ות|י)(?!["״”\p{Script=Hebrew}])|(?!\p{Script=Hebrew})))/gu

const RIGHT_TO_LEFT =
  /^[\p{Script=Hebrew}\p{Script=Arabic}\p{Script=Syriac}\p{Script=Thaana}\p{Script=Nko}\p{Script=Adlam}]/u
const ALL_FROM_RIGHT = new RegExp(RIGHT_TO_LEFT.source.slice(1), 'gu')

/** Where a text runs, by its first letter; 'ltr' when it has none. */
export const directionOf = (text: string): 'ltr' | 'rtl' =>
  RIGHT_TO_LEFT.test(/\p{L}/u.exec(text)?.[0] ?? '') ? 'rtl' : 'ltr'

/** Whether most of a text's letters run from right to left, as in an Arabic story among French ones. */
export function runsFromRight(text: string) {
  const count = text.match(ALL_FROM_RIGHT)?.length ?? 0
  return count > 0 && count * 2 > (text.match(/\p{L}/gu)?.length ?? 0)
}

const FROM_THE_RIGHT = new Set(['ar', 'he', 'iw', 'fa', 'ur', 'yi', 'ps', 'sd', 'ug', 'ckb', 'dv', 'syr'])

/**
 * Whether a language, by its tag, is written from right to left. Its books turn their pages the other way: the spine is
 * on the right of the front cover.
 */
export const isRtl = (tag = '') => FROM_THE_RIGHT.has(tag.split('-')[0].toLowerCase())

/**
 * In capitals as the language writes them; `language` is a tag such as "tr". Greek loses its accents whichever is
 * given, and a text in another script is left as any language has it.
 */
export const upperIn = (text: string, language = '') =>
  text.toLocaleUpperCase(/^(?:tr|az|lt)(?![a-z])/i.exec(language)?.[0] ?? 'el')
