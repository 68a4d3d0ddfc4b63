import { firstAbove } from '../rules/stretches.ts'
import { lineEnd, lineStart } from '../rules/text.ts'

export interface Sentence {
  at: number
  end: number
  text: string
}

/** A line break, or an end mark, its closing marks and the blanks before what can begin a sentence. */
const BOUNDARY = /\n|([.!?…]["”’)]*)[^\S\n]+(?=["“‘(]?[\p{Lu}0-9])/gu

/** Finds the sentence at any place of a text; the text is read once, however often it is asked. */
export function sentenceFinder(text: string): (at: number) => Sentence {
  const starts = [0]
  const marks: number[] = []
  const ends: number[] = []
  for (const { 0: boundary, 1: mark = '', index } of text.matchAll(BOUNDARY)) {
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
