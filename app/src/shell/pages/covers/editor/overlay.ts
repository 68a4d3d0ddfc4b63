// What lies over the cover: a button on every group of words, for the keyboard; the box round the chosen ones; and the
// surface that takes the pointer.

import { type PlacedBox, QFCover } from '../../../covers/classic/index.ts'
import { QFTitleArt } from '../../../covers/title-art/index.ts'
import { h } from '../../../kit/elements.ts'
import { lineName, pressLine } from '../classic/lines.ts'
import { partName } from '../lettering/changes.ts'
import { dragArtwork, zoomArtwork } from './framing.ts'
import { nudgeOf } from './pointer.ts'
import type { Box, Editor } from './types.ts'

const SIZE_WORDS = 'Drag to make it larger or smaller'
const SIZE_ALL = 'Drag to make all the lettering larger or smaller'

/** `k` brings the box to screen pixels. */
function placeAt(element: HTMLElement, { x0, y0, x1, y1 }: Box, k: number, grown: number, degrees = 0) {
  Object.assign(element.style, {
    width: `${(x1 - x0) * k + 2 * grown}px`,
    height: `${(y1 - y0) * k + 2 * grown}px`,
    transform: `translate(${x0 * k - grown}px, ${y0 * k - grown}px) rotate(${degrees}deg)`,
  })
}

function nameOf({ doc, lettering }: Editor, { block: { id } }: PlacedBox) {
  const part = lettering?.comp.items.find(each => each.id === id)
  const line = doc.design?.kind === 'art' ? undefined : doc.design?.blocks.find(each => each.id === id)
  const said = part
    ? [partName(part), QFTitleArt.textOf(doc, { ...part, upper: false })]
    : line && [lineName(line), QFCover.textOf(doc, { ...line, upper: false })]
  return said?.filter(Boolean).join(': ') || 'Words'
}

export function overlay(E: Editor) {
  const buttons = new Map<string, HTMLElement>()
  const grip = h('i.cover-grip')
  const box = h('div.cover-chosen', { hidden: true }, grip)
  const guide = h('div.cover-guide', { hidden: true })
  const view = h(
    'div.cover-overlay',
    { role: 'group', 'aria-label': 'The words on the cover', tabindex: -1 },
    guide,
    box,
  )

  function buttonFor(id: string) {
    // A press of the pointer is the surface's business; what comes here came from the keyboard.
    const onclick = ({ detail }: MouseEvent) => detail || E.select(id)
    // An arrow key moves the words that have the keyboard, chosen before or not.
    const onkeydown = (event: KeyboardEvent) => nudgeOf(event) && E.select(id)
    const button = buttons.get(id) ?? h('button.cover-part', { type: 'button', onclick, onkeydown })
    if (!buttons.has(id)) buttons.set(id, view.insertBefore(button, guide))
    return button
  }

  function paintButtons(placed: PlacedBox[]) {
    for (const [id, button] of buttons) {
      if (placed.some(({ block }) => block.id === id)) continue
      if (button === document.activeElement) view.focus({ preventScroll: true })
      button.remove()
      buttons.delete(id)
    }
    for (const each of placed) {
      const button = buttonFor(each.block.id)
      button.ariaLabel = nameOf(E, each)
      button.ariaPressed = String(each.block.id === E.sel)
      placeAt(button, each, 1 / E.dpr, 0, each.block.rotate)
    }
  }

  function paint() {
    const moving = E.artMode || E.layerMode
    const layer = E.layerMode && E.layerBox()
    const chosen = !moving && E.placed.find(({ block }) => block.id === E.sel)
    paintButtons(moving ? [] : E.placed)
    view.classList.toggle('moving', moving)
    guide.hidden = !E.guide
    box.hidden = !layer && !chosen
    grip.hidden = !!chosen && chosen.block.role === 'rule'
    grip.title = layer ? SIZE_ALL : SIZE_WORDS
    if (layer) placeAt(box, layer, 1, 8)
    else if (chosen) placeAt(box, chosen, 1 / E.dpr, 6, chosen.block.rotate)
  }

  function press(event: PointerEvent) {
    if (event.button !== 0) return
    if (E.artMode) dragArtwork(E, event, view)
    else if (E.tools.isArt()) E.tools.pointer(event, view)
    else if (E.doc.design)
      pressLine(E, event, view)
      // The arrow keys are now for what was pressed, not for the field that was typed in last.
    ;(buttons.get(E.sel) ?? view).focus({ preventScroll: true })
  }

  view.addEventListener('pointerdown', press)
  view.addEventListener('mousedown', event => event.preventDefault())
  view.addEventListener('wheel', event => E.artMode && zoomArtwork(E, event), { passive: false })
  view.addEventListener('dblclick', () => {
    const chosen = E.placed.find(({ block }) => block.id === E.sel)
    if (chosen) E.focusField(chosen.block.role, { select: true })
  })

  return { view, paint }
}
