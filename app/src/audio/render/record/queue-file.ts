import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { writeFileAtomic } from '../../../common/files/atomic-file.ts'
import { readJson } from '../../../common/files/json-file.ts'
import { recordOf } from '../../../common/values.ts'
import type { RecordingJob } from './recording.ts'

/** So many failed jobs are kept. */
export const FAILED_KEPT = 20

const isJob = (value: unknown): value is RecordingJob => {
  const job = value as Partial<RecordingJob> | null
  return typeof job === 'object' && [job?.id, job?.pid, job?.cid].every(id => typeof id === 'string')
}

const jobsIn = (value: unknown) => (Array.isArray(value) ? value.filter(isJob) : [])

/** A job as it waits: what it measured in an earlier run would count the hours in between as recording. */
export function waiting(job: RecordingJob): RecordingJob {
  const { r0, started, phase, done, of, pausedMs, ...kept } = job
  return { ...kept, state: 'queued' }
}

export function readQueue(file: string) {
  const { jobs, failed, paused } = recordOf(readJson(file))
  return { jobs: jobsIn(jobs).map(waiting), failed: jobsIn(failed).slice(-FAILED_KEPT), paused: paused === true }
}

/** The queue goes on without its file. A pause outlives the run only with something to carry on with. */
export function writeQueue(
  file: string,
  { jobs, failed, paused }: { jobs: readonly RecordingJob[]; failed: readonly RecordingJob[]; paused: boolean },
) {
  try {
    mkdirSync(dirname(file), { recursive: true })
    const waits = jobs.filter(({ state, cancel }) => (state === 'queued' || state === 'running') && !cancel)
    writeFileAtomic(
      file,
      JSON.stringify({ jobs: waits, failed: failed.slice(-FAILED_KEPT), ...(paused && waits.length && { paused }) }),
    )
  } catch {}
}
