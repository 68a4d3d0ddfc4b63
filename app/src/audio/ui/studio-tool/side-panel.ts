// The Studio's right-hand column: about the selected sentences, or else about the chapter.

import { add, btn, clear, h } from '../../../shell/kit/elements.ts'
import { recordedOf } from '../book/standing.ts'
import { note } from '../kit/controls.ts'
import { A } from '../kit/lib.ts'
import { part } from './part.ts'
import { sendTyped } from './reading.ts'
import { rerecordChapter } from './recording.ts'
import { type Panel, sentencePanel, severalPanel } from './sentence-panel.ts'
import { type Open, opened, selectedLine, tool } from './tool-state.ts'
import { chapterFacts } from './tool-words.ts'

/**
 * Keeps the Studio's right-hand column in step with the selection. `draw` makes a key from the
 * chapter and the selected ids: while it stays the same, the panel at hand is refreshed in place,
 * and when it changes, a new one is built. Without a selected line the column is about the
 * chapter, otherwise about one sentence or several.
 */
function chapterPanel(): Panel {
  const head = part(h('div'), ([title, facts]: string[]) => [h('h2.tool-panel-title', title), h('small.dim', facts)])
  const again = btn('', 'refresh-cw', 'Re-record whole chapter', rerecordChapter)
  const how =
    'Select a sentence to hear it, see what the check found, try other takes, re-record it, or change how it is read.'
  const tip = 'To start a new scene, select its first sentence and press “Scene break before”.'
  return {
    children: [head, h('p.dim', how), again, note('', tip)],
    show({ chapter }) {
      head.show([chapter.title, chapterFacts(chapter)])
      again.hidden = !recordedOf(chapter.stats)
    },
  }
}

export function sidePanel() {
  const element = h('aside.tool-panel', { 'aria-label': 'Side panel' })
  let shown: { about: string; panel: Panel } | null = null

  function change(open: Open, about: string) {
    const line = selectedLine()
    const panel = !line ? chapterPanel() : tool.selection.ids.length > 1 ? severalPanel() : sentencePanel(open, line)
    shown = { about, panel }
    // Called while the old panel's fields are still in the page; `clear` removes them below.
    sendTyped()
    // Removing the focused element would leave the keyboard with nothing, so the text pane takes
    // it first.
    if (element.contains(document.activeElement)) open.screen.pane.focus({ preventScroll: true })
    add(clear(element), panel.children)
    element.scrollTop = 0
    panel.show(open)
    A.paintPlay()
  }

  /** A new take adds rows above the field that is being typed in. */
  function update(open: Open, panel: Panel) {
    const { activeElement } = document
    const held = element.contains(activeElement) ? activeElement : null
    const before = held?.getBoundingClientRect().top ?? 0
    panel.show(open)
    if (!held?.isConnected) return
    // If the field was 300 px down and is now at 348, scrolling by 48 puts it back under the
    // person's eyes. A hidden field measures as 0 and must not cause a scroll.
    const moved = held.getBoundingClientRect().top - before
    if (moved && held.checkVisibility()) element.scrollTop += moved
  }

  function draw() {
    const open = opened()
    if (!open) return
    // The first selected id decides: if it is no longer in the chapter, the key is the chapter id
    // alone and the chapter's panel comes up.
    const about = [open.cid, ...(selectedLine() ? tool.selection.ids : [])].join()
    if (shown?.about === about) update(open, shown.panel)
    else change(open, about)
  }

  return { element, draw, focusFixBox: () => element.querySelector('textarea')?.focus({ preventScroll: true }) }
}
