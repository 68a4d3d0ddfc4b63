import { parentPort } from 'node:worker_threads'
import { messageOf, PersonError } from '../../common/errors.ts'
import { SoundError } from '../audio/failure.ts'
import type { ChapterPlan } from './assemble/join.ts'

/** The long work on sound, which runs without a pause. Each part is loaded when it is wanted. */
const jobs = {
  joinChapter: async (plan: ChapterPlan) => (await import('./assemble/join.ts')).joinChapter(plan),
  pourRaw: async (files: string[], raw: string, gap?: number) =>
    (await import('./export/pour.ts')).pourRaw(files, raw, gap),
  pourWav: async (files: string[], wav: string, gap?: number) =>
    (await import('./export/pour.ts')).pourWav(files, wav, gap),
  loudnessOf: async (wav: string) => (await import('./export/loudness.ts')).loudnessOf(wav),
  markMp4: async (file: string, tags: Record<string, string>) =>
    (await import('./export/mp4tags.ts')).markMp4(file, tags),
}

export type Jobs = typeof jobs
export interface SoundJob {
  name: keyof Jobs
  args: unknown[]
}
/** An error loses its class on the way between threads. */
export interface Failed {
  message: string
  code?: string
  detail?: string
  /** Whether the message is the person's sentence. */
  told: boolean
}

function failed(error: unknown): Failed {
  const { code } = error as NodeJS.ErrnoException
  const detail = error instanceof SoundError ? error.detail : undefined
  return { message: messageOf(error), code, detail, told: error instanceof PersonError }
}

parentPort?.on('message', async ({ name, args }: SoundJob) => {
  try {
    const work = jobs[name] as (...args: unknown[]) => unknown
    parentPort?.postMessage({ made: await work(...args) })
  } catch (error) {
    parentPort?.postMessage({ failed: failed(error) })
  }
})
