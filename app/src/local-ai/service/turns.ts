// On a processor a writer and a picture slow each other many times over: there they take turns, first come first served.

import { unlessStopped } from '../../common/time.ts'
import type { ModelKind } from '../types.ts'
import { checkComputer } from './computer-check.ts'
import { type State, tell } from './service-parts.ts'
import { stoppable } from './stopping.ts'
import type { TurnOptions } from './types.ts'

async function waitInLine(ai: State, kind: ModelKind, signal: AbortSignal, onWait: TurnOptions['onWait']) {
  const before = ai.cpuLine
  let leave = () => {}
  const left = new Promise<void>(resolve => {
    leave = resolve
  })
  ai.cpuLine = before.then(() => left)
  if (ai.cpuHolder) tell(onWait, ai.cpuHolder)
  try {
    await unlessStopped(before, signal)
  } catch (error) {
    leave()
    throw error
  }
  ai.cpuHolder = kind
  let held = true
  return () => {
    if (held) ai.cpuHolder = ''
    held = false
    leave()
  }
}

/** Answers the function that gives the turn back. */
export const processorTurn = (ai: State, kind: ModelKind, options: TurnOptions = {}) =>
  stoppable(ai, options.signal, async signal => {
    if (!ai.hw)
      await unlessStopped(
        checkComputer(ai).catch(() => {}),
        signal,
      )
    return ai.hw?.hw.accel === 'cpu' ? waitInLine(ai, kind, signal, options.onWait) : () => {}
  })
