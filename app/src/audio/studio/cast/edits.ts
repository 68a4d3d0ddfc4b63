// The person's own changes to the cast, and to who says a quote.

import { PersonError } from '../../../common/errors.ts'
import { recordOf, stringOf } from '../../../common/values.ts'
import { keyOf } from '../../book/cast/cast-names.ts'
import type { Chapter } from '../../book/project/records.ts'
import { quoteParts } from '../../book/speech/segment.ts'
import { between, checked, oneOf, orNone, placeIn, textUpTo } from '../checks.ts'
import type { StudioCore } from '../core.ts'
import { type Book, noSentence } from '../projects/book.ts'
import { voiceId } from '../projects/details.ts'
import { lineIn } from '../projects/edits.ts'
import { inBook, inChapter, quoteFinder } from '../projects/views.ts'
import { genderIn } from './findings.ts'

const LONGEST_NAME = 60
export const MOST_ALIASES = 8

const MEMBER = {
  name: (value: unknown) => stringOf(value).slice(0, 200) || undefined,
  gender: genderIn,
  voice: voiceId,
  style: textUpTo(4000),
  defaultGroup: orNone(oneOf(['male', 'female', 'neutral', 'child', 'elder'])),
  speed: between(0.5, 2),
}

function memberOf(book: Book, key: unknown) {
  const member = book.castMember(stringOf(key))
  if (!member) throw new PersonError('That character is gone.')
  return member
}

export const castUpdate = (studio: StudioCore, pid: unknown, key: unknown, patch: unknown) =>
  inBook(studio, pid, book => {
    const given = checked(patch, MEMBER)
    Object.assign(memberOf(book, key), given, given.name && { renamed: true }, given.gender && { genderSet: true })
    return book.saveSound()
  })

function freeKey(book: Book, name: string) {
  let key = keyOf(name)
  for (let now = Date.now(); key === 'narrator' || book.castMember(key); now++)
    key = `${keyOf(name)}-${now.toString(36).slice(-3)}`
  return key
}

export async function castAdd(studio: StudioCore, pid: unknown, member: unknown) {
  const given = recordOf(member)
  const name = stringOf(given.name).trim().slice(0, LONGEST_NAME) || 'Someone'
  let key = ''
  const summary = await inBook(studio, pid, book => {
    key = freeKey(book, name)
    // Whoever had this key and was merged is not the one who is added now.
    for (const other of book.data.cast)
      if (other.merged?.includes(key)) other.merged = other.merged.filter(merged => merged !== key)
    book.data.cast.push({
      ...{ key, name, gender: genderIn(given.gender) ?? 'neutral', aliases: [], lines: 0, minor: true },
      ...{ voice: null, style: '', defaultGroup: null, speed: 1, renamed: true, genderSet: true },
    })
    book.save()
  })
  return { ...summary, key }
}

/** Answers whether any quote was theirs. */
function handOver(speakers: Record<string, string | null> | undefined, from: string, into: string) {
  const quotes = Object.keys(speakers ?? {}).filter(quote => speakers?.[quote] === from)
  for (const quote of quotes) Object.assign(speakers ?? {}, { [quote]: into })
  return quotes.length > 0
}

export const castMerge = (studio: StudioCore, pid: unknown, fromKey: unknown, intoKey: unknown) =>
  inBook(studio, pid, book => {
    const [from, into] = [fromKey, intoKey].map(key => book.castMember(stringOf(key)))
    if (!from || !into || from === into) throw new PersonError('Choose two characters.')
    into.aliases = [...new Set([...(into.aliases ?? []), from.name, ...(from.aliases ?? [])])].slice(0, MOST_ALIASES)
    into.lines = (into.lines ?? 0) + (from.lines ?? 0)
    // A new search finds them again.
    into.merged = [...new Set([...(into.merged ?? []), from.key, ...(from.merged ?? [])])]
    book.data.cast = book.data.cast.filter(member => member !== from)
    return book.saveSound(chapter => {
      const spoke = [chapter.attribution, chapter.manual].filter(speakers => handOver(speakers, from.key, into.key))
      if (spoke.length) book.relineChapter(chapter)
    })
  })

/** One person speaks in a paragraph: its other quotes follow, but for those that were assigned by hand. */
function assign(book: Book, chapter: Chapter, pi: unknown, q: unknown, key: unknown) {
  const paragraph = chapter.paragraphs[placeIn(pi, chapter.paragraphs.length)]
  const quotes = quoteParts(paragraph).flatMap(part => (part.q < 0 ? [] : `${pi}:${part.q}`))
  const chosen = quotes[placeIn(q, quotes.length)]
  if (!chosen) throw noSentence()
  const speaker = key && key !== 'narrator' ? memberOf(book, key).key : null
  const { attribution = {}, manual = {}, unsure = [] } = chapter
  for (const quote of quotes) {
    if (quote !== chosen && Object.hasOwn(manual, quote)) continue
    if (speaker) attribution[quote] = speaker
    else delete attribution[quote]
  }
  manual[chosen] = speaker
  Object.assign(chapter, { attribution, manual, unsure: unsure.filter(quote => quote !== chosen) })
  book.saveChapter(book.relineChapter(chapter))
  book.save()
}

export const assignQuote = (studio: StudioCore, pid: unknown, cid: unknown, pi: unknown, q: unknown, key: unknown) =>
  inChapter(studio, pid, cid, (book, chapter) => assign(book, chapter, pi, q, key))

export const assignLine = (studio: StudioCore, pid: unknown, cid: unknown, lineId: unknown, key?: unknown) =>
  inChapter(studio, pid, cid, (book, chapter) => {
    const line = lineIn(chapter, lineId)
    const quote = quoteFinder(chapter)(line)
    // Older rules took narration for speech, and what was recorded stayed.
    if (!quote && line.voice !== 'narrator' && (!key || key === 'narrator')) {
      book.saveChapter(book.relineChapter(chapter))
      return book.save()
    }
    if (!quote) throw new PersonError('That sentence has no quote in it; the narrator reads it.')
    assign(book, chapter, quote.pi, quote.q, key)
  })
