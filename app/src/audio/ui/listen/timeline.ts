// Where the sentences stand in a joined chapter: which are lit at a place, and which have been heard.

import type { Render } from '../../studio/types.ts'

export type Timeline = Render['map']
type Entry = Timeline[number]

/** The player may report a hair less than the place it was sent to, and than its end. */
const HAIR = 0.002
/** How long Listen keeps a sentence lit after its end. */
export const AFTERGLOW = 0.4
/** The eye needs a moment more than the ear. */
const EARLY = 0.05
/** A step this long between two looks at the player was a jump. */
const JUMP = 1.5

const isSentence = (entry: Entry) => !entry.missing && entry.lineId !== 'title'

const idOf = (entry: Entry) => entry.lineId

export const startOf = (map: Timeline, id: string | null | undefined) => map.find(entry => entry.lineId === id)?.t0

/** In playing order, without what isn't recorded. */
export const sentencesIn = (map: Timeline) => map.filter(isSentence).map(idOf)

/** A moment of a chapter. Every new recording moves its seconds, but not its sentence, and how far into that it is. */
export type Moment = {
  t: number
  line?: string
  into?: number
}

const MOVED = 0.2

export function momentAt(map: Timeline, t: number): Moment {
  const begun = map.findLast(({ missing, t0 }) => !missing && t0 <= t + HAIR)
  return begun ? { t, line: begun.lineId, into: Math.max(0, t - begun.t0) } : { t }
}

/** Where it is in this recording; by its seconds alone when it was kept so, or its sentence is gone. */
export function placeOf(map: Timeline, { t, line, into = 0 }: Moment) {
  const entry = map.find(({ lineId, missing }) => lineId === line && !missing)
  if (!entry || Math.abs(entry.t0 + into - t) < MOVED) return t
  return Math.min(entry.t0 + into, entry.t1)
}

/** The sentences that are lit at a place, in playing order; `lit` are those that were until then. */
export type Light = (map: Timeline, place: number, lit: readonly string[]) => string[]

/** For a listener: a sentence glows on for a moment, and goes out in a longer pause. */
export function glowing(map: Timeline, place: number, lit: readonly string[]) {
  const here = map.filter(entry => isSentence(entry) && entry.t0 <= place + HAIR && place < entry.t1 + AFTERGLOW)
  // Only one that was lit glows on beside the next.
  return here.map(idOf).filter((id, at) => at === here.length - 1 || lit.includes(id))
}

/** For work on the text: in a pause the sentence before it is still the one to mark, and the one to step on from. */
export function begunLast(map: Timeline, place: number) {
  const entry = map.findLast(entry => isSentence(entry) && entry.t0 <= place + EARLY)
  return entry ? [entry.lineId] : []
}

/** The sentences whose end was played over between two looks at the player; none after a jump, or without a last look. */
export function heardBetween(map: Timeline, last: number | null, place: number) {
  if (last === null || place < last || place - last >= JUMP) return []
  return map.filter(entry => isSentence(entry) && last < entry.t1 - HAIR && entry.t1 - HAIR <= place).map(idOf)
}
