// What the writing engine says when it refuses a request. It speaks to engineers: the person is told in other words.

import { parseJson } from '../../common/files/json.ts'
import { recordOf, stringOf } from '../../common/values.ts'

const REASON_CHARS = 200
const TOO_LONG = /exceed_context_size|exceeds the available context|context size/i

export const longerThan = (writer: string) => `This request is longer than ${writer} can read at once.`

const REFUSED =
  'The writing model couldn’t take this request. Ask again; if it happens each time, choose another writer in AI set-up.'

/** `answer`: what the engine said, as it came. `reason` is for the log. */
export function refusalIn(answer: string) {
  const reason = (stringOf(recordOf(recordOf(parseJson(answer)).error).message) || answer).slice(0, REASON_CHARS)
  const tooLong = TOO_LONG.test(answer)
  return { tooLong, reason, sentence: tooLong ? longerThan('this writer') : REFUSED }
}
