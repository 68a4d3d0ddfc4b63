// Most requests reach one call of the studio, which checks its arguments itself.

import { stringOf } from '../../../common/values.ts'
import type { StudioCalls } from '../../studio/calls.ts'
import type { JobKind } from '../activity.ts'
import { withMedia } from '../media.ts'
import type { AudioHandlers, WithMedia } from '../table.ts'
import type { Booted, Host } from '../types.ts'

export type Answer<Name extends keyof StudioCalls> = Awaited<ReturnType<StudioCalls[Name]>>

/** A request that takes and answers what the studio's call does. */
export type Plain<Name extends keyof StudioCalls> = StudioCalls[Name]

/** The same, with an address beside each file of the answer. */
export type Media<Name extends keyof StudioCalls> = (...args: Parameters<StudioCalls[Name]>) => WithMedia<Answer<Name>>

/** Some of the table's rows. */
export type Group = Partial<AudioHandlers>

export const media = async <Made>(answer: Made | Promise<Made>) => withMedia(await answer)

export function longJobs({ awake }: Host, { activity }: Booted) {
  /** Shown in the status bar while it runs. */
  const shown = <Made>(kind: JobKind, pid: unknown, work: () => Promise<Made>) =>
    activity.run(kind, stringOf(pid) || null, work)
  /** The same for work that may take minutes: the computer stays awake. */
  const keptAwake: typeof shown = (kind, pid, work) => awake.during(() => shown(kind, pid, work))
  return { shown, keptAwake }
}
