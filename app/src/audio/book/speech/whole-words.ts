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

function whole(word: string) {
  const letters = [...word]
  const [before, after] = [besides(letters[0], word, false), besides(letters[letters.length - 1], word, true)]
  return `${before && `(?<!${before})`}${escapePattern(word)}${after && `(?!${after})`}`
}

/** Matches any of the texts, as typed, where they are whole words, in any script. */
export const wholeWords = (texts: readonly string[], flags: 'u' | 'iu' | 'gu' | 'giu') =>
  new RegExp(texts.flatMap(text => (text ? whole(text) : [])).join('|'), flags)
