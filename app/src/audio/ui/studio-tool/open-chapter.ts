import { takeTurns } from '../../../shell/kit/turns.ts'
import { A } from '../kit/lib.ts'
import { drawAll } from './book.ts'
import { heard } from './heard.ts'
import { forgetJoined } from './playback.ts'
import { holdSelection } from './selection.ts'
import { NO_SELECTION, selectedLine, tool } from './tool-state.ts'

const openings = takeTurns()

/** False when it failed, or the person has moved on. */
export async function openChapter(cid: string, { keepSelection = false } = {}) {
  const { book, screen } = tool
  if (!book || !screen) return false
  const turn = openings.take()
  const current = () => turn() && screen.root.isConnected
  A.state.studioChapter = cid
  forgetJoined()
  heard.flush()

  const chapter = await A.call('project.chapter', book.id, cid).catch(error => {
    if (!current()) return
    A.state.studioChapter = tool.chapter?.id
    if (tool.chapter) A.showFailure(error)
    else screen.showFailure(error)
  })
  if (!chapter || !current()) return false

  // The chapter before could still be played while this one was on its way.
  forgetJoined()
  const isAnother = tool.chapter?.id !== cid
  tool.chapter = chapter
  if (!keepSelection || !selectedLine()) {
    tool.fixed = null
    holdSelection(NO_SELECTION)
  }
  if (isAnother) screen.pane.scrollTop = 0
  drawAll()
  return true
}
