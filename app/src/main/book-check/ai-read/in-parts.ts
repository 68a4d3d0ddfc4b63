// A chapter longer than the AI can read at once is read in parts.

import { tokensIn } from '../../../common/language/token-count.ts'
import { paragraphsOf } from '../../book-rules/text.ts'
import { LONGEST_TEXT, type Question } from './questions.ts'

/** What the writer's own template takes. */
const TEMPLATE_TOKENS = 64
/** Of the room that is left: the count of tokens is an estimate. */
const USED = 0.9
/** Shorter parts say too little to be asked about. */
const LEAST = 1000

/** How many characters of the text fit into the question. */
function roomFor(text: string, { system, user, max }: Question, tokens: number) {
  const left = tokens - TEMPLATE_TOKENS - max - tokensIn(system) - tokensIn(user)
  const characters = (USED * left * text.length) / (tokensIn(text) || 1)
  return Math.min(LONGEST_TEXT, Math.max(LEAST, Math.floor(characters)))
}

/** A paragraph in pieces that end at a blank, where there is one. */
function piecesOf(paragraph: string, room: number) {
  const pieces: string[] = []
  let rest = paragraph
  while (rest.length > room) {
    const blank = rest.lastIndexOf(' ', room - 1)
    const end = blank > room / 2 ? blank + 1 : room
    pieces.push(rest.slice(0, end))
    rest = rest.slice(end)
  }
  return [...pieces, rest]
}

/** Parts of about the same length, cut between paragraphs. */
function partsOf(text: string, room: number) {
  if (text.length <= room) return [text]
  const share = text.length / Math.ceil(text.length / room)
  const parts = ['']
  for (const piece of paragraphsOf(text).flatMap(paragraph => piecesOf(paragraph.text, room - 1))) {
    const last = parts.at(-1) ?? ''
    const isFull = last.length + piece.length >= room || last.length + piece.length / 2 > share
    if (last && isFull) parts.push(`${piece}\n`)
    else parts[parts.length - 1] = `${last}${piece}\n`
  }
  return parts.filter(part => part.trim())
}

/** What `ask` asks about the text, part by part: as a rule there is one. `tokens` is what the AI reads at once. */
export const askedInParts = <Asked extends Question | Question[]>(
  tokens: number,
  text: string,
  ask: (part: string) => Asked,
) => partsOf(text, roomFor(text, [ask('')].flat()[0], tokens)).map(ask)
