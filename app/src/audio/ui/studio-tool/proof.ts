// Marking what sounds wrong, and walking through what there is to check.

import { A } from '../kit/lib.ts'
import type { Line } from '../listen/prose.ts'
import { showChapter } from './book.ts'
import { openChapter } from './open-chapter.ts'
import { lineMeant, NOT_RECORDED, playLine } from './playback.ts'
import { select } from './selection.ts'
import { opened, selectedLine, stillOpen } from './tool-state.ts'
import { nextProblemKey, shortened } from './tool-words.ts'

/** A quick double press would mark and unmark. */
let marking = false

export async function markCurrent() {
  const open = opened()
  if (!open || marking) return
  const line = lineMeant()
  if (!line) return A.toast('Play the chapter and press M when a sentence sounds wrong.')
  if (!line.take) return A.toast(NOT_RECORDED)
  const on = !line.take.mark
  marking = true
  const chapter = await A.try('proof.mark', open.pid, open.cid, line.id, on, '')
  marking = false
  if (!chapter) return
  showChapter(open.pid, chapter)
  const text = shortened(line.text, 50, 48)
  const marked = `Marked “${text}”. It is in the “to check” list (${nextProblemKey()}); press M again to unmark.`
  if (stillOpen(open)) A.toast(on ? marked : 'Mark cleared.', '', 3000)
}

const isFlagged = ({ status }: Line) => status === 'flagged'

export function selectFirstProblem() {
  const first = opened()?.chapter.lines.find(isFlagged)
  if (first) select(first.id, { centre: true })
}

export async function nextProblem() {
  const open = opened()
  if (!open) return
  const { lines } = open.chapter
  const selected = selectedLine()
  const next = lines.slice(selected ? lines.indexOf(selected) + 1 : 0).find(isFlagged) ?? lines.find(isFlagged)
  if (next) {
    select(next.id, { centre: true })
    return playLine(next.id)
  }
  const other = open.book.chapters.find(({ id, stats }) => id !== open.cid && stats.flagged > 0)
  if (!other) return A.toast('Nothing left to check.')
  if (await openChapter(other.id)) selectFirstProblem()
}
