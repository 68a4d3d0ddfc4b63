// The ten questions of the AI's read.

import { asInEnglish } from '../../../common/language/token-count.ts'
import { hintsOf } from '../findings.ts'
import type { BookFinding } from '../types.ts'
import { clip } from './compare-words.ts'
import type { StorySoFar } from './story-so-far.ts'
import * as texts from './system-texts.ts'

export interface Question {
  system: string
  user: string
  /** The longest answer, in tokens. */
  max: number
  temperature: number
}

/** `place` counts from 0. */
interface Chapter {
  place: number
  title: string
  text: string
}

const question = (system: string, max: number, temperature: number, ...lines: string[]): Question => ({
  system,
  user: lines.join('\n'),
  max,
  temperature,
})

/** Of a chapter, in characters: longer ones come in parts. */
export const LONGEST_TEXT = 30_000

const fenced = (text: string, length = LONGEST_TEXT) => `"""\n${clip(text, length)}\n"""`

const whole = ({ place, title, text }: Chapter) => `CHAPTER ${place + 1}: ${title}\n${fenced(text)}`

/** Each try at new paragraphs is a little bolder than the last. */
const TRIES = [0.7, 0.8, 0.9]

export const noteQuestion = ({ place, title, text }: Chapter) =>
  question(texts.NOTE_SYSTEM, 700, 0.2, `Chapter ${place + 1}: ${title}`, fenced(text))

export const beatsQuestion = (brief: string) =>
  question(texts.BEATS_SYSTEM, 900, 0.2, "THE AUTHOR'S BRIEF", fenced(brief, 8000), '', 'The beats:')

export const placingQuestion = (summaries: string[], beats: string[]) =>
  question(
    texts.COVER_SYSTEM,
    30 + 16 * beats.length,
    0,
    'THE CHAPTERS',
    ...summaries.map((summary, at) => `Chapter ${at + 1}: ${clip(summary, 240)}`),
    '',
    'THE BEATS',
    ...beats.map((beat, at) => `${at + 1}. ${beat}`),
    '',
    'One line for each beat:',
  )

export const secondLookQuestion = (passages: string, beat: string) =>
  question(texts.SHOWN_SYSTEM, 4, 0, 'PASSAGES', passages, '', 'THE EVENT', beat, '', 'YES or NO:')

export const beatTries = (story: string, beat: string, chapter: Chapter) =>
  TRIES.map(temperature =>
    question(
      texts.BEAT_SYSTEM,
      1400,
      temperature,
      `THE STORY SO FAR\n${story}\n`,
      `THE EVENT TO ADD\n${beat}\n`,
      whole(chapter),
    ),
  )

export const continuityQuestion = ({ story, facts }: StorySoFar, chapter: Chapter) =>
  question(
    texts.CONT_SYSTEM,
    900,
    0.1,
    `THE STORY SO FAR\n${story}\n`,
    `FACTS ALREADY ESTABLISHED\n${facts || '(none)'}\n`,
    whole(chapter),
    '',
    'The mistakes (QUOTE / FIX / WHY), or NONE:',
  )

export const secondOpinionQuestion = (
  facts: string,
  place: number,
  { quote, why, fix }: Pick<BookFinding, 'quote' | 'why' | 'fix'>,
) =>
  question(
    texts.VERIFY_SYSTEM,
    120,
    0,
    `FACTS ESTABLISHED BY EARLIER CHAPTERS\n${facts}\n`,
    `SENTENCE FROM CHAPTER ${place + 1}\n${quote}\n`,
    `THE EDITOR SAYS\n${why}\nSuggested: ${fix}\n`,
    'Your answer (VERDICT / FACT):',
  )

export const linesQuestion = (summary: string | undefined, batch: readonly BookFinding[]) =>
  question(
    texts.LINE_SYSTEM,
    batch.reduce((sum, { quote }) => sum + Math.ceil(asInEnglish(quote) / 2.6), 200),
    0.6,
    ...(summary === undefined ? [] : [`What happens in this chapter: ${summary}`, '']),
    'The sentences, each with a note:',
    ...batch.map((finding, at) => `[${at + 1}] (note: ${hintsOf(finding).join('; ')}) ${finding.quote}`),
    '',
    'Answer with one line for each, in order: the number in brackets, then the rewritten sentence. Nothing else.',
  )

/** `title` is without its chapter label. */
export const titleQuestion = (summary: string | undefined, text: string, title: string) =>
  question(
    texts.TITLE_SYSTEM,
    40,
    0.5,
    `What happens in the chapter: ${summary || clip(text, 2400)}\n`,
    `Its title now: ${title}\n`,
    'A better title:',
  )

export const growTries = (story: string, chapter: Chapter) =>
  TRIES.map(temperature =>
    question(texts.GROW_SYSTEM, 1300, temperature, 'THE STORY SO FAR', story, '', whole(chapter)),
  )
