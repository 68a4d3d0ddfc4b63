// Moving and sizing vector lettering by hand: one group of words, or all of it.

import { clamp } from '../../../../common/values.ts'
import type { PlacedBox } from '../../../covers/classic/index.ts'
import { type Op, QFTitleArt } from '../../../covers/title-art/index.ts'
import { drag, holdsPress, isDelete, isOnGrip, nudgeOf } from '../editor/pointer.ts'
import type { Editor } from '../editor/types.ts'
import { artDesign, change, changeSoftly, composed, here, hidePart } from './changes.ts'

const layerOf = (E: Editor) => composed(E)?.layer ?? { scale: 1, dx: 0, dy: 0 }

interface Gesture {
  after: number
  /** Shows the movement, and answers the op that would make it last. */
  show(dx: number, dy: number): Op
  done(): void
}

/** Nothing reaches the project before the pointer is let go. */
function follow(E: Editor, press: PointerEvent, overlay: HTMLElement, { after, show, done }: Gesture) {
  const began = E.doc.design?.id
  let op: Op | undefined
  drag(press, overlay, {
    after,
    move(dx, dy) {
      op = here(E, show(dx, dy))
    },
    end() {
      done()
      if (op && E.doc.design?.id === began) change(E, op)
    },
  })
}

function layerGesture(E: Editor, onGrip: boolean): Gesture {
  const layer = layerOf(E)
  const box = E.layerBox()
  const height = box ? Math.max(20, box.y1 - box.y0) : 200
  const lift = E.lift()

  function resize(_: number, dy: number) {
    const scale = clamp((layer.scale * (height + dy)) / height, 0.3, 2.5)
    lift.move(0, 0, scale / layer.scale)
    return { layer: { scale } }
  }

  function move(dx: number, dy: number) {
    lift.move(dx, dy)
    return { layer: { dx: layer.dx + dx / E.cw, dy: layer.dy + dy / E.ch } }
  }

  return { after: 3, show: onGrip ? resize : move, done: lift.drop }
}

function partMove(E: Editor, id: string): Gesture {
  // A part moves inside the lettering, which may be scaled as a whole: it has to stay under the pointer.
  const { scale } = layerOf(E)
  const lift = E.lift(id)
  return {
    after: 4,
    show(dx, dy) {
      lift.move(dx, dy)
      return { to: id, set: { dx: dx / E.cw / scale, dy: dy / E.ch / scale } }
    },
    done: lift.drop,
  }
}

/** Its neighbours make room, and the cover's width sets a limit: so this shows the real lettering. */
function partResize(E: Editor, { block, y0, y1 }: PlacedBox): Gesture {
  const height = Math.max(6, (y1 - y0) / E.dpr)
  return {
    after: 4,
    show(_, dy) {
      const percent = Math.round((Math.max(0.2, (height + dy) / height) - 1) * 1000) / 10
      const op = { to: block.id, set: { size: `${percent >= 0 ? '+' : ''}${percent}%` } }
      const design = artDesign(E)
      E.preview = design && QFTitleArt.withOps(design, [here(E, op)])
      E.soon()
      return op
    },
    done() {
      E.preview = null
      E.soon()
    },
  }
}

function partUnder(E: Editor, press: PointerEvent, overlay: HTMLElement) {
  const holds = holdsPress(E, press, overlay)
  return E.placed.findLast(each => holds(each, 0)) ?? E.placed.findLast(each => holds(each, 8))
}

export function pressLettering(E: Editor, press: PointerEvent, overlay: HTMLElement) {
  const onGrip = isOnGrip(press, overlay)
  if (E.layerMode) return follow(E, press, overlay, layerGesture(E, onGrip))
  const part = onGrip ? E.placed.find(({ block }) => block.id === E.sel) : partUnder(E, press, overlay)
  E.select(part?.block.id ?? '')
  if (part) follow(E, press, overlay, onGrip ? partResize(E, part) : partMove(E, part.block.id))
}

/** True when the key was used. */
export function keyOnLettering(E: Editor, event: KeyboardEvent) {
  const nudge = nudgeOf(event)
  const isChosen = !!E.sel && composed(E)?.items.some(({ id }) => id === E.sel)
  if (nudge && E.layerMode) {
    const { dx, dy } = layerOf(E)
    changeSoftly(E, here(E, { layer: { dx: dx + nudge.dx, dy: dy + nudge.dy } }))
  } else if (nudge && isChosen) changeSoftly(E, here(E, { to: E.sel, set: nudge }))
  else if (isDelete(event) && isChosen) hidePart(E, E.sel)
  else return false
  return true
}
