// Reads a book from Write and checks it by rule.

import { thread } from '../../common/thread.ts'
import { sleep } from '../../common/time.ts'
import { keptBrief } from './brief.ts'
import { carryOver } from './carry-over.ts'
import type { Desk, HeldBook } from './desk.ts'
import { isAiWording, setGoal } from './findings.ts'
import type { Jobs } from './scan.worker.ts'
import { settle, takeBack } from './sending.ts'
import type { Sending } from './types.ts'

const scans = thread<Jobs>('main/book-check/scan.worker.ts', { restMs: 60_000 })

/** Reading and scanning take long, so the check is only taken up, changed and written when both are over. */
export async function ruleRun(
  desk: Desk,
  bookId: string,
  given: { goal?: number; title?: string; sent?: readonly Sending[] } = {},
) {
  const { store, write, texts } = desk
  const goalBefore = store.read(bookId).goal
  const goal = given.goal || goalBefore
  // The worker starts and readies its patterns while the site is still answering.
  scans
    .run('scanBook', { chapters: [{ id: 0, title: '', text: 'It is ready.' }], goal, brief: '', written: [], was: [] })
    .catch(() => {})
  const read = await write.readBook(bookId)
  const brief = await keptBrief(desk, bookId)
  const { findings, chapters: was } = store.read(bookId)
  const written = findings.filter(isAiWording)
  const scanned = await scans.run('scanBook', { chapters: read, goal, brief, written, was })
  // Taking the scan in and joining it with the check each take a while: not both in one breath.
  await sleep(0)

  const chapters = read.map(({ id, n, title }, at) => ({ id, n, title, ...scanned.chapters[at] }))
  await store.change(bookId, check => {
    settle(check, read)
    takeBack(check, given.sent ?? [], read)
    carryOver(
      check,
      chapters.map((chapter, at) => ({ ...chapter, text: read[at].text })),
      scanned,
    )
    if (check.goal === goalBefore) check.goal = goal
    else setGoal(check, check.goal)
    check.title = given.title || check.title
    check.ranAt = Date.now()
  })
  const book: HeldBook = {
    chapters: read.map((chapter, at) => ({ ...chapter, hash: chapters[at].hash, words: chapters[at].words })),
    vocabulary: scanned.vocabulary,
  }
  texts.set(bookId, book)
  return book
}
