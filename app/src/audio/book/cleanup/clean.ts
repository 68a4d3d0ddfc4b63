import { stripGutenberg, stripIllustrations } from './licence.ts'
import {
  type BookWords,
  type Cleaned,
  pageLinesJoined,
  pageNumbers,
  pageParagraphs,
  runningHeads,
  splitWords,
  wrappedLines,
} from './line-rules.ts'
import { doubleHyphens, footnotes, italicsMarks, oddSpaces, plainBreaks, webAddresses } from './mark-rules.ts'
import { playScript } from './play.ts'
import { repeatedTitle } from './titles.ts'
import { versesApart } from './verse.ts'
import { stripWebNovel } from './webnovel.ts'

/** The clean-up rules in the order the page lists them. */
export const RULES = [
  { id: 'boilerplate', label: 'Publisher’s licence text' },
  { id: 'illustrations', label: 'Picture captions ([Illustration: …])' },
  {
    id: 'webnovel',
    label: 'Web novel site notes (translator credits and notes, “read it at…”, copyright and stolen-copy notices)',
  },
  { id: 'unwrap', label: 'Lines joined into paragraphs' },
  { id: 'hyphens', label: 'Words split across lines' },
  { id: 'pageNumbers', label: 'Page numbers' },
  { id: 'headers', label: 'Repeated page headers' },
  { id: 'footnotes', label: 'Footnote marks' },
  { id: 'urls', label: 'Web addresses' },
  { id: 'emphasis', label: 'Italics marks (_word_, *word*)' },
  { id: 'dashes', label: 'Double hyphens made dashes (-- → —)' },
  { id: 'script', label: 'A play’s speeches given to their speakers, stage directions to the narrator' },
  { id: 'spaces', label: 'Odd spaces and blank lines' },
  { id: 'repeatTitle', label: 'Chapter titles repeated at the top of the chapter' },
] as const

export type RuleId = (typeof RULES)[number]['id']

export interface CleanOptions {
  /** Ids of the rules to run; every rule when absent. */
  only?: readonly string[]
  /** The chapter's title, looked for at the top of its text. */
  title?: string
  /** False for a text that was never set in pages, which then has no heads of pages. */
  hasPages?: boolean
  /** The words of its book, for those that a line's end cut in two; its own when absent. */
  book?: () => BookWords
}

export interface Change {
  rule: RuleId
  label: string
  count: number
  /** At most five. */
  samples: string[]
}

const CREDIT = /^\s*(?:Produced by|This eBook was produced by|E-text prepared by)[^\n]*(?:\n[^\n]+)*\n(?=\n|$)/i

function licence(text: string): Cleaned {
  const { text: story, removed } = stripGutenberg(text)
  const clean = story.replace(CREDIT, '')
  return { text: clean, count: removed + (clean === story ? 0 : 1) }
}

function titleOnTop(text: string, title: string): Cleaned {
  const repeat = title ? repeatedTitle(text, title) : null
  return repeat ? { text: text.slice(repeat.cut), count: 1, samples: [repeat.lines.join(' / ')] } : { text, count: 0 }
}

const counted = ({ text, removed, samples }: { text: string; removed: number; samples: readonly string[] }) => ({
  text,
  count: removed,
  samples,
})

type Step = readonly [RuleId, (text: string, options: CleanOptions) => Cleaned]

/** In the order they run: each works on what the ones before it left. */
const STEPS: readonly Step[] = [
  ['spaces', oddSpaces],
  ['boilerplate', licence],
  ['webnovel', text => counted(stripWebNovel(text))],
  ['illustrations', text => counted(stripIllustrations(text))],
  ['pageNumbers', pageNumbers],
  ['headers', (text, { hasPages = true }) => (hasPages ? runningHeads(text) : { text, count: 0 })],
  [
    'script',
    text => {
      const play = playScript(text)
      return { ...play, count: play.speeches }
    },
  ],
  ['unwrap', pageParagraphs],
  ['hyphens', (text, { book }) => splitWords(text, book)],
  [
    'unwrap',
    text => {
      const page = pageLinesJoined(text)
      if (page) return page
      const verses = versesApart(text)
      return verses === null ? wrappedLines(text) : { text: verses, count: 0 }
    },
  ],
  ['footnotes', footnotes],
  ['urls', webAddresses],
  ['emphasis', italicsMarks],
  ['dashes', doubleHyphens],
  ['repeatTitle', (text, { title = '' }) => titleOnTop(text, title)],
]

/** Makes a chapter's text fit to be read aloud, and says what each rule changed. */
export function cleanText(text: string, options: CleanOptions = {}) {
  const changes: Change[] = []
  let clean = plainBreaks(text)
  for (const [rule, change] of STEPS) {
    if (options.only && !options.only.includes(rule)) continue
    const { text: after, count, samples = [] } = change(clean, options)
    clean = after
    const label = RULES.find(({ id }) => id === rule)!.label
    if (count) changes.push({ rule, label, count, samples: samples.slice(0, 5) })
  }
  return { text: clean.replace(/\n{3,}/g, '\n\n').trim(), changes }
}
