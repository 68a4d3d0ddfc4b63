// Title lines that stand one under another on a diagonal. A look can only say which way they step: how far depends on
// how tall their letters come out.

import type { Placed } from '../record.ts'
import { type Laid, shrink, turned } from './stacks.ts'

/** In cover widths: between two lines, to the other words on the diagonal, and to the cover's edges. */
const [LEADING, CLEAR, MARGIN] = [0.014, 0.03, 0.025]
const PASSES = 16

type Point = { x: number; y: number }

const mean = (values: number[]) => values.reduce((sum, n) => sum + n, 0) / values.length

/** Gives those lines their places, and makes them smaller until they keep clear of the edges and the other words. */
export function setSlope(placed: Laid[], W: number, H: number) {
  const lines = placed.filter(({ it }) => it.slope !== undefined)
  if (lines.length < 2) return
  const slope = lines[0].it.slope!
  const angle = (slope * Math.PI) / 180
  /** How far down the diagonal's own "down" a point lies. */
  const depth = ({ x, y }: Point) => y * Math.cos(angle) - x * Math.sin(angle)
  const asked = ({ it }: Pick<Placed, 'it'>): Point => ({ x: it.x * W, y: it.y * H })

  const points = lines.map(asked)
  const middle = { x: mean(points.map(({ x }) => x)), y: mean(points.map(({ y }) => y)) }
  const way = { x: points[1].x - points[0].x, y: points[1].y - points[0].y }
  // At a tilt that runs along the way itself, no step could part them.
  const stride = Math.max(depth(way), 0.3 * Math.hypot(way.x, way.y))

  const others = placed.filter(({ it }) => !it.group && it.rotate === slope && it.role !== 'title')
  const room = Math.min(...others.map(part => Math.abs(depth(asked(part)) - depth(middle)) - part.h / 2 - CLEAR * W))

  const isOnCover = (line: Laid) => {
    const { w, h } = turned(line)
    return Math.min(line.cx - w / 2, W - line.cx - w / 2, line.cy - h / 2, H - line.cy - h / 2) >= MARGIN * W
  }

  for (let pass = 1; ; pass++) {
    const height = lines.reduce((sum, { h }) => sum + h + LEADING * W, -LEADING * W)
    let top = -height / 2
    for (const line of lines) {
      const steps = (top + line.h / 2) / stride
      line.cx = middle.x + steps * way.x
      line.cy = middle.y + steps * way.y
      top += line.h + LEADING * W
    }
    if (pass === PASSES || (height / 2 <= room && lines.every(isOnCover))) return
    for (const line of lines) shrink(line, 0.96)
  }
}

/** The lowest that a turned part reaches between two upright lines. */
function lowestBetween({ it, w, h, cx, cy }: Laid, x0: number, x1: number) {
  const angle = (it.rotate * Math.PI) / 180
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)]
  const corners = [
    [-w, -h],
    [w, -h],
    [w, h],
    [-w, h],
  ].map(([x, y]): Point => ({ x: cx + (x * cos - y * sin) / 2, y: cy + (x * sin + y * cos) / 2 }))
  const reached = corners.flatMap((from, i) => {
    const to = corners[(i + 1) % 4]
    const cut = (x: number) => from.y + ((x - from.x) / (to.x - from.x)) * (to.y - from.y)
    const crossed = [x0, x1].filter(x => (x - from.x) * (x - to.x) < 0).map(cut)
    return from.x >= x0 && from.x <= x1 ? [from.y, ...crossed] : crossed
  })
  return Math.max(Number.NEGATIVE_INFINITY, ...reached)
}

/** A long tagline grows up from the foot of the cover: an author's name on the diagonal gives way. */
export function liftAuthor(placed: Laid[], W: number, H: number) {
  const foot = placed.filter(({ it }) => it.group === 'bottom')
  for (const part of placed) {
    const { it } = part
    if (it.role !== 'author' || it.group || !it.rotate) continue
    const over = foot.map(
      ({ cx, cy, w, h }) => lowestBetween(part, cx - w / 2, cx + w / 2) + LEADING * W - (cy - h / 2),
    )
    const lift = Math.max(0, ...over)
    if (!lift) continue
    part.cy -= lift
    // The title keeps clear of where it is now.
    part.it = { ...it, y: it.y - lift / H }
  }
}
