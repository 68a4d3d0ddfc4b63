import { CLOSING_MARKS, endsSentence, OPENING_MARKS, SENTENCE_ENDS } from '../../common/language/every-script.ts'
import { firstAbove } from './stretches.ts'
import { lineEnd, lineStart, type Piece } from './text.ts'

export interface Sentence extends Piece {
  end: number
}

const OPENERS = `${OPENING_MARKS}(（¿¡*–—`
const CLOSED = `[${CLOSING_MARKS}*]*(?:[ \\u00a0\\u202f]»)?`

/**
 * Where a sentence ends: at its line's end, or at an end mark before blanks and what can begin a sentence. Chinese and
 * Japanese put no blank there, and a speech may run on into “と言った”.
 */
const BOUNDARY = new RegExp(
  [
    '\\n',
    `([${SENTENCE_ENDS}]${CLOSED})[^\\S\\n]+(?=[${OPENERS}]{0,3}[\\p{Lu}\\p{Lt}\\p{Lo}\\p{Nd}])`,
    `([。．！？｡](?:[」』】》）”’]+(?=[「『（“‘]))?)(?![${CLOSING_MARKS}${SENTENCE_ENDS}])`,
  ].join('|'),
  'gu',
)

/** A title or an initial: its full stop leads to a name. */
const SHORT_FORM =
  /(?<![\p{L}'’])(?:Mrs?|Ms|Mx|Messrs|Mmes?|Mlle|Dr|Prof|Rev|Fr|St|Ste|Mt|Hon|Capt|Cpt|Col|Gen|Lt|Lieut|Maj|Sgt|Cpl|Pvt|Adm|Gov|Sen|Insp|vs|e\.g|i\.e|(?!I)\p{Lu})$/u

/** Whether the mark at a place only shortens the word before it. */
function shortens(text: string, mark: number) {
  if (text[mark] !== '.' || !/\s/.test(text[mark + 1] ?? '')) return false
  const word = text.slice(Math.max(0, mark - 8), mark)
  return SHORT_FORM.test(word) || (/\bNo$/.test(word) && /^\s\d/.test(text.slice(mark + 1, mark + 3)))
}

function boundariesOf(text: string) {
  /** In the same order: where each sentence starts, where its last mark stands, and where it ends. */
  const starts = [0]
  const marks: number[] = []
  const ends: number[] = []
  for (const { 0: boundary, 1: mark, 2: eastern, index } of text.matchAll(BOUNDARY)) {
    if (shortens(text, index)) continue
    marks.push(index)
    ends.push(index + (mark ?? eastern ?? '').length)
    starts.push(index + boundary.length)
  }
  return { starts, marks, ends }
}

/** Reads a text once, for its sentences and for the one that holds a place. */
export function readSentences(text: string) {
  const { starts, marks, ends } = boundariesOf(text)
  const sentence = (at: number, end = text.length): Sentence => ({ at, end, text: text.slice(at, end) })
  return {
    /** In order; none is blank, and none reaches past its paragraph. */
    sentences: starts.map((at, n) => sentence(at, ends[n])).filter(({ text }) => /\S/.test(text)),
    sentenceAt: (place: number) =>
      sentence(starts[Math.max(0, firstAbove(starts, place) - 1)], ends[firstAbove(marks, place - 1)]),
  }
}

export const sentencesIn = (text: string) => readSentences(text).sentences

/** Whether a sentence has its end mark: a heading has none, nor has a line that was left off. */
export const isFinished = ({ text }: Piece) => endsSentence(text.slice(-20).replace(/\*+$/, ''))

/** The sentence that holds a place; it never reaches past its paragraph. */
export function sentenceAt(text: string, at: number): Sentence {
  const from = lineStart(text, at)
  const sentence = readSentences(text.slice(from, lineEnd(text, at))).sentenceAt(at - from)
  return { at: sentence.at + from, end: sentence.end + from, text: sentence.text }
}

/** The sentence at the first character that isn't blank. */
export function firstSentence(text: string): Sentence | undefined {
  const at = text.search(/\S/)
  return at < 0 ? undefined : sentenceAt(text, at)
}
