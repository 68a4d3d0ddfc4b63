import {
  blankBetween,
  countWords,
  endsSentence,
  hasSquareLetters,
  SHORT_FORM_MARK,
} from '../../../common/language/every-script.ts'
import { meantLines } from '../../../common/language/typed-lines.ts'
import { asHeard } from './as-heard.ts'
import { SECTION_HEAD, splitSentences } from './sentences.ts'

export { SECTION_HEAD, splitSentences } from './sentences.ts'

export interface QuotePart {
  kind: 'narration' | 'quote'
  text: string
  /** The quote's number in its paragraph, from 0; -1 for narration. */
  q: number
}

export interface Segment {
  kind: 'narration' | 'quote' | 'label'
  q: number
  text: string
  /** Whether it ends a grammatical sentence. */
  end: boolean
}

export interface Ref {
  para: number
  seg: number
}

export interface CutLine {
  refs: Ref[]
  voice: string
  text: string
  kind: 'narration' | 'quote' | 'mixed'
}

/** Who says a quote, as a cast key; nothing for the narrator. */
export type SpeakerOf = (para: number, q: number, text: string) => string | null | undefined

/** A line this short gives a voice no context to read from, so it joins a neighbour. */
export const SHORT = 30
export const MAX_JOINED = 330

/** A speaker's name set before a speech, as a play writes it. */
export const LABEL_RX = /^\p{Lu}[\p{L}’'.-]*(?:\s+(?:\p{Lu}[\p{L}’'.-]*|of|the|de|von|van|la|le)){0,4}:$/u

