// What the Marketing section reads out of a record and a piece's text.

import { phrasesIn } from '../../../common/language/book-phrases.ts'
import { localeIn } from '../../../common/language/dates-and-prices.ts'
import { KEPT } from '../../../common/records/record-lengths.ts'
import type { KitPiece } from '../../pub-rules/launch.ts'
import { QF_PUB } from '../../pub-rules/lib.ts'
import type { BookRecord } from '../desk.ts'
import { noonOf } from '../kit/figures.ts'

const MOST_LINES = 8
const FILLED_PER_READER = /^\[(name|link|date)\]$/i

export const keptText = (rec: BookRecord, kind: string) => rec.kit.items.find(item => item.kind === kind)?.text ?? ''

const linesOf = (text: string) =>
  text
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)

/** What is said of a piece's length: against the place that it is for, or once the title can keep no more of it. */
export function lengthLine({ limit, each }: KitPiece, text: string) {
  if (text.length >= KEPT.kitPiece) return { words: `${text.length} / ${KEPT.kitPiece} · full`, over: true }
  if (!limit) return { words: text ? `${text.length} character${text.length === 1 ? '' : 's'}` : '', over: false }
  if (!each) return { words: `${text.length} / ${limit}`, over: text.length > limit }
  const lines = linesOf(text)
  const long = lines.filter(line => line.length > limit).length
  if (long) return { words: `${long} over ${limit} characters`, over: true }
  return { words: lines.length ? `Each within ${limit} characters` : '', over: false }
}

export const gapsIn = ({ perReader }: KitPiece, text: string) =>
  QF_PUB.gaps(text).filter(gap => !(perReader && FILLED_PER_READER.test(gap)))

export const withContact = (text: string, contact: string) =>
  contact.trim() ? text.split(QF_PUB.CONTACT_GAP).join(contact.trim()) : text

/** What a picture can carry, as [line, how it is shown]; the last is no line. */
export function lineChoices(rec: BookRecord): [string, string][] {
  const all = new Set([rec.tagline.trim(), ...linesOf(keptText(rec, 'hooks'))].filter(Boolean))
  const lines = [...all].slice(0, MOST_LINES)
  return [
    ...lines.map((line): [string, string] => [line, line.length > 70 ? `${line.slice(0, 68)}…` : line]),
    ['', lines.length ? 'No line' : 'No line yet: add a tagline in Details, or write the hooks above'],
  ]
}

/** In the book's language; in English where the suite has no words in it. */
export function firstFoot(launchDay: string, language = 'en', now = Date.now()) {
  const noon = noonOf(launchDay)
  if (!noon || noon.getTime() <= now) return phrasesIn(language).out
  const day = (language: string) => noon.toLocaleDateString(localeIn(language), { day: 'numeric', month: 'long' })
  return isInEnglish(language) ? `Coming ${day('en')}` : day(language)
}

export const isInEnglish = (language: string) => phrasesIn(language) === phrasesIn('en')
