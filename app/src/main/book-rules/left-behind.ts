import { endsSentence } from '../../common/language/every-script.ts'
import type { ChapterText } from '../../common/records/finding.ts'
import { partsOfTitle } from './chapter-label.ts'
import type { Habits } from './habits.ts'
import type { Report } from './report.ts'
import { stretches } from './stretches.ts'
import { fillsLine, head, lineEnd, type Piece, trimmed } from './text.ts'

const PLACEHOLDER = new RegExp(
  [
    '\\b(?:todo|tktk|tk|fixme|tbd|tba|x{3,})\\b',
    '\\[(?:insert|add|describe|name|your name|tbd|todo|placeholder|author|character|city|date|fill|expand|continue)[^\\]\\n]{0,80}\\]',
    'lorem ipsum',
    '\\?{3,}',
  ].join('|'),
  'gi',
)

export function placeholders(text: string, chapter: number, report: Report, { english }: Habits) {
  for (const { 0: quote, index } of text.matchAll(PLACEHOLDER)) {
    // "Todo" is a word of Spanish, as "tba" is one of Czech.
    if (/^tk$/i.test(quote) ? quote !== 'TK' : !english && /^t\p{L}+$/iu.test(quote) && /\p{Ll}/u.test(quote)) continue
    report.add('placeholder', chapter, index, quote, 'A note that was meant to be replaced')
  }
}

const SHOWN = 200

/** Anywhere in a line, in the order they are looked for. */
const REFUSALS: [RegExp, string][] = [
  [/\bas an ai\b[^.\n]{0,120}/gi, 'An AI speaking as itself'],
  [/\bi['’]m sorry,? but i (?:can['’]?t|cannot|am unable)[^.\n]{0,120}/gi, 'An AI declining to write'],
  [
    /\bi (?:can['’]?t|cannot) (?:assist|help (?:you )?with (?:that|this)|continue|write|fulfill?|comply)[^.\n]{0,120}/gi,
    'An AI declining to write',
  ],
]

/** People in novels can't write or go on either: only a line that also speaks like this is surely no text. */
const AS_ASSISTANT = /\b(?:(?:that|this) request|(?:that|this|your) prompt|language model|content polic|guidelines)/i
/** One sentence, and what an assistant offers instead. */
const OFFERS_INSTEAD =
  /^[^.!?]*[.!?]?(?:\s+(?:(?:however|but|instead),? )?(?:I|if you|would you|please|let me|feel free)\b[^.!?]*[.!?])*$/i
const isRefusal = (line: string) => AS_ASSISTANT.test(line) && OFFERS_INSTEAD.test(line)

/** "Here is the next chapter of my life" is a narrator; this is how an AI hands its work over. */
const HANDING_OVER =
  /\b(?:here(?:['’]?s| is| are)|below is) (?:the |an? |your )?(?:(?:revised|rewritten|expanded|updated|edited|polished|improved|requested) \w+(?: of (?:the |this |your )?(?:chapter|scene|draft|story(?! [\w’']+ \w))\b(?!.* (?:I|my|that) ).{0,20})?[.:]$|(?:[a-z]+ )?(?:chapter|rewrite|revision|draft|continuation|next scene)\b(?!.* I ).*:$|chapter \d)/i

/** A whole line, tried without the blanks around it. With a third pattern, only a line that fits it too is surely none. */
type LeftLine = [line: RegExp, why: string, certain?: RegExp]

