// Some rules as they were when older audiobooks took their text. Nothing is read aloud in this form: by it a chapter
// whose source didn't change is known again, although the rules did.

import { type CleanOptions, runRules, STEPS, type Step } from './clean.ts'
import { isNamedPart } from './heading-words.ts'
import { isHeading } from './headings.ts'
import { stripIllustrations } from './licence.ts'
import { pageLines, repeatedLines, withoutLines, wrappedLines } from './line-rules.ts'
import { noteMarks, webAddresses } from './mark-rules.ts'
import { ASKS_READER } from './note-patterns.ts'
import { isNameIn, repeatedTitle } from './titles.ts'
import { stripWebNovel } from './webnovel.ts'

const CAPTION = /\[\s*illustration\b/gi
const ADDRESS = /(?<!\w)(?:https?:\/\/|www\.)[^\s)<>]+/gi

function titleOnTop(text: string, { title = '' }: CleanOptions) {
  const repeat = title ? repeatedTitle(text, title) : null
  return { text: repeat && !isNameIn(repeat.lines[0], title) ? text.slice(repeat.cut) : text, count: 0 }
}

/** Knew the headings of English books. */
const isEnglishHeading = (line: string) =>
  isHeading(line) && !isNamedPart(line) && /[a-z]{3}|^#|^[\divxlcdm]+\.?$/i.test(line)
const PUNCTUATED = /[.!?…,;:。！？、，؟।]\s?["'”’»«」』)]?$/

/** Joined the words of two lines; the hyphen stayed only in what the text has with it elsewhere. */
function splitWords(text: string) {
  const compounds = new Set(
    Array.from(text.toLowerCase().matchAll(/(?<![a-z])[a-z]+-(?=([a-z]+))/g), ([first, second]) => first + second),
  )
  return text.replace(/(?<![A-Za-z])([A-Za-z]{2,})-\n\s*(?=([a-z]{2,}))/g, (_, first: string, second: string) =>
    compounds.has(`${first.toLowerCase()}-${second}`) ? `${first}-` : first,
  )
}

const EARLIER: readonly Step[] = [
  ['webnovel', text => ({ text: stripWebNovel(text, ASKS_READER, text.split('\n')).text, count: 0 })],
  ['illustrations', text => ({ text: stripIllustrations(text, CAPTION).text, count: 0 })],
  ['pageNumbers', pageLines],
  ['hyphens', text => ({ text: text.includes('-\n') ? splitWords(text) : text, count: 0 })],
  [
    'headers',
    text => {
      const lines = text.split('\n')
      const isNone = (line: string) => PUNCTUATED.test(line) || isEnglishHeading(line)
      return withoutLines(lines, new Set(repeatedLines(lines, isNone).keys()))
    },
  ],
  ['unwrap', text => wrappedLines(text, isEnglishHeading, lines => lines.join(' '))],
  ['footnotes', noteMarks],
  ['urls', text => webAddresses(text, ADDRESS, ['(', ')'])],
  ['repeatTitle', titleOnTop],
]

/** The text as an older audiobook took it. */
export const cleanedEarlier = (text: string, options: CleanOptions = {}) =>
  runRules(
    STEPS.map(step => EARLIER.find(([rule]) => rule === step[0]) ?? step),
    text,
    options,
  ).text
