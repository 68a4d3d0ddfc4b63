import type { CheckView, Verdict } from '../../../main/publish/manuscript/types.ts'
import type { Desk } from '../desk.ts'

export type Filter = 'open' | Exclude<Verdict, ''> | 'all'

/** One showing of the Check section. */
export interface Visit {
  desk: Desk
  /** The last that the main process told. */
  readonly state: CheckView | null
  filter: Filter
  /** Groups that were folded away, and those whose findings are all shown. */
  folded: Set<string>
  whole: Set<string>
  /** A rule check is being asked for; why the last one failed. */
  busy: boolean
  error: string
  /** The read under way waits for the writer. */
  waits: boolean
  /** Moves the running read's bar and line, and nothing else. */
  showProgress?(): void
  isShown(): boolean
  paint(): void
}
