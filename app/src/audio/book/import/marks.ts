// An author's italics, bold, scene breaks and note numbers, in the signs that a manuscript's text holds and that the file
// makers read: *words*, **words**, * * * and raised figures.

import { endsSentence } from '../../../common/language/every-script.ts'
import { hideLetters } from '../../../common/language/hidden-letters.ts'
import { areVerses } from '../../../common/language/typed-lines.ts'
import type { Part } from '../cleanup/index.ts'
import { classesWhere } from './html/css-classes.ts'
import { BLANK_BREAK } from './plain/text.ts'

// While a text is gathered its dress stands in it as signs that no file may hold.
const [ITALIC, BOLD, PLAIN] = ['\ufdd0', '\ufdd1', '\ufdd2']
/** A paragraph without a word. */
export const BLANK = '\ufdd3'
/** One that is to be seen as a gap, without a mark. To whoever doesn't know it, it is a blank line like any other. */
export const GAP = '\u00a0'

const names = (list: string) => new Set(list.split(' '))
const ITALICS = names('i em cite dfn var emphasis')
const BOLDS = names('b strong')

/** The classes that a book's style sheets set in italics and in bold. */
export interface Dress {
  italic: ReadonlySet<string>
  bold: ReadonlySet<string>
  /** The numbers of its lists are still to be counted, as a browser does. */
  counts: boolean
}

export const dressIn = (css: string): Dress => ({
  italic: classesWhere(css, /(?:^|;)\s*font(?:-style)?\s*:[^;]*\b(?:italic|oblique)\b/i),
  bold: classesWhere(css, /(?:^|;)\s*font(?:-weight)?\s*:[^;]*\b(?:bold|[6-9]00)\b/i),
  counts: true,
})

export const NO_DRESS: Dress = { ...dressIn(''), counts: false }

const HEAVY = /font-weight\s*:\s*(?:bold|[6-9]00)/i
const SLANTED = /font-style\s*:\s*(?:italic|oblique)/i
const UPRIGHT = /font-style\s*:\s*normal/i

/** A text node's words between the signs of its dress; `root` is where the text begins. */
export function dressedText(node: Node, root: Node, { italic, bold }: Dress) {
  const text = node.nodeValue ?? ''
  if (!text.trim()) return text
  let [isItalic, isBold] = [false, false]
  for (let at = node.parentNode; at && at !== root; at = at.parentNode) {
    const name = at.nodeName.toLowerCase()
    const element = at as Element
    const style = element.getAttribute('style') ?? ''
    if (UPRIGHT.test(style)) break
    const classes = (element.getAttribute('class') ?? '').split(/\s+/)
    isItalic ||= ITALICS.has(name) || SLANTED.test(style) || classes.some(one => italic.has(one))
    isBold ||= BOLDS.has(name) || HEAVY.test(style) || classes.some(one => bold.has(one))
  }
  // Together they are read as bold.
  return isBold ? BOLD + text + PLAIN : isItalic ? ITALIC + text + PLAIN : text
}

export const italicText = (text: string) => ITALIC + text + PLAIN
export const boldText = (text: string) => BOLD + text + PLAIN

interface Run {
  text: string
  /** The sign it began with; '' for plain words. */
  dress: string
}

/** Neighbours in one dress are one run, and a space belongs to the words before it. */
function runsOf(paragraph: string) {
  const runs: Run[] = []
  let dress = ''
  for (const piece of paragraph.split(/([\ufdd0-\ufdd2])/)) {
    const last = runs.at(-1)
    if (piece === PLAIN) dress = ''
    else if (piece === ITALIC || piece === BOLD) dress = piece
    else if (last && (last.dress === dress || !/\S/.test(piece))) last.text += piece
    else runs.push({ text: piece, dress })
  }
  return runs
}

const ENDS_IN_WORD = /[A-Za-z0-9]$/
const BEGINS_IN_WORD = /^[A-Za-z0-9]/

/** What can stand between two signs, and what before and after it can't: spaces, and parts of words. */
function parted(text: string, before: string, next: string) {
  const trimmed = text.trimStart()
  const isCut = trimmed === text && ENDS_IN_WORD.test(before.slice(-1))
  const from = isCut ? text.indexOf(' ') + 1 || text.length : text.length - trimmed.length
  const end = Math.max(from, text.trimEnd().length)
  const isCutOff = end === text.length && BEGINS_IN_WORD.test(next)
  const to = isCutOff ? Math.max(from, text.lastIndexOf(' ')) : end
  return [text.slice(0, from), text.slice(from, to), text.slice(to)]
}

