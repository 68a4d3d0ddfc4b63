// Which sentences the Studio works on.

import { scrollPane } from '../listen/prose.ts'
import { paintRanges } from './text.ts'
import { NO_SELECTION, opened, type Selection, tool } from './tool-state.ts'
import { isSpeakable } from './tool-words.ts'

const MOST_SENTENCES = 40
const MOST_WORDS = 300

/** Leaves the last fix's result, and the side panel, as they are. */
export function holdSelection(selection: Selection) {
  const marked = getSelection()
  // Words that stayed marked would be taken for a new drag.
  if (!selection.range && tool.screen?.text.element.contains(marked?.anchorNode ?? null)) marked?.removeAllRanges()
  tool.selection = selection
  tool.screen?.text.wear('selected', selection.ids)
  paintRanges('xa-drag', selection.range ? [selection.range] : [])
}

export function centreLine(id: string) {
  const { pane, text } = tool.screen ?? {}
  const span = text?.spanOf(id)
  if (pane && span) scrollPane(pane, span, Math.max(0, (pane.clientHeight - span.offsetHeight) / 2))
}

export function select(id: string, { centre = false, words = '' } = {}) {
  const { ids } = tool.selection
  if (ids.length !== 1 || ids[0] !== id) tool.fixed = null
  holdSelection({ ids: [id], words: words.slice(0, MOST_WORDS), range: null })
  tool.screen?.drawPanel()
  if (centre) centreLine(id)
}

export function selectMany(ids: readonly string[], words: string, range: Range | null) {
  tool.fixed = null
  holdSelection({ ids: ids.slice(0, MOST_SENTENCES), words: words.slice(0, MOST_WORDS), range })
  tool.screen?.drawPanel()
  tool.screen?.focusFixBox()
}

export function clearSelection() {
  tool.fixed = null
  holdSelection(NO_SELECTION)
  tool.screen?.drawPanel()
}

/** The part of a sentence's words that a range covers. */
function coveredBy(range: Range, words: Text) {
  if (!range.intersectsNode(words)) return ''
  const from = range.startContainer === words ? range.startOffset : 0
  return words.data.slice(from, range.endContainer === words ? range.endOffset : undefined)
}

/** Makes the Studio's selection of the words that the person dragged over. */
export function selectDragged() {
  const open = opened()
  const dragged = getSelection()
  if (!open || !dragged?.rangeCount || dragged.isCollapsed) return
  const { text } = open.screen
  const range = dragged.getRangeAt(0).cloneRange()
  if (!text.element.contains(range.commonAncestorContainer)) return
  const touched = open.chapter.lines
    .map(line => ({ line, covered: coveredBy(range, text.wordsOf(line.id) ?? new Text()) }))
    .filter(({ covered }) => covered.trim())
  const ids = touched.flatMap(({ line }) => (isSpeakable(line) ? line.id : []))
  const words = touched.map(({ covered }) => covered).join(' ')
  if (ids.length) selectMany(ids, words.replace(/\s+/g, ' ').trim(), range)
}
