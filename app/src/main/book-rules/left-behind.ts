import { countWords, endsSentence } from '../../common/language/every-script.ts'
import type { ChapterText } from '../../common/records/finding.ts'
import type { Habits } from './habits.ts'
import { AGREEING, EDITED, HANDED_OVER, type LeftLine } from './handed-over.ts'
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

/** Kisses on a line of their own, under the name that a letter is signed with. */
function areKisses(text: string, at: number, quote: string) {
  if (!/^x+$/.test(quote) || !/^[*_]*\s*(?:\n|$)/.test(text.slice(at + quote.length, at + quote.length + 9)))
    return false
  const [, signed = ''] = /([^\n]{1,60})\s*\n\s*[*_]*$/.exec(text.slice(Math.max(0, at - 90), at)) ?? []
  return countWords(signed) > 0 && countWords(signed) <= 6 && !endsSentence(signed.replace(/[*_\s]+$/, ''))
}

export function placeholders(text: string, chapter: number, report: Report, habits: Habits) {
  for (const { 0: quote, index } of text.matchAll(PLACEHOLDER)) {
    if (/^tk$/i.test(quote) && quote !== 'TK') continue
    if (habits.todoIsAWord && /^todo$/i.test(quote) && quote !== 'TODO') continue
    if (areKisses(text, index, quote)) continue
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

/** What an assistant says after declining; the line is all its own, then. */
const OFFERS_INSTEAD =
  /^(?:\s*(?:however,? |but |instead,? )?(?:I(?: can| could| would|['’]d|['’]m)|if you|would you|please|let me|feel free)\b[^.!?\n]*[.!?])*$/i

/** The refusal with its full stop and what it offers instead, where that fills the line: so much may go. */
function wholeRefusal(text: string, { at, text: words }: Piece): Piece {
  const line = { at, text: text.slice(at, lineEnd(text, at)).trimEnd() }
  if (line.text.length > SHOWN) return { at, text: words }
  return OFFERS_INSTEAD.test(line.text.slice(words.length).replace(/^[.!?]/, '')) ? line : { at, text: words }
}

/** People in novels can't write or go on either: only a line that also speaks like this is offered to be cut. */
const AS_ASSISTANT = /\b(?:(?:that|this) request|(?:that|this|your) prompt|language model|content polic|guidelines)/i

const HERE_IS = "(?:here(?:['’]?s| is| are)|below is) (?:the |an? |your )?"
const PIECE = String.raw`(?:(?:next|new|full|complete|first|final|opening|${EDITED}) )*(?:chapter|rewrite|revision|draft|continuation|next scene)\b`

/** "Here is where my story begins" is a narrator; these are how an AI hands its work over. */
const HANDING_OVER = new RegExp(
  [
    `^(?:${AGREEING})[,!.] ${HERE_IS}(?:${EDITED} |${PIECE}(?! of (?:my|our|his|her|their) ))`,
    `^${HERE_IS}(?:${EDITED} (?:chapter|scene|version|draft|story)|${PIECE}(?!.* I (?:wrote|first)).*:$|chapter \\d)`,
  ].join('|'),
  'i',
)

const LINES: LeftLine[] = [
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
  ...HANDED_OVER,
  [
    /^(?:would you like me to|do you want me to|if you['’]d like,? i can|shall i continue|let me know if you['’]?d like|i hope this (?:helps|meets)|feel free to (?:ask|let me know)).{0,160}$/is,
    'An AI asking what to do next',
    /\b(?:chapter|(?:the|this|next|another) scene|this draft|rewrite|revis(?:e|ions?)|expand|adjust(?:ments)?|any (?:changes|edits))\b|me to continue\b.{0,40}\?$|i can (?:also )?(?:continue|rewrite|expand|adjust)\b|^i hope this helps!$/i,
  ],
  [/^#{1,6}\s+\S.{0,120}$/s, 'A heading mark (#) left in the text', /[^.,]$/],
  [/^```/, 'A code mark left in the text'],
  [/^\*\*[^*]{2,80}\*\*:?$/, 'A bold heading left in the text', /[^.,!?”"]\*\*:?$/],
]

/** The only row that allows no blanks before it. */
const INTRODUCTION = LINES[0]

const flat = (line: string) => line.replace(/[*#_:.\s]/g, '').toLowerCase()

/** The first line that isn't blank. */
function firstLine(text: string): Piece {
  const at = text.length - text.trimStart().length
  return trimmed({ at, text: text.slice(at, lineEnd(text, at)) })
}

export function leftovers({ title, text }: ChapterText, paragraphs: Piece[], chapter: number, report: Report) {
  const told = stretches()
  const tell = (match: Piece, why: string, mayGo: boolean) => {
    const { at, text: words } = match
    const end = at + words.length
    if (!words || told.meets(at, end)) return
    told.add(at, end)
    // A longer line than is shown stays for the person: a cut takes out what was seen, no more and no less.
    const cut = mayGo && words.length <= SHOWN
    report.add('leftover', chapter, at, head(words, SHOWN), why, cut ? { cut } : {})
  }
  for (const [pattern, why] of REFUSALS)
    for (const { 0: match, index } of text.matchAll(pattern)) {
      const words = trimmed({ at: index, text: match })
      const whole = wholeRefusal(text, words)
      const mayGo = fillsLine(text, whole.at, whole.at + whole.text.length) && AS_ASSISTANT.test(whole.text)
      tell(mayGo ? whole : words, why, mayGo)
    }
  const lines = paragraphs.map(trimmed).filter(line => line.text)
  const indented = ({ at }: Piece) => at > 0 && text[at - 1] !== '\n'
  for (const row of LINES) {
    const [pattern, why, certain] = row
    for (const line of lines)
      if (pattern.test(line.text) && !(row === INTRODUCTION && indented(line)))
        tell(line, why, certain?.test(line.text) ?? true)
  }
  const first = firstLine(text)
  if (flat(title) && first.text.length < 120 && flat(first.text) === flat(title))
    tell(first, 'The chapter’s title is repeated as its first line', true)
}
