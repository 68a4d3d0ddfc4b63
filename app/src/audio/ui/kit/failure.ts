// A failed request as the page's screens get it.

import { messageOf } from '../../../common/errors.ts'
import { parseJson } from '../../../common/files/json.ts'
import { recordOf } from '../../../common/values.ts'
import type { NotReady } from '../../studio/types.ts'

const CHANNEL_WORDS = /^Error invoking remote method 'xa:call': (?:Error: )?/
/** The whole sentence: real failures may hold the word too ("The writing engine stopped answering."). */
const STOP = /^\s*(?:export |translation )?stopped\.?\s*$/i

export class RequestError extends Error {
  /** The person pressed Stop, so there is nothing to tell them. `isCancelled` reads it. */
  readonly cancelled: boolean
  /** The chapters that an export found not recorded. */
  readonly notReady?: NotReady[]

  constructor(sentence: string, notReady?: NotReady[]) {
    super(sentence)
    this.cancelled = STOP.test(sentence)
    this.notReady = notReady
  }
}

export function cleanError(failure: unknown) {
  const message = messageOf(failure).replace(CHANNEL_WORDS, '')
  const listAt = message.indexOf('{"notReady":')
  const { notReady } = recordOf(listAt >= 0 && parseJson(message.slice(listAt)))
  return Array.isArray(notReady)
    ? new RequestError(message.slice(0, listAt).trim(), notReady)
    : new RequestError(message)
}
