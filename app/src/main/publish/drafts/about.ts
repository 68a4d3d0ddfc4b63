// What the writer is told of itself and of the book.

import { cutText } from '../../../common/given.ts'
import type { Audience, BookRecord } from '../../../common/records/book-record.ts'
import { withoutLastWord } from '../../ai/writer-queue-readers.ts'

export const SYSTEM =
  'You are an experienced book publicist. You write for readers, plainly and vividly. Use only what you are told about the book: never invent awards, reviews, sales figures or facts about the author. Answer with exactly what is asked and nothing else: no preface, no notes.'

const READERS: Record<Audience, string> = {
  '': '',
  children: 'children',
  middle: 'middle-grade readers (8 to 12)',
  ya: 'young adults',
  adult: 'adults',
}

/** Trimmed; when longer than `length`, ended at a word with "…". */
export function clip(text: string, length: number) {
  const whole = text.trim()
  return whole.length > length ? `${withoutLastWord(cutText(whole, length))}…` : whole
}

const loosely = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, ' ')
    .trim()

/** The same words, whatever their case and punctuation. */
export const same = (one: string, other: string) => loosely(one) === loosely(other)

/** The lines that repeat neither one of the `known` nor one another. */
export const newLines = (lines: readonly string[], known: readonly string[]) =>
  lines.filter((line, at) => ![...known, ...lines.slice(0, at)].some(earlier => same(earlier, line)))

export const fenced = (text: string) => `"""\n${text}\n"""`

/** Closes a question whose answer readers will see: told everything in English, the writer would answer in English. */
export const inItsLanguage = ({ language }: BookRecord) =>
  !language || /^en\b/i.test(language)
    ? ''
    : ` Write in ${new Intl.DisplayNames('en', { type: 'language' }).of(language)}.`

export const toldText = ({ blurb, premise, short }: BookRecord) => blurb.trim() || premise.trim() || short.trim()

/** The facts of the book, one a line, with at most `openingLength` characters of how it opens. */
export function about(record: BookRecord, opening = '', openingLength = 2400) {
  const { title, subtitle, series, seriesNo, author, genre, audience } = record
  const told = toldText(record)
  return [
    `Title: ${title || 'Untitled'}${subtitle && `: ${subtitle}`}`,
    series && `Series: ${series}${seriesNo ? `, book ${seriesNo}` : ''}`,
    author && `Author: ${author}`,
    genre && `Genre: ${genre}`,
    audience && `Readers: ${READERS[audience]}`,
    told && `What it is about: ${clip(told, 1200)}`,
    opening && `How the book opens:\n${fenced(clip(opening, openingLength))}`,
  ]
    .filter(Boolean)
    .join('\n')
}
