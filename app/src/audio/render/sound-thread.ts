import { type Thread, ThreadLost, thread } from '../../common/thread.ts'
import { notPutTogether } from '../sound/failure.ts'
import type { Jobs } from './sound.worker.ts'

// Side by side: an export hears the next part while chapters are joined. It gives one job after another, so a thread
// that has nothing to do is kept for a while.
const sound = thread<Jobs>('audio/render/sound.worker.ts', { lanes: 4, restMs: 10_000 })

/** Does one of the long jobs in a thread of its own; a Stop ends it where it is. */
export const inThread: Thread<Jobs>['run'] = (name, input, options) =>
  sound.run(name, input, options).catch(error => {
    throw error instanceof ThreadLost ? notPutTogether({ detail: error.message, cause: error }) : error
  })
