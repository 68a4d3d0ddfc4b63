import { serve } from '../../../common/thread-jobs.ts'
import { copyAside, readCopy } from './copy-reading.ts'

const jobs = {
  /** The chapters go as text: whoever takes them reads one a turn. */
  async read({ data, key }: { data: unknown; key: string }) {
    const { record, chapters } = await readCopy(data, key)
    return { record, chapters: chapters.map(chapter => JSON.stringify(chapter)) }
  },
  aside: copyAside,
}

export type Jobs = typeof jobs
serve(jobs)
