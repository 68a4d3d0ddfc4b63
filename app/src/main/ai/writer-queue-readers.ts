// Reads what a small writer sends back: it greets, numbers, quotes and dresses up whatever it was asked for.

import { parseJson } from '../../common/files/json.ts'
import { withoutStars } from '../../shell/pub-rules/store-words.ts'

/** Neither the first star of bold words nor the "3." of "3.5 million" is a mark. */
const LIST_MARK = /^(?:[-•–]|\*(?!\*)|\d+[.):](?!\d)|\(\d+\))\s*/
const OUTER_QUOTES = /^["“”']+|(?<!["“”'])["“”']+$/g
const PREFACE = /^(?:here|sure|okay|certainly|of course)\b/i

/** Those of bold words whose partner is missing or stands in another paragraph; the stars of "sh**" are letters. */
const LONE_BOLD = /(?<!\S)\*\*(?=[^\s*])|(?<=[.!?…”"])\*\*(?!\S)/g
const withoutBold = (text: string) => withoutStars(text).replace(LONE_BOLD, '')

/** The items of an answer that gives one a line, bare and in order. */
export const lines = (text: string, max = 20, maxLen = 240) =>
  text
    .split('\n')
    .map(line => withoutBold(line.trim().replace(LIST_MARK, '')).replace(OUTER_QUOTES, '').trim())
    .filter(line => line && line.length <= maxLen && !PREFACE.test(line) && !line.endsWith(':'))
    .slice(0, max)

const POLITE =
  "(?:sure(?: thing)?|okay|certainly|of course|here (?:you (?:go|are)|it is)|(?:I(?:['’]d be|['’]m) happy to|I(?:['’]d love to| can)|happy to) help(?: you)?(?: with (?:that|this|it))?)[\\s,.!–—-]*"
const WRITTEN =
  '(?:ad|bio(?:graphy)?|blurb|caption|copy|description|draft|e-?mail|newsletter|premise|release|script|social media post|summary|synopsis|tagline|text|version)'
/** "Sure! Here’s a draft for your page." But "Here, magic has a price." is the text's own. */
const GREETING = new RegExp(
  `^(?:(?:sure|okay|certainly|of course|here)\\b.{0,120}:|(?:${POLITE})+|(?:${POLITE})*(?:here(?:['’]?s| is| are)|below is) (?:[\\w’'-]+,? ){1,5}${WRITTEN}\\b(?: (?:for|based|as|in|with|you|of (?:the|your) (?:book|novel|story))\\b.{0,80})?[.!]*)$`,
  'i',
)
const HEADING = /^(?:#{1,6} |\*\*[^*]{1,80}\*\*:?$)/
const EMPHASIS = /(?<=^|[\s(“"‘'—–-])[*_]([^*_\n]+)[*_](?=[\s.,;:!?)”"’'—–-]|$)/gm
const LABEL = /^(?:description|blurb|bio|biography|answer)\s*:\s*/i
const ALL_QUOTED = /^["“]([^"“”]*)["”]$/
const SENTENCE_ENDS = ['. ', '.\n', '! ', '? ', '.”']

/** A text that was cut somewhere, without the word that the cut may have broken. */
export const withoutLastWord = (cut: string) => cut.replace(/(?<!\s)\s+\S*$/, '')

function shortened(text: string, max: number) {
  const cut = text.slice(0, max)
  const end = Math.max(...SENTENCE_ENDS.map(mark => cut.lastIndexOf(mark)))
  return (end > max / 2 ? cut.slice(0, end + 1) : withoutLastWord(cut)).trim()
}

/** Prose as plain text, fit for a cover or a store's page; when longer than `max`, ended at a sentence or a word. */
export function prose(text: string, max?: number) {
  const own = text
    .split(/\r\n?|\n/)
    .filter((line, at) => !(at < 2 && GREETING.test(line.trim())) && !HEADING.test(line.trim()))
    .join('\n')
  const bare = withoutBold(own)
    .replace(/\n{3,}/g, '\n\n')
    .trim()
    .replace(EMPHASIS, '$1')
    .replace(LABEL, '')
    .replace(ALL_QUOTED, '$1')
    .trim()
  return max && bare.length > max ? shortened(bare, max) : bare
}

/** The JSON in an answer, wrapped in words or a code fence: a list if there is one, else an object, else null. */
export function json(text: string): unknown {
  const bare = text.replace(/```(?:json)?/gi, '')
  for (const [open, close] of ['[]', '{}']) {
    const from = bare.indexOf(open)
    const value = from < 0 ? undefined : parseJson(bare.slice(from, bare.lastIndexOf(close) + 1))
    if (value !== undefined) return value
  }
  return null
}
