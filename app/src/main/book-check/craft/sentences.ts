import { firstAbove } from '../../book-rules/stretches.ts'
import { lineEnd, lineStart, type Piece, strictSentences } from '../../book-rules/text.ts'

export interface Sentence {
  at: number
  end: number
  text: string
}

/** A line break, or an end mark, its closing marks and the blanks before what can begin a sentence. */
const BOUNDARY = /\n|([.!?…]["”’)]*)[^\S\n]+(?=["“‘(]?[\p{Lu}0-9])/gu

/** A title or an initial: its full stop leads to a name. */
const SHORT_FORM =
  /(?<![\p{L}'’])(?:Mrs?|Ms|Mx|Messrs|Mmes?|Mlle|Dr|Prof|Rev|Fr|St|Ste|Mt|Hon|Capt|Cpt|Col|Gen|Lt|Lieut|Maj|Sgt|Cpl|Pvt|Adm|Gov|Sen|Insp|vs|e\.g|i\.e|(?!I)\p{Lu})$/u

/** Whether the mark at a place only shortens the word before it. */
function shortens(text: string, mark: number) {
  if (text[mark] !== '.' || !/\s/.test(text[mark + 1] ?? '')) return false
  const word = text.slice(Math.max(0, mark - 8), mark)
  return SHORT_FORM.test(word) || (/\bNo$/.test(word) && /^\s\d/.test(text.slice(mark + 1, mark + 3)))
}

/** Finds the sentence at any place of a text; the text is read once, however often it is asked. */
export function sentenceFinder(text: string): (at: number) => Sentence {
  const starts = [0]
  const marks: number[] = []
  const ends: number[] = []
  for (const { 0: boundary, 1: mark = '', index } of text.matchAll(BOUNDARY)) {
    if (shortens(text, index)) continue
    marks.push(index)
    ends.push(index + mark.length)
    starts.push(index + boundary.length)
  }
  return place => {
    const at = starts[Math.max(0, firstAbove(starts, place) - 1)]
    const end = ends[firstAbove(marks, place - 1)] ?? text.length
    return { at, end, text: text.slice(at, end) }
  }
}

/** The sentence that holds a place; it never reaches past its paragraph. */
export function sentenceAt(text: string, at: number): Sentence {
  const from = lineStart(text, at)
  const sentence = sentenceFinder(text.slice(from, lineEnd(text, at)))(at - from)
  return { at: sentence.at + from, end: sentence.end + from, text: sentence.text }
}

/** The sentence at the first character that isn't blank. */
export function firstSentence(text: string): Sentence | undefined {
  const at = text.search(/\S/)
  return at < 0 ? undefined : sentenceAt(text, at)
}

/** A paragraph's finished sentences, each whole: not parted at "Mr.", inside "3.5", or between "Stop!" and "he said". */
export function wholeSentences(paragraph: string): Piece[] {
  const sentences: Piece[] = []
  let from = 0
  for (const { at, text } of strictSentences(paragraph)) {
    const end = at + text.length
    const goesOn = /^(?:\S|\s+[\p{Ll}.])/u.test(paragraph.slice(end, end + 12))
    if (goesOn || shortens(paragraph, end - 1)) continue
    sentences.push({ at: from, text: paragraph.slice(from, end) })
    from = end
  }
  return sentences
}

const count = (text: string, marks: RegExp) => text.match(marks)?.length ?? 0

/** Before a capital, these may or may not have ended the sentence: “Stop!” Tom said. */
const MAYBE_UNFINISHED = /(?:[?!]["”’]|\.\.)$/

/** It can be taken out of its paragraph without leaving half a sentence, or a mark that has lost its partner. */
export const standsAlone = (paragraph: string, { at, text: sentence }: Piece) =>
  !MAYBE_UNFINISHED.test(paragraph.slice(Math.max(0, at - 2), at)) &&
  [/"/g, /\*/g, /_/g].every(marks => count(sentence, marks) % 2 === 0) &&
  count(sentence, /“/g) === count(sentence, /”/g) &&
  count(sentence, /\(/g) === count(sentence, /\)/g) &&
  count(sentence, /‘|(?<!\S)'/g) === count(sentence, /(?<=\p{P})['’]/gu)
