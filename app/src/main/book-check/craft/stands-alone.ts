import type { Piece } from '../../book-rules/text.ts'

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