const LIST_LINE = /^[\p{Lu}\p{N}"“‘'([*•–—-]/u

/** Blank lines part paragraphs, unless the text has a line for each and blank ones only between its scenes. */
const hasGaps = (plain: string) =>
  /\n\s*\n/.test(plain) && !meantLines(plain.split('\n').map(line => line.trim())).areParagraphs

/** No Chinese or Japanese text was broken at such a width; shorter lines were typed. */
const NARROW = 15
const WITHIN_SPEECH = /(?<=「[^「」]{0,600})\n(?=[^「」]{0,600}」)/y

/** With the Chinese and Japanese lines together that were broken at a width, within a word, or within 「…」. */
function withWholeLines(text: string) {
  // Verse and lists have no full stops.
  if (!hasSquareLetters(text) || !/[。！？]/.test(text)) return text
  const full = text.split('\n').reduce((most, { length }) => Math.max(most, length - 2), NARROW)
  return text.replace(/^(.+)\n(?=(.+))/gm, (both, line: string, next: string, at: number) => {
    const between = line.length < full ? ' ' : blankBetween(line, next)
    const goesOn = !between && !endsSentence(line) && !/[」』]$/.test(line) && /^[^\s「『]/.test(next)
    WITHIN_SPEECH.lastIndex = at + line.length
    return goesOn || WITHIN_SPEECH.test(text) ? line + between : both
  })
}

/** Cuts a chapter's text into paragraphs; every line of a short list is one of its own. */
export function splitParagraphs(text: string | null | undefined) {
  const plain = withWholeLines((text ?? '').replace(/\r\n?/g, '\n').replaceAll('\u00a0', ' '))
  const blocks = plain.split(hasGaps(plain) ? /\n\s*\n/ : '\n')
  return blocks.flatMap(block => {
    const lines = block.split('\n').flatMap(line => line.replace(/[ \t]{2,}|\t/g, ' ').trim() || [])
    const list = lines.length >= 3 && lines.every(line => line.length <= 48 && LIST_LINE.test(line))
    return list ? lines : lines.join(' ').trim() || []
  })
}

/** A straight double quote that stands for inches: 6'2" tall, a 9" pipe. */
const INCH_RX =
  /\b\d\s?['’′]\s?\d{1,2}(?:\.\d+)?\s?"|\b\d{1,3}(?:\.\d+)?"(?=\s*(?:[x×]\s*\d|(?:tall|long|wide|high|deep|thick|across|screen|monitor|display|TV|ruler|tablet|laptop|telescope|pipe|blade|barrel|in diameter)\b))/g
/** At a word's start, but not the apostrophe of ‘s avonds. */
const SINGLE = /(?<=^|[\s(—–-])‘(?![kmnst][\s-])/g
/** Swedish and Finnish open speech with the mark that closes it. */
const OPENING = new RegExp(String.raw`["״“«„]|(?<=^|[\s(—–-])”(?=[^\s.,;:!?…])|${SINGLE.source}`, 'g')
const CORNER = /[「『]/g
const CORNERS_FIRST = /^[^"“«„]*[「『]/
const CORNERED = /「[^」]*|『[^』]*/g
const KANA = /[\p{Script=Hiragana}\p{Script=Katakana}]/u
const HANGUL = /\p{Script=Hangul}/u

/** Japanese speech stands in corners. Korean has titles in them, and so has Chinese where other marks hold what is said. */
const isInCorners = (marks: string) =>
  CORNERS_FIRST.test(marks) &&
  !HANGUL.test(marks) &&
  (KANA.test(marks) || marks.replace(CORNERED, '').search(OPENING) < 0)

const CLOSING: Record<string, RegExp> = {
  '“': /”/g,
  // Words in them may have the same marks: är ”dygdig” för.
  '”': /”(?![\p{L}\p{N}])/gu,
  '"': /"/g,
  '״': /״/g,
  // Turned round, »so» ends with the mark that opened it.
  '«': /»|(?<![\s(’])«(?!\p{L})/gu,
  '»': /[«»]/g,
  '„': /[“”"]/g,
  '「': /」/g,
  '『': /』/g,
  // The apostrophe of don’t, O’Brien and the ’60s stays inside; Korean has none, and adds to a quote’s end.
  '‘': /’(?![\p{LC}\p{N}])/gu,
}
/** Surely no apostrophe, as those of goin’ and of the boys’ room are. */
const AFTER_MARK = /(?<![\p{L}\p{N}])’(?![\p{L}\p{N}])/u
/** „Er hat "Nein" gesagt“ ends only with its own mark, which may be typed as the inner ones are. */
const INNER = /„[^“”„]*(?<=\S)[“”]|„(?:[^“”„"]*(?<=[\s(„])"(?=[^\s.,;:!?])[^“”„"]*")+/g
/** A German book’s guillemets point inwards. */
const INWARDS = /^[^«»]*(?<![^«»\s(—–-])»(?=[^\s.,;:!?…])/

/** Where the quote that opens at a place ends. */
function endOfQuote(marks: string, open: number) {
  const closing = CLOSING[marks[open]]
  if (marks[open] === '‘') {
    SINGLE.lastIndex = open + 1
    const surely = marks.slice(open + 1, SINGLE.exec(marks)?.index).search(AFTER_MARK)
    if (surely >= 0) return open + surely + 2
  }
  closing.lastIndex = open + 1
  return closing.test(marks) ? closing.lastIndex : marks.length
}

/** A paragraph's quotes and the narration around them; a quote left open runs to the paragraph's end. */
export function quoteParts(paragraph: string | null | undefined) {
  const text = paragraph ?? ''
  const parts: QuotePart[] = []
  const add = (kind: QuotePart['kind'], from: number, to: number, q: number) => {
    const part = text.slice(from, to).trim()
    if (part) parts.push({ kind, text: part, q })
  }
  // Only looked at for where quotes begin and end, so any character that is no mark will do for an inch.
  let marks = text.includes('"') ? text.replace(INCH_RX, size => `${size.slice(0, -1)}_`) : text
  marks = marks.replace(SHORT_FORM_MARK, '_').replace(INNER, quote => quote.replaceAll('"', '_'))
  if (marks.includes('»') && INWARDS.test(marks)) marks = marks.replace(/[«»]/g, mark => (mark === '«' ? '»' : '«'))
  let at = 0
  let q = 0
  const opening = isInCorners(marks) ? CORNER : OPENING
  opening.lastIndex = 0
  for (let open = opening.exec(marks); open; open = opening.exec(marks)) {
    const end = endOfQuote(marks, open.index)
    add('narration', at, open.index, -1)
    add('quote', open.index, end, q++)
    at = end
    opening.lastIndex = end
  }
  add('narration', at, text.length, -1)
  return parts
}

/** Whether a quote lacks its closing mark, as that of a speech does which goes on in the next paragraph. */
export function isLeftOpen({ kind, text }: QuotePart) {
  return kind === 'quote' && (text.length === 1 || text.slice(-1).search(CLOSING[text[0]]) < 0)
}

function sentencesOf({ kind, text }: QuotePart) {
  if (kind === 'narration') return splitSentences(text)
  const close = text.length > 1 && /["”’」』]$/.test(text) ? text.slice(-1) : ''
  const sentences = splitSentences(text.slice(1, text.length - close.length))
  if (!sentences.length) return [text]
  sentences[0] = text[0] + sentences[0]
  sentences[sentences.length - 1] += close
  return sentences
}

/** Whether a part's last sentence is complete although more of the paragraph follows: “Stop!” He ran. */
const endsBefore = (sentence: string, next: string) =>
  /[.!?…]["”’)\]]*$/.test(sentence) && !/^[“"‘(\s–—-]*[a-z]/.test(next)

/** The same where no blank and no capital tells it: 「待て！」と彼は言った。「行くぞ。」 */
const endsUnspaced = (sentence: string, next: string) => /[。！？…][」』]?$/.test(sentence) && !/^[とっ、]/.test(next)

/** A paragraph's sentences, of narration or of speech, with what may be the speakers' labels of a play. */
export function segmentsOf(paragraph: string | null | undefined) {
  const parts = quoteParts(paragraph)
  return parts.flatMap((part, n): Segment[] => {
    const next = parts[n + 1]
    if (part.kind === 'narration' && next?.kind === 'quote' && LABEL_RX.test(part.text))
      return [{ kind: 'label', q: -1, text: part.text, end: true }]
    const sentences = sentencesOf(part)
    return sentences.map((text, i) => ({
      kind: part.kind,
      q: part.q,
      text,
      end: i < sentences.length - 1 || !next || endsBefore(text, next.text) || endsUnspaced(text, next.text),
    }))
  })
}

/** A », a ” or a ’ before a letter begins a quote or a word: »Ja«, ”Hej”, ’tis. */
const glue = (a: string, b: string, end = a) =>
  a + (/^(?:[,.;:!?…)\]،؛؟۔।]|[»”’](?![\p{L}\p{N}]))/u.test(b) ? '' : blankBetween(end, b)) + b

/** What a line says to the ear and who says it, as one text; a set of them tells what is recorded. */
export const sayingOf = ({ text, voice }: Pick<CutLine, 'text' | 'voice'>) => `${voice}\0${asHeard(text)}`

export interface LineOptions {
  /** Without it the narrator reads everything. */
  speakerOf?: SpeakerOf | null
  /** Whether a label names who says the quote after it, a cast key; any other is read aloud. */
  names?: (label: string, speaker: string) => boolean
  noMerge?: boolean
  /** Gives a paragraph's segments; for callers that keep them. */
  segments?: (paragraph: string) => Segment[]
}

/** Cuts a chapter into lines: what one voice says in one go. */
export function buildLines(
  paragraphs: readonly string[],
  { speakerOf, names, noMerge, segments = segmentsOf }: LineOptions = {},
) {
  const lines: CutLine[] = []
  paragraphs.forEach((paragraph, para) => {
    let open: CutLine | null = null
    const cut = segments(paragraph)
    cut.forEach(({ kind, q, text, end }, seg) => {
      if (kind === 'label' && speakerOf) {
        const speaker = speakerOf(para, cut[seg + 1].q, cut[seg + 1].text) || 'narrator'
        if (!names || names(text.slice(0, -1), speaker)) {
          open = null
          return
        }
      }
      const voice = (kind === 'quote' && speakerOf?.(para, q, text)) || 'narrator'
      const type = kind === 'quote' ? 'quote' : 'narration'
      if (open?.voice === voice) {
        // To look at the end of a text that grows would copy all of it each time.
        const before = cut[seg - 1].text
        // A Korean particle stands close to its quote: ‘책임’이라는.
        const isClose = HANGUL.test(text[0]) && paragraph.includes(before + text)
        open.text = isClose ? open.text + text : glue(open.text, text, before)
        open.refs.push({ para, seg })
        if (open.kind !== type) open.kind = 'mixed'
      } else {
        open = { refs: [{ para, seg }], voice, text, kind: type }
        lines.push(open)
      }
      if (end) open = null
    })
  })
  return noMerge ? lines : mergeShort(lines)
}

const firstPara = (line: CutLine) => line.refs[0]?.para
const lastPara = (line: CutLine) => line.refs.at(-1)?.para
const order = (a: Ref, b: Ref) => a.para - b.para || a.seg - b.seg

/** Both lines' refs, each once and in order; `a` is used up. */
function addRefs(a: Ref[], b: Ref[]) {
  const inOrder = !a.length || !b.length || order(a.at(-1)!, b[0]) < 0
  for (const ref of b) if (inOrder || !a.some(known => order(known, ref) === 0)) a.push(ref)
  return inOrder ? a : a.sort(order)
}

/** Joins short lines to a neighbour of the same voice, and stray marks to any neighbour, never across paragraphs. */
export function mergeShort<T extends CutLine>(given: readonly T[]) {
  // Lines already passed stand in `done`, the rest in `ahead` from `at` on: a join never moves the others.
  const done: T[] = []
  const ahead = given.map(line => ({ ...line, refs: [...line.refs] }))
  const spoken = new Map(ahead.map(line => [line, speakable(line.text)]))
  let at = 0
  while (at < ahead.length) {
    const line = ahead[at++]
    const before = done.at(-1)
    const after = ahead[at]
    const beside = {
      before: before && lastPara(before) === firstPara(line) ? before : undefined,
      after: after && firstPara(after) === lastPara(line) ? after : undefined,
    }
    if (!join(line, beside, spoken)) {
      done.push(line)
      continue
    }
    // The lines on either side have a new neighbour now.
    for (let back = 0; back < 2 && done.length; back++) ahead[--at] = done.pop()!
  }
  return done
}

/** Puts a line into the neighbour that takes it, if one does. */
function join<T extends CutLine>(line: T, { before, after }: { before?: T; after?: T }, spoken: Map<T, boolean>) {
  if (!spoken.get(line)) {
    const into = before ?? after
    if (!into) return false
    into.text = into === before ? into.text + line.text : line.text + into.text
    into.refs = into === before ? addRefs(into.refs, line.refs) : addRefs(line.refs, into.refs)
    return true
  }
  if (line.text.length > SHORT) return false
  const takes = (other: T | undefined) =>
    other?.voice === line.voice && spoken.get(other) && line.text.length + other.text.length <= MAX_JOINED
  const into = takes(after) ? after! : takes(before) ? before! : null
  if (!into) return false
  into.text = into === after ? glue(line.text, into.text) : glue(into.text, line.text)
  into.refs = into === after ? addRefs(line.refs, into.refs) : addRefs(into.refs, line.refs)
  if (into.kind !== line.kind) into.kind = 'mixed'
  return true
}

/** Whether a text holds anything that can be said. */
export const speakable = (text: string | null | undefined) => /[\p{L}\p{N}]/u.test(text ?? '')

const IN_WORD = String.raw`[\p{L}\p{M}\p{N}'’-]`
const WORD = new RegExp(`${IN_WORD}+`, 'gu')
/** Which of the Latin letters and signs belong to a word. */
const LATIN = new RegExp(IN_WORD, 'u')
const IS_IN_WORD = Uint8Array.from({ length: 0x250 }, (_, code) => Number(LATIN.test(String.fromCharCode(code))))
const APOSTROPHE = 0x2019
const isPunctuation = (code: number) => code >= 0x2000 && code < 0x2070

/** A dash parts two words, as a blank does. A long book is counted again and again, so Latin text goes letter by letter. */
export function words(text: string | null | undefined) {
  const all = text ?? ''
  let count = 0
  let wasWord = 0
  for (let n = 0; n < all.length; n++) {
    const code = all.charCodeAt(n)
    if (code >= IS_IN_WORD.length && !isPunctuation(code)) return countWords(all, WORD)
    const isWord = code === APOSTROPHE ? 1 : (IS_IN_WORD[code] ?? 0)
    if (isWord > wasWord) count++
    wasWord = isWord
  }
  return count
}

/** Whether a paragraph or a line reads as a heading. */
export function isHeading(text: string | null | undefined) {
  const line = (text ?? '').trim()
  if (SECTION_HEAD.test(line)) return true
  if (!/^\p{Lu}/u.test(line) || /[.!?,;:…"”’'\])–—-]$/.test(line)) return false
  const all = line.split(/\s+/, 7)
  return all.length <= 6 && all.every(word => word.length < 4 || /^[\p{Lu}\d]/u.test(word))
}
