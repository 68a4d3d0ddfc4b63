// "Move artwork": which part of the picture shows, and how near.

import { clamp } from '../../../../common/values.ts'
import { h } from '../../../kit/elements.ts'
import { asPercent, slider } from '../../../kit/slider.ts'
import { QF } from '../../../lib.ts'
import { row, tip } from '../controls.ts'
import { drag } from './pointer.ts'
import type { Editor } from './types.ts'

/** The picture goes a little further than the pointer. */
const GEARING = 1.2

function reframe(E: Editor, change: Partial<Editor['doc']['fit']>) {
  const { x, y, zoom } = { ...E.doc.fit, ...change }
  E.doc.fit = { x: clamp(x, 0, 1), y: clamp(y, 0, 1), zoom: clamp(zoom, 1, 3) }
  E.soon()
}

export function dragArtwork(E: Editor, press: PointerEvent, overlay: HTMLElement) {
  const { x, y } = E.doc.fit
  drag(press, overlay, {
    after: 0,
    move: (dx, dy) => reframe(E, { x: x - (dx / E.cw) * GEARING, y: y - (dy / E.ch) * GEARING }),
    end: () => E.commit(true),
  })
}

/** By an arrow key: the room that a picture has to move in is small, so it takes larger steps than words do. */
export function nudgeArtwork(E: Editor, { dx, dy }: { dx: number; dy: number }) {
  reframe(E, { x: E.doc.fit.x - 5 * dx, y: E.doc.fit.y - 5 * dy })
  E.commit()
}

export function zoomArtwork(E: Editor, wheel: WheelEvent) {
  if (!wheel.deltaY) return
  wheel.preventDefault()
  reframe(E, { zoom: E.doc.fit.zoom * (wheel.deltaY < 0 ? 1.04 : 0.96) })
  E.commit()
  E.paintSide()
}

export function picturePanel(E: Editor) {
  function zoomTo(zoom: number) {
    reframe(E, { zoom })
    E.commit()
  }

  function centre() {
    reframe(E, { x: 0.5, y: 0.5, zoom: 1 })
    E.commit(true)
    E.paintSide()
  }

  return [
    h('h2', 'The picture'),
    tip('info', 'Drag the picture on the cover to choose which part shows.'),
    slider('Zoom', { min: 1, max: 3, step: 0.01, says: asPercent }, E.doc.fit.zoom, zoomTo),
    row(
      QF.btn('', null, 'Centre it again', centre),
      QF.btn('primary', null, 'Done', () => E.setMode('')),
    ),
  ]
}
