// At a quit a recording keeps its place for next time, long jobs stop, the last edits reach the account, and the voice
// engine goes with the suite.

import { addHook } from '../../main/hooks.ts'
import type { Host } from './types.ts'
import { followQueue, resumeQueue, stopEngine } from './voice-engine.ts'

const ENGINE_MS = 2_500

function tearDown(host: Host) {
  if (host.quitting) return
  host.quitting = true
  const { ctx, booted, pack, awake } = host
  const stopJobs = () => {
    const names = booted?.studio.stopAll() ?? []
    if (names.length) ctx.logger.log('info', 'audio', `Quitting: stopped ${names.join(', ')}`)
  }
  const steps = [
    () => booted?.studio.recorder.close(),
    stopJobs,
    () => pack.cancel(),
    () => booted?.reading.cancel(),
    () => void booted?.counting?.usage.close(),
    () => awake.release(),
  ]
  for (const step of steps) {
    try {
      step()
    } catch {}
  }
}

/**
 * Undoes the teardown of a quit that was called off after all. A page still asks for things while a real quit runs;
 * then the recording would fail with its engine instead of waiting for next time.
 */
export function revive(host: Host) {
  const { win } = host.ctx
  if (!host.quitting || host.leaving || !win || win.isDestroyed()) return
  host.quitting = false
  if (host.booted) host.booted.studio.recorder.closing = false
  followQueue(host)
  resumeQueue(host)
}

export function watchQuit(host: Host) {
  const { app } = host.ctx
  let isCalledOff = false
  let end: 'none' | 'under way' | 'done' = 'none'

  addHook(host.ctx, 'onQuit', () => {
    isCalledOff = false
    setImmediate(() => isCalledOff || tearDown(host))
  })

  app.on('before-quit', event => {
    isCalledOff = event.defaultPrevented
    if (!isCalledOff) tearDown(host)
  })

  app.on('will-quit', async event => {
    host.leaving = true
    tearDown(host)
    const { engine, booted } = host
    const proc = engine?.proc
    if (end === 'under way') return event.preventDefault()
    if (end === 'done' || (!proc && !booted?.library.hasWaiting)) return
    event.preventDefault()
    end = 'under way'
    // The edits of the last seconds too: the person may go on at another computer.
    await Promise.all([engine && stopEngine(engine, ENGINE_MS), booted?.library.saveAllWaiting()])
    proc?.kill('SIGKILL')
    end = 'done'
    app.quit()
  })
}
