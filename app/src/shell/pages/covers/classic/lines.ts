// Choosing, moving and sizing the lines of classic lettering. Such a design is changed in place.

import { clamp } from '../../../../common/values.ts'
import { type Block, type ClassicDesign, QFCover } from '../../../covers/classic/index.ts'
import { drag, holdsPress, isDelete, isOnGrip, nudgeOf } from '../editor/pointer.ts'
import type { Editor } from '../editor/types.ts'

/** A centred line so near the middle snaps to it. */
const SNAP = 0.014
export const LINE_SIZE = { min: 0.012, max: 0.42 }

export const classicOf = ({ doc: { design } }: Editor) => (design && design.kind !== 'art' ? design : null)

export const chosenLine = (E: Editor) => classicOf(E)?.blocks.find(({ id }) => id === E.sel)

export const lineName = ({ role }: Block) => QFCover.ROLES[role] ?? 'Text'

/** The two ways in which a control changes the design: a choice is a step at once, a slider when it rests. */
export function edits(E: Editor) {
  function change(work: (design: ClassicDesign) => unknown) {
    const design = classicOf(E)
    if (!design) return
    work(design)
    // New artwork leaves the shading of such a design alone.
    design.source = 'edited'
  }
  return {
    chosen(work: (design: ClassicDesign) => unknown) {
      change(work)
      E.commit(true)
      E.repaint()
      E.paintSide()
    },
    moved(work: (design: ClassicDesign) => unknown) {
      change(work)
      E.commit()
      E.soon()
    },
  }
}

export function resize(line: Block, size: number) {
  line.size = clamp(size, LINE_SIZE.min, LINE_SIZE.max)
  line.grow = false
  if (line.maxSize) line.maxSize = Math.max(line.maxSize, line.size)
}

export function hideLine(E: Editor, line: Block) {
  E.sel = ''
  edits(E).chosen(() => {
    line.hidden = true
  })
}

/** A line that follows its group stays where it is, and from now on stands alone. */
function setFree(E: Editor, line: Block) {
  const design = classicOf(E)
  if (design && line.group) QFCover.freeGroup(design, E.placed, line.group, E.cw * E.dpr, E.ch * E.dpr)
}

function moveTo(line: Block, x: number, y: number) {
  line.x = clamp(x, -0.1, 1.1)
  line.y = clamp(y, -0.05, 1.05)
}

function lineUnder(E: Editor, press: PointerEvent, overlay: HTMLElement) {
  const holds = holdsPress(E, press, overlay)
  const margin = 8 * E.dpr
  const topFirst = E.placed.toReversed()
  const words = topFirst.find(each => each.block.role !== 'rule' && holds(each, margin))
  return (words ?? topFirst.find(each => holds(each, margin, 1.6 * margin)))?.block.id ?? ''
}

export function pressLine(E: Editor, press: PointerEvent, overlay: HTMLElement) {
  const onGrip = isOnGrip(press, overlay)
  E.select(onGrip ? E.sel : lineUnder(E, press, overlay))
  const line = chosenLine(E)
  const box = E.placed.find(({ block }) => block.id === E.sel)
  if (!line || !box) return
  const height = (box.y1 - box.y0) / E.dpr
  let start: Pick<Block, 'x' | 'y' | 'size'> | undefined

  function move(dx: number, dy: number) {
    if (!line) return
    if (!start && !onGrip) setFree(E, line)
    start ??= { ...line }
    if (onGrip) resize(line, start.size * Math.max(0.2, (height + 2 * dy) / Math.max(8, height)))
    else {
      const x = start.x + dx / E.cw
      E.guide = line.align === 'center' && Math.abs(x - 0.5) < SNAP
      moveTo(line, E.guide ? 0.5 : x, start.y + dy / E.ch)
    }
    E.soon()
  }

  function end(moved: boolean) {
    E.guide = false
    if (moved) edits(E).chosen(() => {})
  }

  drag(press, overlay, { after: 4, move, end })
}

/** True when the key was used. */
export function keyOnLine(E: Editor, event: KeyboardEvent) {
  const line = chosenLine(E)
  const nudge = nudgeOf(event)
  if (!line || !(nudge || isDelete(event))) return false
  if (nudge) {
    setFree(E, line)
    edits(E).moved(() => moveTo(line, line.x + nudge.dx, line.y + nudge.dy))
  } else hideLine(E, line)
  return true
}

/** Shades new artwork behind the words, unless the design was changed by hand. */
export function reshade(E: Editor) {
  const design = classicOf(E)
  if (!design || design.source === 'edited' || !E.analysis) return
  const bands = { top: E.analysis.bands[0], bottom: E.analysis.bands[2] }
  for (const end of ['top', 'bottom'] as const)
    if (design.blocks.some(({ group, hidden }) => group === end && !hidden))
      design.scrim[end] = QFCover.scrimFor(bands[end], design.colors.ink)
}
