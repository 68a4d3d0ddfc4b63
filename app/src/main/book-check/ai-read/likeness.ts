// What an AI says around a new sentence is no text of the book. It says it in any words and languages, so the new one is
// known by the one that it stands for.

import { sharedAfter } from '../../../common/records/shared-words.ts'
import { sentencesIn } from '../../book-rules/sentences.ts'
import { bare, flat, marksIn, toks } from './compare-words.ts'

/** Endings change. */
const rootsOf = (text: string) => toks(text).map(word => word.slice(0, 4))
const pairsOf = (text: string) => rootsOf(text).map((root, at, roots) => `${root} ${roots[at + 1]}`)

/** From 0 to 1, how much of a text another one has `kept`, and how `like` it that one is. What is too much counts most. */
export function compared(text: string, other: string, partsOf = rootsOf) {
  const [ours, theirs] = [text, other].map(one => partsOf(one).sort())
  const shared = sharedAfter(ours, theirs)(0, 0)
  return { kept: shared / (ours.length || 1), like: shared / (0.4 * ours.length + 0.6 * theirs.length || 1) }
}

/** How like the book's sentence is one that tells it anew, and one that corrects it. */
export const RETOLD = 0.45
export const CORRECTED = 0.6

/** Besides a sentence's end: "Rewritten: …", "old → new", "(A) …", "New version — …" and "… (one word less)". */
const CUT = new RegExp(
  [
    '[:：]\\s+|：(?=.)',
    '\\s(?:/|→|[-=]>)\\s',
    '(?<=[)）])\\s',
    '(?<=\\p{L})\\s[-–—]+\\s(?=[\\p{Lu}\\p{Lo}"“„«»「])',
    '(?<=[.!?][”"»]?) (?=[-–—(])',
  ].join('|'),
  'gu',
)
const MOST_PIECES = 24

/** Between two words, and no blank alone. */
const MARK = /([\p{L}\p{N}]+)(\s*[^\p{L}\p{N}\s][^\p{L}\p{N}]*)(?=([\p{L}\p{N}]+))/gu

/** "(Or: …)", without its beginning. */
const CLOSES = /^[^([（［【]*[)\]）］】]/

/** In marks of the AI's own, around what has marks or none. */
const WRAPPED = /^["“„«»「](["“„«»「—–].*|[^"“”„«»「」]*)["”“»«」]$/u

/** Where the book's sentence has the same mark beside the same word, the answer goes on too. */
function piecesOf(answer: string, sentence: string) {
  const inside = sentence.replace(/[^\p{L}\p{N}]+$/u, '')
  const joined = answer.replace(MARK, (all, word, mark, next) => {
    const isOwn = inside.includes(word + mark) || (!/[.!?。]/.test(mark) && inside.includes(mark + next))
    return isOwn ? word + 'x'.repeat(mark.length) : all
  })
  return sentencesIn(joined.replace(CUT, mark => '\n'.repeat(mark.length))).slice(0, MOST_PIECES)
}

/** Of all runs of neighbouring sentences in an answer the one most like the book's; '' when none is like it. */
export function partLike(sentence: string, answer: string, least: number) {
  const whole = answer.trim()
  const old = flat(sentence).trim()
  const pieces = piecesOf(flat(whole), old)
  // With its marks put right it is a new one; with more words around it the AI only repeats it.
  const isNew = (text: string) => text !== old && (!text.includes(old) || bare(text) === bare(old))
  let best = { text: '', score: 0 }
  for (const [n, { at }] of pieces.entries())
    for (const { end } of pieces.slice(n)) {
      const text = whole.slice(at, end).trim()
      // A remark has a word or two of the sentence as well, but hardly side by side.
      const score = compared(sentence, text).like + compared(sentence, text, pairsOf).like
      if (score > best.score && CLOSES.test(text) === CLOSES.test(old) && isNew(flat(text))) best = { text, score }
    }
  // What is left out may tell what this doesn't.
  const tellsAll = () => sentencesIn(sentence).every(({ text }) => compared(text, best.text).kept >= 0.5)
  if (compared(sentence, best.text).like < least || (best.text !== whole && !tellsAll())) return ''
  return marksIn(best.text) === marksIn(sentence) + 2 ? best.text.replace(WRAPPED, '$1') : best.text
}
