import { escapePattern } from '../../../common/text.ts'

/** Scripts that put no blanks between words, or, as Korean, none between a name and its particle. */
const JOINED = ['Han', 'Hiragana', 'Katakana', 'Hangul', 'Thai', 'Lao', 'Khmer', 'Myanmar']
  .map(name => `\\p{Script=${name}}`)
  .join('')
const isJoined = new RegExp(`[${JOINED}]`, 'u')
const isKatakana = /[\p{Script=Katakana}ー]/u
const isHangul = /\p{Script=Hangul}/u

/**
 * What may not stand beside a word, on the side of this letter of it. Where no blank parts two words, another letter may:
 * only a word in katakana ends where these do, and a single Chinese character beside others is part of a longer word.
 */
function besides(letter: string, word: string, isEnd: boolean) {
  if (isKatakana.test(letter)) return isKatakana.source
  if (isHangul.test(letter) && !isEnd) return isHangul.source
  if (isJoined.test(letter)) return letter === word ? String.raw`\p{Script=Han}` : ''
  return String.raw`(?![${JOINED}ー])[\p{L}\p{N}]`
}

/** Matches any of the texts where they are whole words, in any script, with either apostrophe. */
export function wholeWords(texts: readonly string[], flags: 'u' | 'iu' | 'gu' | 'giu') {
  // A place is looked at once for all words that may not have the same beside them: there may be hundreds.
  const alike = new Map<string, string[]>()
  for (const text of texts) {
    if (!text) continue
    const letters = [...text]
    const [before, after] = [besides(letters[0], text, false), besides(letters[letters.length - 1], text, true)]
    const place = `${before && `(?<!${before})`}(?:WORDS)${after && `(?!${after})`}`
    alike.set(place, [...(alike.get(place) ?? []), escapePattern(text).replace(/['’]/g, "['’]")])
  }
  const patterns = Array.from(alike, ([place, words]) => place.replace('WORDS', () => words.join('|')))
  return new RegExp(patterns.join('|'), flags)
}