/** What an AI says about its own text. */
const REMARKS: LeftLine[] = [
  [
    /^(?:here(?:['’]?s| is| are)|below is|(?:sure|certainly|of course|absolutely)[,!]).{0,140}(?:chapter|scene|version|rewrite|revision|draft|continuation|story).{0,80}[:.]?$/is,
    'An AI introducing its own text',
    HANDING_OVER,
  ],
  [
    /^[([]?(?:word count|total words?|approximately \d[\d,]* words).{0,60}$/is,
    'A word count left in the text',
    /^[([]|^[^:]*:\D{0,16}\d|^[^:]*\d(?: words)?\.?$/i,
  ],
  [
    /^\[?(?:end of (?:chapter|scene|part|excerpt)[^\]]{0,40}|to be continued\.{0,3}|continued in the next (?:chapter|part)[^\]]{0,30})\]?$/i,
    'A marker left in the text',
    /^(?!end of part\b)/i,
  ],
  [
    /^(?:note|author['’]?s note|a\/n|summary|chapter summary|outline|scene summary)\s*:\s*(?:\S.{0,159})?$/is,
    'A note or summary left in the text',
    /^(?!note\b)/i,
  ],
  [
    /^(?:would you like me to|do you want me to|if you['’]d like,? i can|shall i continue|let me know if you['’]?d like|i hope this (?:helps|meets)|feel free to (?:ask|let me know)).{0,160}$/is,
    'An AI asking what to do next',
    /\b(?:chapter|(?:the|this|next|another) scene|this draft|rewrite|revis(?:e|ions?)|expand|adjust(?:ments)?|any (?:changes|edits))\b|me to continue\b.{0,40}\?$|i can (?:also )?(?:continue|rewrite|expand|adjust)\b|^i hope this helps!$/i,
  ],
  [/^```/, 'A code mark left in the text'],
]

/** A sign, a letter's date and what a hero reads may be set like a heading: they are only told of. */
const MARKUP: [line: RegExp, why: string][] = [
  [/^#{1,6}\s+\S.{0,120}$/s, 'A heading mark (#) left in the text'],
  [/^\*\*[^*]{2,80}\*\*:?$/, 'A bold heading left in the text'],
]

const isCertain = (line: string, [, , certain]: LeftLine) => certain?.test(line) ?? true

const flat = (line: string) => line.replace(/[*#_:.\s]/g, '').toLowerCase()

/** The first line that isn't blank. */
function firstLine(text: string): Piece {
  const at = text.length - text.trimStart().length
  return trimmed({ at, text: text.slice(at, lineEnd(text, at)) })
}

interface Left {
  line: Piece
  why: string
  mayGo: boolean
}

/** People offer to read another chapter, and reports sum up the scene: only its task is named in such words. */
const OF_ITS_TASK =
  /\bword count\b|^[[(]end of|\bend of (?:chapter|scene) \d|\b(?:chapter|scene) summary\b|\b(?:next|revised|rewritten|expanded|updated) (?:chapter|scene):$|\b(?:me to|I can(?:['’]t|not)?|shall I|any) (?:continue|write|rewrite|revise|expand|changes|edits)\b.*\b(?:chapter|scene|draft)\b/i

/** What an AI says stands before its text or behind it. Between two lines of the story it may well be the story's own. */
function atEitherEnd(lines: readonly Piece[], left: readonly Left[]) {
  const mayGo = new Set(left.filter(one => one.mayGo).map(({ line }) => line.at))
  const isStory = ({ at }: Piece) => !mayGo.has(at)
  const [from, to] = [lines.findIndex(isStory), lines.findLastIndex(isStory)]
  return ({ at }: Piece) => from < 0 || at < lines[from].at || at > lines[to].at
}

export function leftovers({ title, text }: ChapterText, paragraphs: Piece[], chapter: number, report: Report) {
  const told = stretches()
  const left: Left[] = []
  const tell = (line: Piece, why: string, mayGo: boolean) => {
    const end = line.at + line.text.length
    if (!line.text || told.meets(line.at, end)) return
    told.add(line.at, end)
    // A longer line than is shown stays for the person: a cut takes out what was seen, no more and no less.
    left.push({ line, why, mayGo: mayGo && line.text.length <= SHOWN })
  }
  for (const [pattern, why] of REFUSALS)
    for (const { 0: match, index } of text.matchAll(pattern)) {
      const words = trimmed({ at: index, text: match })
      const whole = trimmed({ at: words.at, text: text.slice(words.at, lineEnd(text, words.at)) })
      const mayGo = fillsLine(text, whole.at, whole.at + whole.text.length) && isRefusal(whole.text)
      tell(mayGo ? whole : words, why, mayGo)
    }
  const first = firstLine(text)
  const end = first.at + first.text.length
  // Verse that is called by its first line runs on in the next, and a first sentence has a full stop where its title has none.
  const isSentence = endsSentence(first.text) && !endsSentence(title) && !partsOfTitle(title).label
  const opensText = /^\s*\p{Ll}/u.test(text.slice(end, end + 9)) || isSentence
  if (flat(title) && first.text.length < 120 && flat(first.text) === flat(title))
    tell(first, 'The chapter’s title is repeated as its first line', !opensText)
  const lines = paragraphs.map(trimmed).filter(line => line.text)
  const indented = ({ at }: Piece) => at > 0 && text[at - 1] !== '\n'
  for (const row of REMARKS)
    for (const line of lines)
      if (row[0].test(line.text) && !(row === REMARKS[0] && indented(line)))
        tell(line, row[1], isCertain(line.text, row))
  for (const [pattern, why] of MARKUP) for (const line of lines) if (pattern.test(line.text)) tell(line, why, false)

  const isOutside = atEitherEnd(lines, left)
  const isNoStory = (line: Piece) => isOutside(line) || OF_ITS_TASK.test(line.text)
  for (const { line, why, mayGo } of left)
    report.add('leftover', chapter, line.at, head(line.text, SHOWN), why, mayGo && isNoStory(line) ? { cut: true } : {})
}
