// Requests to record, as jobs for the recorder.

import { PersonError } from '../../../common/errors.ts'
import { plural } from '../../../common/text.ts'
import { recordOf } from '../../../common/values.ts'
import { isSpeakable, isToRecord } from '../../book/project/to-record.ts'
import { wholeWords } from '../../book/speech/whole-words.ts'
import type { JobRequest } from '../../render/record/recorder.ts'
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

type How = Omit<RecordRequest, 'pid' | 'cid' | 'words'>

function requestOf(book: Book, cid: string, how: How): JobRequest {
  const { lineIds = null, force = false, front = false, noFix = false, review = false } = how
  return { pid: book.id, cid, lineIds, force, front, noFix, review }
}

/** Its book and chapter, and how many of the chapter's sentences it is about. */
export const labelOf = (book: Book, { cid, lineIds }: JobRequest) =>
  [book.data.title, book.titleOf(cid), ...(lineIds ? [plural(lineIds.length, 'sentence')] : [])].join(' · ')

/** Queues one chapter, or some of its sentences. A job that waits for the same takes the request in. */
export function addJob(studio: StudioCore, book: Book, cid: string, how: How = {}) {
  const { id } = studio.recorder.add(requestOf(book, cid, how))
  return { id }
}

/** The recorded sentences that have changed and use one of these words, by chapter. */
export async function changedWith(book: Book, words: readonly string[]) {
  const found = new Map<string, string[]>()
  if (!words.length) return found
  const pattern = wholeWords(words, 'iu')
  for await (const { id, lines } of book.eachChapter()) {
    const ids = lines
      .filter(line => line.status === 'stale' && isToRecord(line) && pattern.test(line.text))
      .map(line => line.id)
    if (ids.length) found.set(id, ids)
  }
  return found
}

function requireWords(book: Book, cid: string, lineIds: readonly string[]) {
  const named = book.chapter(cid).lines.filter(({ id }) => lineIds.includes(id))
  if (named.length && !named.some(isSpeakable))
    throw new PersonError('That sentence has no words to say, so there is nothing to record.')
}

export async function record(studio: StudioCore, request: unknown) {
  const { pid, cid, lineIds, words, force, front, noFix, review } = recordOf(request)
  const book = openBook(studio, pid)
  requireVoices(book)
  const how = {
    lineIds: Array.isArray(lineIds) ? textsOf(lineIds) : null,
    force: !!force,
    front: !!front,
    noFix: !!noFix,
    review: !!review,
  }
  const start = (requests: readonly JobRequest[]) => ({
    jobs: studio.recorder.addAll(requests).map(({ id }) => ({ id })),
  })
  if (Array.isArray(words)) {
    const found = await changedWith(await book.readAll(), textsOf(words))
    return start(Array.from(found, ([id, ids]) => requestOf(book, id, { ...how, lineIds: ids })))
  }
  if (!cid) return start(book.data.chapters.map(({ id }) => requestOf(book, id, how)))
  const chapter = book.listed(cid)
  if (how.lineIds) requireWords(book, chapter, how.lineIds)
  return start([requestOf(book, chapter, how)])
}
