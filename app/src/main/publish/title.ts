// What every request about one title begins with.

import { PersonError } from '../../common/errors.ts'
import type { BookRecord } from '../../common/records/book-record.ts'
import type { Context } from '../context.ts'
import { requestGuard } from '../core/guard.ts'
import type { PubEvent } from './events.ts'

export const GONE = 'That title is no longer here.'

/** The record that a request names, as it is now. */
export function titleOf({ records }: Context, id: unknown) {
  const record = records.read(records.okId(id))
  if (!record) throw new PersonError(records.whyNot(records.okId(id)))
  return record
}

export function publishGuard(ctx: Context) {
  const { guarded } = requestGuard(ctx.logger, 'publish')
  /** For a request whose first argument names a title. */
  const ofTitle = <Made>(work: (record: BookRecord, ...args: unknown[]) => Made | Promise<Made>) =>
    guarded((id?: unknown, ...args: unknown[]) => work(titleOf(ctx, id), ...args))
  return { guarded, ofTitle }
}

/** The thing's own id in a Library key: "12" of "write:12". */
export const idInKey = (key = '') => key.slice(key.indexOf(':') + 1)

/** Work goes on whether or not the desk can hear of it. */
export function tell(ctx: Context, event: PubEvent) {
  try {
    ctx.send('pub', event)
  } catch {}
}
