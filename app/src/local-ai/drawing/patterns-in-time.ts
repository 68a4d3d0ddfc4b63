// For patterns that come from outside. With each letter of a text, one may take twice as long, and the whole suite waits.

import { createContext, Script } from 'node:vm'
import { recordOf } from '../../common/values.ts'

const LONGEST_MS = 200

const script = new Script('patterns.some(pattern => pattern.test(text))')
const given = { patterns: [] as readonly RegExp[], text: '' }
createContext(given)

const tooSlow = new WeakSet<RegExp>()

/** Null when it takes too long. */
function match(patterns: readonly RegExp[], text: string) {
  Object.assign(given, { patterns, text })
  try {
    return script.runInContext(given, { timeout: LONGEST_MS }) === true
  } catch (error) {
    if (recordOf(error).code !== 'ERR_SCRIPT_EXECUTION_TIMEOUT') throw error
    return null
  }
}

/** Whether one of the patterns matches. One that took too long is passed over from then on. */
export function matchesInTime(patterns: readonly RegExp[], text: string) {
  const usable = patterns.filter(pattern => !tooSlow.has(pattern))
  const found = usable.length > 0 && match(usable, text)
  if (found !== null) return found
  return usable.some(pattern => {
    const matches = match([pattern], text)
    if (matches === null) tooSlow.add(pattern)
    return matches
  })
}
