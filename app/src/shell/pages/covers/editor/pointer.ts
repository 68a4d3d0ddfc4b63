// Following the pointer over the cover, for both kinds of lettering and for the artwork.

import type { PlacedBox } from '../../../covers/classic/index.ts'
import type { Editor } from './types.ts'

export interface Drag {
  /** Nothing happens until the pointer has gone so many pixels. */
  after: number
  /** In screen pixels from the press. */
  move(dx: number, dy: number): void
  end(moved: boolean): void
}

/** Holds the pointer from a press until it is let go. */
export function drag(press: PointerEvent, on: HTMLElement, { after, move, end }: Drag) {
  const over = new AbortController()
  let moved = false

  function follow({ clientX, clientY }: PointerEvent) {
    const [dx, dy] = [clientX - press.clientX, clientY - press.clientY]
    moved ||= Math.hypot(dx, dy) >= after
    if (moved) move(dx, dy)
  }

  function letGo() {
    over.abort()
    end(moved)
  }

  on.setPointerCapture(press.pointerId)
  on.addEventListener('pointermove', follow, { signal: over.signal })
  for (const ending of ['pointerup', 'pointercancel']) on.addEventListener(ending, letGo, { signal: over.signal })
}

/** By its place: of all that a finger covers, a browser names the words, which are a button. */
export function isOnGrip({ clientX, clientY, pointerType }: PointerEvent, overlay: HTMLElement) {
  const grip = overlay.querySelector<HTMLElement>('.cover-grip')!
  const { x, y, width, height } = grip.getBoundingClientRect()
  const reach = pointerType === 'touch' ? grip.offsetWidth : grip.offsetWidth / 2
  return Math.hypot(clientX - x - width / 2, clientY - y - height / 2) < reach
}

/** A test of whether a box, turned by its angle and grown by some canvas pixels, holds the press. */
export function holdsPress({ dpr }: Editor, press: MouseEvent, overlay: HTMLElement) {
  const { left, top } = overlay.getBoundingClientRect()
  const [x, y] = [(press.clientX - left) * dpr, (press.clientY - top) * dpr]
  return ({ x0, y0, x1, y1, block }: PlacedBox, across: number, down = across) => {
    const [dx, dy] = [x - (x0 + x1) / 2, y - (y0 + y1) / 2]
    const angle = (block.rotate * Math.PI) / 180
    const [along, over] = [dx * Math.cos(angle) + dy * Math.sin(angle), dy * Math.cos(angle) - dx * Math.sin(angle)]
    return Math.abs(along) <= (x1 - x0) / 2 + across && Math.abs(over) <= (y1 - y0) / 2 + down
  }
}

const ARROWS = new Map([
  ['ArrowLeft', [-1, 0]],
  ['ArrowRight', [1, 0]],
  ['ArrowUp', [0, -1]],
  ['ArrowDown', [0, 1]],
])

/** How far an arrow key moves something, as shares of the cover's width and height; null for any other key. */
export function nudgeOf({ key, shiftKey }: KeyboardEvent) {
  const way = ARROWS.get(key)
  const step = shiftKey ? 0.02 : 0.004
  return way ? { dx: way[0] * step, dy: way[1] * step } : null
}

export const isDelete = ({ key }: KeyboardEvent) => key === 'Delete' || key === 'Backspace'
