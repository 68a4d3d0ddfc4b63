// How a chapter begins: with its first words in small capitals, and under its motto where it has one.

import { beginsLarge, endsSentence } from '../../../common/language/every-script.ts'
import { type Block, leadIn } from './text.ts'

const MOST_PARAGRAPHS = 6
const LONGEST = 500
const LONGEST_CREDIT = 90
/** A plain hyphen begins what stands on a list. */
const DASH = /^[—–―]\s*/

const textOf = (block: Block) => (block.type === 'p' ? block.runs.map(({ t }) => t).join('') : '')

/** Speech goes on after these, as in "— Mais je croyais que tu —". */
const SPOKEN = /[?!…]|[:,;—–―-]\s*$/

/** "— T. S. Eliot". What is said in turn begins with a dash too, and ends as a sentence. */
function isCredit(text: string) {
  const name = text.replace(DASH, '')
  const isName = beginsLarge(name) && !endsSentence(name) && !SPOKEN.test(name)
  return name !== text && text.length <= LONGEST_CREDIT && isName
}

/** How many paragraphs at a chapter's head are a motto: a few words and whom they are from. */
function mottoOf(all: readonly Block[]) {
  let length = 0
  for (const [at, block] of all.slice(0, MOST_PARAGRAPHS).entries()) {
    const text = textOf(block)
    // With another dash after it, it is a list's or one of several who speak.
    if (at && isCredit(text)) return all[at + 1] && DASH.test(textOf(all[at + 1])) ? 0 : at + 1
    length += text.length
    if (!text || length > LONGEST) return 0
  }
  return 0
}

/** A chapter's blocks as books are set. */
export function withOpening(all: readonly Block[]): Block[] {
  const motto = mottoOf(all)
  // A break under the motto would stand for the gap that it has anyway.
  const story = all[motto]?.type === 'break' && motto ? motto + 1 : motto
  return [...all.slice(0, motto), ...all.slice(story)].map((block, at) => {
    if (block.type === 'break' || at > motto) return block
    if (at === motto) return { ...block, first: true, runs: leadIn(block.runs) }
    const isWords = at < motto - 1
    return { ...block, first: true, motto: true, runs: block.runs.map(run => ({ ...run, i: run.i || isWords })) }
  })
}
