// Where the sentences stand in a joined chapter, and when one counts as heard.

import type { Render } from '../../studio/types.ts'

export type Timeline = Render['map']
type Entry = Timeline[number]

/** The player may report a hair less than the place it was sent to. */
const HAIR = 0.002
/** How long Listen keeps a sentence lit after its end. */
export const AFTERGLOW = 0.4
/** A step this long between two looks at the player was a jump. */
const JUMP = 1.5

export const isSentence = (entry: Entry) => !entry.missing && entry.lineId !== 'title'

/** The sentences that have begun at a place and ended less than `after` seconds before it, in playing order. */
export const sentencesAt = (map: Timeline, place: number, after = 0) =>
  map.filter(entry => entry.t0 <= place + HAIR && place < entry.t1 + after && isSentence(entry)).map(idOf)

const idOf = (entry: Entry) => entry.lineId

export const startOf = (map: Timeline, id: string | null | undefined) => map.find(entry => entry.lineId === id)?.t0

/** Whether the sound ran on from the last look, if there was one, to this one. */
export const playedOn = (last: number | null, place: number) => last !== null && place >= last && place - last < JUMP