/** A gathered paragraph with the author's signs. A part of a word stays plain: round it they would be read as stars. */
export function withSigns(paragraph: string) {
  if (!/[\ufdd0\ufdd1]/.test(paragraph)) return paragraph
  const runs = runsOf(paragraph.replace(/[ \t\r\n]+/g, ' '))
  let out = ''
  for (const [n, { text, dress }] of runs.entries()) {
    if (!dress) {
      out += text
      continue
    }
    const isBold = dress === BOLD
    const [before, words, after] = parted(text, isBold ? '' : out, isBold ? '' : (runs[n + 1]?.text ?? ''))
    const isHidden =
      isBold && hideLetters((out + before).slice(-1), words, (after + (runs[n + 1]?.text ?? '')).charAt(0))
    const canBe = words && !/[*_]/.test(words) && !isHidden
    // Two signs that touch would be read as one.
    const sign = canBe ? ((before || out).endsWith('*') ? '_' : '*').repeat(isBold ? 2 : 1) : ''
    out += before + sign + words + sign + after
  }
  return out
}

const RAISED = '⁰¹²³⁴⁵⁶⁷⁸⁹'
/** A note's number as it stands raised behind a word; '' for what holds none. */
export const raised = (text: string) => (/\d+/.exec(text)?.[0] ?? '').replace(/\d/g, digit => RAISED[Number(digit)])

/** The notes as the last chapter of a manuscript, under the numbers that stand in its text. An empty line says nothing there. */
export const numberedNotes = (notes: readonly string[]) =>
  notes
    .map((note, n) => `${n + 1}. ${note}`)
    .join('\n\n')
    .replace(new RegExp(`${BLANK}\\s*`, 'g'), '')

/** A book's parts with its notes last. Read aloud they say little where the text doesn't tell what they belong to. */
export const withNotes = (parts: readonly Part[], notes: string, isAside = false): Part[] =>
  notes ? [...parts, { title: 'Notes', text: notes, ...(isAside && { aside: true }) }] : [...parts]

/** More empty lines than this share of a book's paragraphs only part them. */
const MOST_BREAKS = 1 / 4
/** With more than this there is one behind every line, and none of verse has so many between its stanzas. */
const MOST_STANZAS = 1 / 2

interface Typed {
  text: string
  /** The empty lines before it. */
  blanks: number
}

const isHeading = ({ text }: Typed) => text.startsWith('# ')

const LONGEST_NAME = 70
const isName = ({ text }: Typed) => text.length <= LONGEST_NAME && !endsSentence(text)
/** "Paris, le 3 mars" */
const isDated = ({ text }: Typed) => /\p{N}/u.test(text) && /[,，–—]/.test(text)
/** So many scenes of a chapter may begin so; more are the chapters of a diary. */
const MOST_DATED = 8

/** Whether the names with a place and a day among some are those of scenes. */
function areScenes(names: readonly Typed[]) {
  const dated = names.filter(isDated).length
  const others = names.length - dated
  return dated >= others && dated <= MOST_DATED * Math.max(1, others)
}

/**
 * Empty lines as scene breaks: each where they are rare, and else those of two and more. Beside verse, and anywhere in a
 * book of poems, they are no more than a gap.
 */
export function withBreaks(text: string) {
  if (!text.includes(BLANK)) return text
  const typed: Typed[] = []
  let blanks = 0
  for (const paragraph of text.split(/\n{2,}/)) {
    if (paragraph === BLANK) blanks++
    else {
      typed.push({ text: paragraph, blanks })
      blanks = 0
    }
  }
  const runs = typed.filter(({ blanks }) => blanks).length + Math.min(1, blanks)
  const least = (most: number) => (runs > (typed.length - 1) * most ? 2 : 1)

  const stretches: Typed[][] = []
  for (const one of typed) {
    const last = stretches.at(-1)
    const begins = one.blanks >= least(MOST_STANZAS) || isHeading(one)
    if (!last || begins || isHeading(last[0])) stretches.push([one])
    else last.push(one)
  }
  const verse = stretches.map(lines => !isHeading(lines[0]) && areVerses(lines.map(({ text }) => text)))
  const arePoems = stretches.filter((_, n) => verse[n]).flat().length > typed.length / 2
  const haveDates = areScenes(typed.filter(one => one.blanks && isName(one)))
  const between = ([first]: Typed[], n: number) => {
    if (!n || isHeading(first) || isHeading(stretches[n - 1][0])) return []
    if (arePoems || verse[n] || verse[n - 1]) return GAP
    if (first.blanks < least(MOST_BREAKS)) return []
    return haveDates && isName(first) && isDated(first) ? '* * *' : BLANK_BREAK
  }
  return stretches
    .flatMap((lines, n) => [between(lines, n), lines.map(({ text }) => text)].flat())
    .join('\n\n')
    .replaceAll(`\n\n${BLANK_BREAK}\n\n`, `\n${BLANK_BREAK}\n`)
}
