// Some rules as they were when older audiobooks took their text. Nothing is read aloud in this form: by it a chapter
// whose source didn't change is known again, although the rules did.

import { type CleanOptions, runRules, STEPS, type Step } from './clean.ts'
import { repeatedLines, withoutLines } from './line-rules.ts'
import { noteMarks, webAddresses } from './mark-rules.ts'
import { isNameIn, repeatedTitle } from './titles.ts'

const ADDRESS = /(?<!\w)(?:https?:\/\/|www\.)[^\s)<>]+/gi

function titleOnTop(text: string, { title = '' }: CleanOptions) {
  const repeat = title ? repeatedTitle(text, title) : null
  return { text: repeat && !isNameIn(repeat.lines[0], title) ? text.slice(repeat.cut) : text, count: 0 }
}

const EARLIER: readonly Step[] = [
  [
    'headers',
    text => {
      const lines = text.split('\n')
      return withoutLines(lines, new Set(repeatedLines(lines).keys()))
    },
  ],
  ['footnotes', noteMarks],
  ['urls', text => webAddresses(text, ADDRESS)],
  ['repeatTitle', titleOnTop],
]

/** The text as an older audiobook took it. */
export const cleanedEarlier = (text: string, options: CleanOptions = {}) =>
  runRules(
    STEPS.map(step => EARLIER.find(([rule]) => rule === step[0]) ?? step),
    text,
    options,
  ).text
