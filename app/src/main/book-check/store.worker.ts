// A long book's check is megabytes of text: reading it and flushing it to the disk would hold the main thread up.

import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { jsonFile } from '../../common/files/json-file.ts'
import { serve } from '../../common/thread-jobs.ts'

const jobs = {
  read: (path: string) => jsonFile(path).read(),
  /** `unread`: what is there, if anything, could not be read, and is to be set aside. */
  write({ path, parts, unread }: { path: string; parts: Uint8Array[]; unread: boolean }) {
    const file = jsonFile(path)
    if (unread && file.read()) throw new Error(`${path} was only locked, and is not written over unseen`)
    mkdirSync(dirname(path), { recursive: true })
    file.write(Buffer.concat(parts).toString())
  },
}

export type Jobs = typeof jobs

serve(jobs)
