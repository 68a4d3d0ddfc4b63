// Some rules as they were when older audiobooks took their text: what these have stays, and is not recorded anew.

import { type CleanOptions, type cleanText, runRules, STEPS, type Step } from './clean.ts'
import { isNamedPart } from './heading-words.ts'
import { isHeading } from './headings.ts'
import { stripIllustrations } from './licence.ts'
import { pageLines, pageNumbers, repeatedLines, withoutLines, wrappedLines } from './line-rules.ts'
import { footnotes, noteMarks, oddSpaces, webAddresses } from './mark-rules.ts'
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

const ZERO_WIDTH = /[\u200b-\u200d\ufeff\u00ad]/g
const FOOTNOTE = /(?<=([\p{L}.,;:!?’”)"]))(?:\[\d{1,3}\]|[¹²³⁴⁵⁶⁷⁸⁹⁰])+/gu

const without = (changed: readonly Step[], steps = STEPS) =>
  steps.map(step => changed.find(([rule]) => rule === step[0]) ?? step)

/** Before each verse became a paragraph. */
const BEFORE_VERSES = without([
  ['spaces', text => oddSpaces(text, ZERO_WIDTH)],
  ['pageNumbers', text => pageNumbers(text, false)],
  ['unwrap', text => wrappedLines(text)],
  ['footnotes', text => footnotes(text, FOOTNOTE)],
])

/** Like `cleanText`, for the chapters of an audiobook that was made before each verse became a paragraph. */
export const cleanedBeforeVerses: typeof cleanText = (text, options = {}) => runRules(BEFORE_VERSES, text, options)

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
  ['footnotes', text => noteMarks(text, FOOTNOTE)],
  ['urls', text => webAddresses(text, ADDRESS, ['(', ')'])],
  ['repeatTitle', titleOnTop],
]

/**
 * The text as a still older audiobook took it. Nothing is read aloud in this form: by it a chapter whose source didn't
 * change is known again.
 */
export const cleanedEarlier = (text: string, options: CleanOptions = {}) =>
  runRules(without(EARLIER, BEFORE_VERSES), text, options).text
