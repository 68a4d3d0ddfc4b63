// What one request does, step by step, when memory runs short: read less, take a smaller writer, wait for room, give up.

import { MAX_MEMORY_WAITS } from './room.ts'
import type { MemoryWait } from './types.ts'

/** The writer was refused its load, or stopped in the middle of an answer. */
export type Shortage = MemoryWait['why']

/** What is still to be tried. Both kinds of shortage climb the same ladder. */
export interface Ladder {
  readonly stepped: boolean
  readonly switched: boolean
  readonly waits: number
}

export const FOOT: Ladder = { stepped: false, switched: false, waits: 0 }

/** The rungs, each tried for the writer that ran short. */
export interface Rungs<Writer> {
  /** The same writer reading less at once. */
  stepDown(): Writer | null
  smallerWriter(strict: boolean): Promise<Writer | null>
  /** The writer to go on with; null when the time ran out. */
  waitForRoom(why: Shortage): Promise<Writer | null>
}

export type Next<Writer> =
  | { do: 'try'; writer: Writer; ladder: Ladder }
  | { do: 'give up' }
  /** The load's own refusal tells the memory in figures. */
  | { do: 'fail as refused' }

export async function climb<Writer>(
  ladder: Ladder,
  why: Shortage,
  writer: Writer,
  rungs: Rungs<Writer>,
): Promise<Next<Writer>> {
  const less = ladder.stepped ? null : rungs.stepDown()
  if (less) return { do: 'try', writer: less, ladder: { ...ladder, stepped: true } }

  const smaller = ladder.switched ? null : await rungs.smallerWriter(why === 'tripped')
  if (smaller) return { do: 'try', writer: smaller, ladder: { ...ladder, switched: true } }

  if (ladder.waits >= MAX_MEMORY_WAITS) return { do: why === 'refused' ? 'fail as refused' : 'give up' }
  const next = await rungs.waitForRoom(why)
  if (!next) return { do: 'give up' }
  // One that reads more again can also read less again.
  const stepped = ladder.stepped && next === writer
  return { do: 'try', writer: next, ladder: { stepped, switched: true, waits: ladder.waits + 1 } }
}
