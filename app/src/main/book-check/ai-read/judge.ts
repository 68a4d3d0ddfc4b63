// Whether a sentence that the AI wrote is whole, and may be offered in place of the book's.

import { lev } from '../../book-rules/lev.ts'
import { isSpeech } from '../../book-rules/speech.ts'
import { saysTheSame } from './asides.ts'
import { bannedIn, squash, toks, type Vocabulary } from './compare-words.ts'

const SCRIPTS = [
  /\p{sc=Latin}/u,
  /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}]/u,
  /\p{sc=Cyrillic}/u,
  /[\p{sc=Arabic}\p{sc=Hebrew}]/u,
  /[^\s\p{P}\p{S}\p{N}\p{sc=Latin}\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}\p{sc=Cyrillic}\p{sc=Arabic}\p{sc=Hebrew}]/u,
]

/**
 * Wrong in the AI's sentence unless the book's has it too: letters, an aside, "brown → grey", an ellipsis, a word come apart,
 * more behind a dash.
 */
const ONLY_IF_THERE = [...SCRIPTS, /[[(（［【]/, /[\p{Sm}/]/u, /\.\.\.|…/, /\p{L}(?: -|- )\p{L}/u, /[.!?।] [-–—]/]

const MARKUP = /\*\*|^#|\[\d+\]|^(?:QUOTE|FIX|WHY):/m

/** A long word that is nearly one of the book's sentence. */
function garbles(sentence: string, written: string, vocabulary?: Vocabulary) {
  const longWords = (text: string) => [...new Set(toks(text))].filter(word => word.length >= 5)
  const ours = longWords(sentence)
  const isSlip = (word: string, own: string) => {
    const limit = word.length >= 8 ? 3 : 2
    return !!vocabulary && !vocabulary.has(word) && own.startsWith(word.slice(0, 3)) && lev(word, own, limit) <= limit
  }
  const isBadCopy = (word: string, own: string) =>
    !own.startsWith(word) && !word.startsWith(own) && own.endsWith(word.slice(-3)) && lev(word, own, 2) <= 2
  return longWords(written).some(
    word => !ours.includes(word) && ours.some(own => isSlip(word, own) || isBadCopy(word, own)),
  )
}

function endsOtherwise(sentence: string, written: string) {
  const marks = [sentence, written].map(text => text.trim().slice(-1))
  if (!marks.every(mark => /[.!?…)]/.test(mark))) return false
  return marks.filter(mark => /[.!?]/.test(mark)).length === 1
}

export const sane = (sentence: string, written: string, vocabulary?: Vocabulary) =>
  !ONLY_IF_THERE.some(pattern => pattern.test(written) && !pattern.test(sentence)) &&
  saysTheSame(sentence, written) &&
  !MARKUP.test(written) &&
  !garbles(sentence, written, vocabulary) &&
  !endsOtherwise(sentence, written)

/** Inside a sentence: its first word has a capital whatever it is. */
const NAME_RE = /(?<=[\p{Ll},;:] )(\p{Lu}\p{Ll}+)(?:\s\p{Lu}\p{Ll}+)?/gu

const count = (text: string, marks: RegExp) => text.match(marks)?.length ?? 0

/** A remark that quotes a word has as many marks as somebody's speech, but not at its start. */
const opensAndCounts = (line: string) => `${isSpeech(line)} ${count(line, /["“”„«»「」]/g)}`

const marksPair = (line: string) =>
  /["“”]/.test(line) && count(line, /"/g) % 2 === 0 && count(line, /“/g) === count(line, /”/g)

/** `note` is what the AI was told to do with the sentence, `kind` the finding's. */
export function goodLine(sentence: string, written: string, note: string, vocabulary?: Vocabulary, kind = '') {
  const line = written.trim()
  if (line.length < 8 || line.length > 1.6 * sentence.length + 30 || line.length < 0.35 * sentence.length) return false
  if (squash(line) === squash(sentence) || !sane(sentence, line, vocabulary)) return false
  if (kind === 'quotes' ? !marksPair(line) : opensAndCounts(line) !== opensAndCounts(sentence)) return false
  if ([...sentence.matchAll(NAME_RE)].some(([, name]) => !line.includes(name))) return false
  const banned = bannedIn(sentence)
  if (bannedIn(line).some(word => !banned.includes(word))) return false
  const unwanted = /without “([^”]+)”/.exec(note)?.[1]
  return !unwanted || !squash(line).toLowerCase().includes(squash(unwanted).toLowerCase())
}
