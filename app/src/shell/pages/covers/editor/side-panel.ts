// The right side: the lettering, the versions, or the picture while it is being moved.

import { type Child, h } from '../../../kit/elements.ts'
import { QF } from '../../../lib.ts'
import { designPanel } from '../classic/design-panel.ts'
import { linePanel } from '../classic/line-panel.ts'
import { chosenLine, lineName } from '../classic/lines.ts'
import { picturePanel } from './framing.ts'
import type { Editor } from './types.ts'
import { versions } from './versions.ts'

/** Draws a region again, and leaves the caret where it was in the field that is typed in. */
function redrawTyping(root: HTMLElement, draw: () => Child) {
  const before = document.activeElement
  QF.redraw(root, draw)
  const now = document.activeElement
  const isText = (field: Element | null): field is HTMLInputElement => !!field?.matches('input[type="text"]')
  if (now !== before && isText(before) && isText(now)) now.setSelectionRange(before.selectionStart, before.selectionEnd)
}

/** Answers the function that draws it. */
export function sidePanel(E: Editor, root: HTMLElement) {
  const tabs = h('div.tabs', { role: 'tablist', 'aria-label': 'Lettering and versions' })
  const body = h('div.cover-panel')
  const versionsPanel = versions(E)
  root.append(tabs, body)
  /** Each panel comes back scrolled as it was left. */
  const scrolls = new Map<string, number>()
  let showing = ''

  function tab(id: Editor['tab'], label: string) {
    const onclick = () => {
      E.tab = id
      paintSide()
    }
    return h('button.tab', { type: 'button', role: 'tab', 'aria-selected': String(E.tab === id), onclick }, label)
  }

  function content(): [name: string, draw: () => Child] {
    if (E.artMode) return ['picture', () => picturePanel(E)]
    if (E.tab === 'versions') return ['versions', versionsPanel]
    const name = E.sel ? 'part' : 'whole'
    if (E.tools.isArt()) return [name, E.tools.panel]
    return [name, () => (chosenLine(E) ? linePanel(E) : designPanel(E))]
  }

  function paintSide() {
    const line = chosenLine(E)
    const [name, draw] = content()
    tabs.hidden = E.artMode
    QF.redraw(tabs, () => [tab('edit', line ? lineName(line) : 'Lettering'), tab('versions', 'Versions')])
    if (name !== showing) scrolls.set(showing, body.scrollTop)
    redrawTyping(body, draw)
    if (name !== showing) body.scrollTop = scrolls.get(name) ?? 0
    showing = name
    E.tools.paintChoices()
  }

  return paintSide
}
