import type { Worker } from 'node:worker_threads'
import { startWorker } from '../../common/worker.ts'
import { notPutTogether, SoundError } from '../audio/failure.ts'
import type { Cancel } from './export/ffmpeg.ts'
import type { Failed, Jobs, SoundJob } from './sound.worker.ts'

type Made<Name extends keyof Jobs> = Awaited<ReturnType<Jobs[Name]>>

/** A thread that has nothing to do is kept for a while: an export gives it one job after another. */
const IDLE_MS = 10_000
let idle: { worker: Worker; timer: NodeJS.Timeout } | null = null

/** Not all listeners at once: the thread's own wiring hangs on some. */
const unhear = (worker: Worker) => {
  for (const event of ['message', 'error', 'exit']) worker.removeAllListeners(event)
}

function takeWorker() {
  if (!idle) return startWorker('audio/render/sound.worker.ts')
  const { worker, timer } = idle
  idle = null
  clearTimeout(timer)
  unhear(worker)
  worker.ref()
  return worker
}

function giveBack(worker: Worker) {
  unhear(worker)
  if (idle) {
    void worker.terminate()
    return
  }
  worker.unref()
  const forget = () => {
    if (idle?.worker === worker) idle = null
    void worker.terminate()
  }
  worker.on('error', forget).on('exit', forget)
  idle = { worker, timer: setTimeout(forget, IDLE_MS).unref() }
}

const asError = ({ message, code, detail, told }: Failed) =>
  told ? new SoundError(message, { code, detail }) : Object.assign(new Error(message), { code })

/** Does one of the long jobs in a thread of its own; a Stop ends it where it is. */
export function inThread<Name extends keyof Jobs>(name: Name, args: Parameters<Jobs[Name]>, cancel?: Cancel) {
  const worker = takeWorker()
  let state: 'working' | 'stopped' | 'done' = 'working'
  if (cancel)
    cancel.kill = () => {
      if (state !== 'working') return
      state = 'stopped'
      void worker.terminate()
    }
  return new Promise<Made<Name>>((resolve, reject) => {
    worker.on('message', (report: { made: Made<Name> } | { failed: Failed }) => {
      // What was made just before a Stop is not wanted any more.
      if (state === 'stopped') return
      state = 'done'
      giveBack(worker)
      if ('made' in report) resolve(report.made)
      else reject(asError(report.failed))
    })
    worker.on('error', reject)
    worker.on('exit', code =>
      reject(notPutTogether({ cancelled: state === 'stopped', detail: `The thread ended (${code})` })),
    )
    const job: SoundJob = { name, args }
    worker.postMessage(job)
  })
}
