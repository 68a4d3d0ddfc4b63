// What the AI says about its task is no text of the book. Every answer that may become text comes through here first.

import { isRemark } from '../../book-rules/left-behind.ts'
import { plainAnswer } from './compare-words.ts'

const TEXT = '(?:titles?|sentences?|lines?|paragraphs?|passages?|scenes?|chapters?|versions?|texts?|stor(?:y|ies))'
const WORK = '(?:assist|help|rewrite|rephrase|revise|write|continue|provide|create|generate|fulfill?|comply|do)'

/** Each from the start of what is said. A letter in a novel may begin "I cannot write", but not "I cannot write this scene". */
const ASIDES = new RegExp(
  [
    String.raw`no (?:changes?|edits?|corrections?|revisions?|rewrit(?:e|ing))(?:[.!)]*$|\b.*\b(?:needed|required|necessary|made)\b)`,
    '(?:none(?: needed)?|same|unchanged|n/a|(?:leave|keep|left|kept) (?:it )?as (?:it )?is)[.!)]*$',
    String.raw`(?:the|this) (?:original )?(?:sentence|title|wording) (?:already|works|reads|needs? no|(?:is|are) (?:already|fine|good|clear|correct))\b`,
    String.raw`(?:(?:(?:i['’]m|i am) )?sorry|i apologi[sz]e),? (?:but )?i(?:['’]m| am)? (?:can['’]?t|cannot|(?:un|not )able|won['’]t)\b|as an ai\b`,
    String.raw`(?:sorry, |unfortunately, )?i (?:can['’]?t|cannot|can not|am unable to|won['’]?t|will not) ${WORK}\b.*\b(?:(?:this|that|the|your) (?:${TEXT}|request|prompt)|with (?:this|that))\b`,
    String.raw`(?:(?:sure|certainly|of course|absolutely|okay)\b[,!.]* )?(?:here(?:['’]?s| is| are)|below (?:is|are))\b.*\b${TEXT}\b.*:$`,
    // Behind new paragraphs.
    String.raw`(?:the|this|these|i(?:['’]ve| have)) .*\bparagraphs?\b|th(?:is|ese) (?:additions?|passages?|versions?) (?:adds?|deepens?|expands?|fits?|keeps?|maintains?)\b`,
    String.raw`i hope th(?:is|ese) (?:fits?|helps?|works?)\b|would you like me to\b|if you(?:['’]d like| want),? i can\b`,
    String.raw`(?:(?:about|approx\w*\.?|total:?) )*\d+ words\W*$`,
  ]
    .map(aside => `^(?:${aside})`)
    .join('|'),
  'i',
)

/** "[3] (", "FIX: ", "*", but no quotation mark: what somebody says is text. */
const LABEL = /^\s*(?:\[?\d{1,3}[\].):]|[A-Z]{3,8} *:|[-•])?\s*[(*_]*/i
const LONGEST = 200

/** Whether a line of an answer, behind its label, is about the task. */
export function isAside(line: string) {
  const said = line.replace(LABEL, '').trim()
  return said.length <= LONGEST && (ASIDES.test(said) || isRemark(said))
}

/** The answer's lines without the AI's asides. */
export const textIn = (answer: string) =>
  plainAnswer(answer)
    .split('\n')
    .filter(line => !isAside(line))
    .join('\n')
