// Requests to record, as jobs for the recorder.

import { PersonError } from '../../../common/errors.ts'
import { plural } from '../../../common/text.ts'
import { recordOf } from '../../../common/values.ts'
import { textsOf } from '../checks.ts'
import type { StudioCore } from '../core.ts'
import type { Book } from '../projects/book.ts'
import { openBook } from '../projects/shelf.ts'
import type { RecordRequest } from '../types.ts'

export function requireVoices({ data }: Book) {
  const { engine, voices } = data.settings
  if (!engine || !voices.narrator) throw new PersonError('Choose the voices first.')
  return engine
}

type How = Omit<RecordRequest, 'pid' | 'cid'>

function requestOf(book: Book, cid: string, how: How) {
  const { lineIds = null, force = false, front = false, noFix = false, review = false } = how
  const label = [book.data.title, book.titleOf(cid), ...(lineIds ? [plural(lineIds.length, 'sentence')] : [])].join(
    ' · ',
  )
  return { pid: book.id, cid, lineIds, force, front, noFix, review, label }
}

/** Queues one chapter, or some of its sentences. A chapter that waits already keeps its job. */
export function addJob(studio: StudioCore, book: Book, cid: string, how: How = {}) {
  const { id } = studio.recorder.add(requestOf(book, cid, how))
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
  const jobs = studio.recorder.addAll(book.data.chapters.map(({ id }) => requestOf(book, id, how)))
  return { jobs: jobs.map(({ id }) => ({ id })) }
}
