import type { ChapterText, Finding } from '../../../common/records/finding.ts'
import { freshIds } from '../../book-rules/ids.ts'
import { mayBeEnglish } from '../../book-rules/language.ts'
import lists from '../../book-rules/lists.json' with { type: 'json' }
import { isFinished, readSentences, type Sentence } from '../../book-rules/sentences.ts'
import { stretches } from '../../book-rules/stretches.ts'
import { around, legibleChapters, lengthOf, lower, type Piece, paragraphsOf } from '../../book-rules/text.ts'

export interface CraftOptions {
  /** Words the whole book should have. */
  goal?: number
  /** The English the author asked for. */
  english?: string
  /** The oldest reader of a book for children, in years. */
  young?: number
  /** Words a chapter should have. */
  chapterWords?: number
  brief?: string
  /** How heavy the book should feel. */
  tone?: string
}

/** The heading each kind is listed under. */
export const HEADINGS = {
  script: 'Slips',
  markup: 'Slips',
  repeat: 'Said twice',
  tell: 'Sounds machine-written',
  opening: 'Openings',
  echo: 'Repeated lines',
  title: 'Titles',
  rhythm: 'Rhythm',
  purple: 'Too dramatic',
  coda: 'Too dramatic',
  name: 'Names',
  year: 'Continuity',
  spelling: 'One English',
  mood: 'Tone',
  talk: 'Tone',
  dialogue: 'Dialogue',
  tag: 'Dialogue',
  semicolon: 'Punctuation',
  longline: 'Rhythm',
  longpara: 'Rhythm',
  young: 'Reading',
  youngword: 'Reading',
  length: 'Length',
  toolong: 'Length',
} as const

export type CraftKind = keyof typeof HEADINGS
type Extra = Partial<Omit<Finding, 'id' | 'kind' | 'group' | 'chapter' | 'at' | 'quote' | 'why' | 'ctx'>>

export interface Paragraph extends Piece {
  /** Their places are the paragraph's. */
  sentences: Sentence[]
  /** Those with an end mark. */
  finished: Sentence[]
}

export interface Chapter extends ChapterText {
  /** The text in lower case, place for place. */
  lower: string
  words: number
  paragraphs: Paragraph[]
  sentenceAt(at: number): Sentence
}

/** A book while the craft rules read it, and what they have found so far. */
export interface Draft {
  chapters: Chapter[]
  english: boolean
  words: number
  options: CraftOptions
  findings: Finding[]
  add(kind: CraftKind, chapter: number, at: number, quote: string, why: string, extra?: Extra): Finding
  /**
   * A finding on the sentence that holds a place. A sentence has one finding: a later reason is joined to it. Gives
   * nothing where there is nothing to ask for: the sentence is blank, too long, or offered to be cut already.
   */
  onSentence(
    kind: CraftKind,
    chapter: number,
    at: number,
    why: string,
    extra?: Pick<Extra, 'soft' | 'hint'>,
  ): Finding | undefined
  /** Marks a sentence, by its start, as having its finding; false when it had one. */
  take(chapter: number, start: number): boolean
  isTaken(chapter: number, start: number): boolean
  /** Keeps findings on sentences away from a stretch that is offered to be cut or changed without the AI. */
  keepOff(chapter: number, from: number, to: number): void
  isKeptOff(chapter: number, at: number): boolean
}

/** The little words that carry no meaning of their own. */
export const STOP = new Set(lists.stop)

const LONGEST_SENTENCE = 700
const LONGEST_WHY = 300

function readChapter({ title, text }: ChapterText): Chapter {
  const { sentences, sentenceAt } = readSentences(text)
  let next = 0
  const paragraphs = paragraphsOf(text).map((piece): Paragraph => {
    const first = next
    while (next < sentences.length && sentences[next].at <= piece.at + piece.text.length) next++
    const own = sentences
      .slice(first, next)
      .map(({ at, end, text }) => ({ at: at - piece.at, end: end - piece.at, text }))
    return { ...piece, sentences: own, finished: own.filter(isFinished) }
  })
  return { title, text, lower: lower(text), words: lengthOf(text), paragraphs, sentenceAt }
}

export function readDraft(input: readonly Partial<ChapterText>[] | null | undefined, options: CraftOptions): Draft {
  const chapters = legibleChapters(input).map(readChapter)
  const findings: Finding[] = []
  const freshId = freshIds()
  const taken = new Set<string>()
  const firstAt = new Map<string, Finding>()
  const keptOff = chapters.map(stretches)
  const placeOf = (chapter: number, at: number) => `${chapter}:${at}`

  const draft: Draft = {
    chapters,
    english: mayBeEnglish(chapters),
    words: chapters.reduce((sum, { words }) => sum + words, 0),
    options,
    findings,
    add(kind, chapter, at, quote, why, extra = {}) {
      const text = chapters[chapter]?.text
      const finding: Finding = {
        id: freshId('craft', kind, chapter, quote, why),
        kind,
        group: HEADINGS[kind],
        chapter,
        at,
        quote,
        fix: '',
        why,
        ai: true,
        ctx: text && at >= 0 ? around(text, at, quote.length) : null,
        ...extra,
      }
      findings.push(finding)
      const place = placeOf(chapter, at)
      if (!firstAt.has(place)) firstAt.set(place, finding)
      return finding
    },
    onSentence(kind, chapter, at, why, extra = {}) {
      if (draft.isKeptOff(chapter, at)) return
      const sentence = chapters[chapter].sentenceAt(at)
      if (!sentence.text.trim() || sentence.text.length > LONGEST_SENTENCE) return
      const hints = extra.hint ? [extra.hint] : []
      if (draft.take(chapter, sentence.at))
        return draft.add(kind, chapter, sentence.at, sentence.text, why, { ...extra, hints })
      const finding = firstAt.get(placeOf(chapter, sentence.at))
      if (finding && !finding.why.includes(why) && finding.why.length < LONGEST_WHY) {
        finding.why += `; ${why}`
        finding.hints?.push(...hints)
      }
      return finding
    },
    take(chapter, start) {
      const place = placeOf(chapter, start)
      if (taken.has(place)) return false
      taken.add(place)
      return true
    },
    isTaken: (chapter, start) => taken.has(placeOf(chapter, start)),
    keepOff: (chapter, from, to) => keptOff[chapter].add(from, to),
    isKeptOff: (chapter, at) => keptOff[chapter].meets(at, at + 1),
  }
  return draft
}

/** How often a pattern is found, and each place of it, through the whole book. */
export function hitsIn(draft: Draft, pattern: RegExp) {
  return draft.chapters.flatMap(({ text }, chapter) =>
    Array.from(text.matchAll(pattern), ({ 0: words, index: at }) => ({ chapter, at, words })),
  )
}

/**
 * Of uses in book order, those to change when only `kept` may stay. Those that stay are spread evenly, so that they
 * aren't bunched in a few chapters. `whole` makes a place of a fraction.
 */
export function pastAllowance<T>(uses: readonly T[], kept: number, whole: (place: number) => number): T[] {
  if (uses.length <= kept) return []
  const stay = new Set(Array.from({ length: kept }, (_, n) => whole((n * uses.length) / kept)))
  return uses.filter((_, index) => !stay.has(index))
}

/** A line that only parts two scenes. */
export const isSceneBreak = (line: string) => /^[*#~=\-\s]*$/.test(line)
