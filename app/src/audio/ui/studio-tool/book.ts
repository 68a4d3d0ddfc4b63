// Keeps the Studio's book and chapter, and the book's header, in step with the host's answers.

import { sleep } from '../../../common/time.ts'
import type { Book } from '../frame/page-state.ts'
import { A } from '../kit/lib.ts'
import type { Chapter } from '../listen/prose.ts'
import { type Open, opened, showsStudioOf, stillOpen, tool } from './tool-state.ts'

const FRAME_MS = 20

export function drawAll() {
  const { screen } = opened() ?? {}
  screen?.drawList()
  screen?.drawText()
  screen?.drawPanel()
  screen?.drawBar()
}

export function takeBook(book: Book) {
  if (!showsStudioOf(book.id)) return
  const { cast, settings } = tool.book?.data ?? book.data
  const sameSpeakers =
    settings.mode === book.data.settings.mode && JSON.stringify(cast) === JSON.stringify(book.data.cast)
  tool.book = book
  A.project.set(book)
  if (!sameSpeakers) tool.screen?.drawText()
  tool.screen?.drawList()
  tool.screen?.drawPanel()
}

export async function refreshBook(pid: string) {
  const book = await A.call('project.get', pid).catch(() => null)
  if (book) takeBook(book)
}

/** For a chapter that sounds as before. */
export function showChapter(pid: string, chapter: Chapter) {
  if (stillOpen({ pid, cid: chapter.id })) {
    tool.chapter = chapter
    drawAll()
  }
  // Also when another chapter is open by now: the list and the header count this one too.
  if (showsStudioOf(pid)) refreshBook(pid)
}

/** For a chapter that was changed: it is joined anew before it plays again. */
export function takeChapter(pid: string, chapter: Chapter) {
  if (stillOpen({ pid, cid: chapter.id })) tool.edition++
  showChapter(pid, chapter)
}

/** When it fails, what is drawn stays. */
export async function reloadChapter({ pid, cid }: Pick<Open, 'pid' | 'cid'>) {
  if (!stillOpen({ pid, cid })) return
  const chapter = await A.call('project.chapter', pid, cid).catch(() => null)
  if (!chapter) return
  // Unpacking a long chapter has used up this frame. If another answer is drawn meanwhile, it is asked again.
  const shown = tool.chapter
  await sleep(FRAME_MS)
  if (tool.chapter === shown) takeChapter(pid, chapter)
  else if (stillOpen({ pid, cid })) await reloadChapter({ pid, cid })
}
