// Requests to record, as jobs for the recorder.

import { PersonError } from '../../../common/errors.ts'
import { plural } from '../../../common/text.ts'
import { recordOf } from '../../../common/values.ts'
import { textsOf } from '../checks.ts'
import type { StudioCore } from '../core.ts'
import type { Book } from '../projects/book.ts'
import { openBook } from '../projects/shelf.ts'
import { inSlices } from '../slices.ts'
import type { RecordRequest } from '../types.ts'

export function requireVoices({ data }: Book) {
  if (!data.settings.engine) throw new PersonError('Choose the voices first.')
  return data.settings.engine
}

/** Queues one chapter, or some of its sentences. A chapter that waits already keeps its job. */
export function addJob(studio: StudioCore, book: Book, cid: string, how: Omit<RecordRequest, 'pid' | 'cid'> = {}) {
  const { lineIds = null, force = false, front = false, noFix = false, review = false } = how
  const label = [book.data.title, book.titleOf(cid), ...(lineIds ? [plural(lineIds.length, 'sentence')] : [])].join(
    ' · ',
  )
  const { id } = studio.recorder.add({ pid: book.id, cid, lineIds, force, front, noFix, review, label })
  return { id }
}

export async function record(studio: StudioCore, request: unknown) {
  const { pid, cid, lineIds, force, front, noFix, review } = recordOf(request)
  const book = openBook(studio, pid)
  requireVoices(book)
  const how = {
    lineIds: Array.isArray(lineIds) ? textsOf(lineIds) : null,
    force: !!force,
    front: !!front,
    noFix: !!noFix,
    review: !!review,
  }
  if (cid) return { jobs: [addJob(studio, book, book.listed(cid), how)] }
  const jobs: { id: string }[] = []
  // Every job writes the queue's file.
  for await (const { id } of inSlices(book.data.chapters))
    if (book.has(id) && !book.removed.aborted) jobs.push(addJob(studio, book, id, how))
  return { jobs }
}
