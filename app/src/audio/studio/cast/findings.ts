// What a cast scan has found so far, and how the AI's answers change it. The book is only touched at the scan's end.

import { isRecord, listOf, recordOf, stringOf } from '../../../common/values.ts'
import type { CastFix } from '../../ai/cast-jobs.ts'
import type { CastScan, ScannedMember } from '../../book/cast/cast.ts'
import type { Logger } from '../../voice/logger.ts'
import { oneOf } from '../checks.ts'
import { inSlices } from '../slices.ts'
import { type Evidence, isNamed, mergeRefusal } from './merge-guard.ts'

export const genderIn = oneOf(['male', 'female', 'neutral'])

/** A chapter as it stood when the scan began. */
export interface ScannedChapter {
  id: string
  title: string
  paragraphs: string[]
  /** Quote key → cast key; the narrator's quotes have none. */
  speakers: Map<string, string>
  /** The quotes that the rules were unsure of, and those of them that the AI settled. */
  unsure: string[]
  settled: Set<string>
}

export interface FoundMember extends ScannedMember {
  /** The key of the member who said most of their quotes before. */
  soundedAs?: string
}

export interface Findings {
  cast: FoundMember[]
  chapters: ScannedChapter[]
  merges: CastFix['merge']
  /** The character who turned out to be the narrator. */
  teller?: ScannedMember
}

export const findingsOf = (
  chapters: Pick<ScannedChapter, 'id' | 'title' | 'paragraphs'>[],
  scan: CastScan,
): Findings => ({
  cast: scan.cast,
  chapters: chapters.map(chapter => ({
    ...chapter,
    speakers: new Map(Object.entries(scan.attribution[chapter.id])),
    unsure: scan.unsure[chapter.id],
    settled: new Set(),
  })),
  merges: [],
})

/** As the rules write names: "the hare-lip" becomes "The Hare-lip". */
const capitalised = (name: string) =>
  name
    .replace(/^((?:the|an?) +)(\p{Ll})/iu, (_, article: string, letter: string) => article + letter.toUpperCase())
    .replace(/^\p{Ll}/u, letter => letter.toUpperCase())

/** Takes in the answer about one chapter. One that was kept comes from the chapter's file, and may be anything. */
export function takeAnswer({ cast, merges }: Findings, chapter: ScannedChapter, fix: unknown) {
  const { newCast, attribution, merge } = recordOf(fix)
  const isKnown = (key: unknown): key is string => cast.some(member => member.key === key)
  const people = listOf(newCast).filter(isRecord)
  // Answers kept from before have a speaker's key as it was answered, but the new person's without its accents.
  const keyIn = (answered: unknown) => {
    const plain = stringOf(answered)
      .toLowerCase()
      .replace(/[^a-z\d]+/g, '-')
    return isKnown(answered) ? answered : people.map(({ key }) => key).find(key => key === plain)
  }
  for (const person of people) {
    const [key, name] = [stringOf(person.key), capitalised(stringOf(person.name))]
    if (!key || !name || key === 'narrator' || isKnown(key)) continue
    const gender = genderIn(person.gender) ?? 'neutral'
    cast.push({ key, name, gender, aliases: [], lines: 0, minor: true, sample: '', told: 0 })
  }
  for (const quote of chapter.unsure) {
    const answered = recordOf(attribution)[quote]
    const speaker = keyIn(answered)
    if (answered === 'narrator') chapter.speakers.delete(quote)
    else if (isKnown(speaker)) chapter.speakers.set(quote, speaker)
    else continue
    chapter.settled.add(quote)
  }
  for (const { from, into } of listOf(merge).filter(isRecord))
    merges.push({ from: stringOf(from), into: stringOf(into) })
}

export const quotesOf = ({ speakers }: ScannedChapter, key: string) =>
  [...speakers.keys()].filter(quote => speakers.get(quote) === key)

const evidenceIn = ({ chapters }: Findings): Evidence => ({
  chapters: key => chapters.filter(chapter => quotesOf(chapter, key).length).length,
  sureQuotes: key =>
    chapters.flatMap(chapter => quotesOf(chapter, key).filter(quote => !chapter.unsure.includes(quote))).length,
})

/** Takes someone out of the cast; their quotes go to another key, or to the narrator. */
export function replace(found: Findings, gone: ScannedMember, key?: string) {
  found.cast = found.cast.filter(member => member !== gone)
  for (const chapter of found.chapters)
    for (const quote of quotesOf(chapter, gone.key)) {
      if (key) chapter.speakers.set(quote, key)
      else chapter.speakers.delete(quote)
    }
}

/** Each gives its line for the log, without names: it goes along with a support report. */
function mergeIntoNarrator(found: Findings, person: ScannedMember) {
  const refusal = mergeRefusal(person, 'narrator', evidenceIn(found))
  if (refusal) return `Kept a speaker apart from the narrator: ${refusal}`
  replace(found, person)
  if (!found.teller || person.lines > found.teller.lines) found.teller = person
  return 'A speaker is the narrator'
}

function mergePeople(found: Findings, from: ScannedMember, into: ScannedMember): string {
  // "The Mother" goes into "Mrs. Bennet", never the other way.
  if (isNamed(from) && !isNamed(into)) return mergePeople(found, into, from)
  const refusal = mergeRefusal(from, into, evidenceIn(found))
  if (refusal) return `Kept two speakers apart: ${refusal}`
  into.lines += from.lines
  into.aliases = [...new Set([...into.aliases, from.name])]
  replace(found, from, into.key)
  return 'Merged a speaker into another'
}

export async function applyMerges(found: Findings, logger: Logger) {
  for await (const merge of inSlices(found.merges)) {
    const [from, into] = [merge.from, merge.into].map(key => found.cast.find(member => member.key === key))
    if (from && merge.into === 'narrator') logger.log('info', 'cast', mergeIntoNarrator(found, from))
    else if (from && into && from !== into) logger.log('info', 'cast', mergePeople(found, from, into))
  }
}
