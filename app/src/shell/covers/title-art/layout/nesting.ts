// Title lines of some looks reach into each other, the tail of a letter into the gap below it. Here is how far they may
// before their letters touch.

import type { Outline } from '../drawing/paths.ts'
import { num } from '../numbers.ts'
import type { Placed } from '../record.ts'
import { st } from '../style.ts'

type Line = Pick<Placed, 'it' | 'px'> & { outline: Outline }

/** The cover's width in columns. */
const COLUMNS = 160
/** Between two letters, in cover widths. */
const AIR = 0.008

/** In each column the highest point of a line's letters, or the lowest, from its middle; `side` is 1 for the lowest. */
function skyline({ outline, it }: Line, cx: number, side: 1 | -1, W: number) {
  const angle = (num(it.rotate, 0) * Math.PI) / 180
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)]
  const reach = new Array<number>(COLUMNS).fill(Number.NEGATIVE_INFINITY)
  const { commands, numbers } = outline
  let before: [column: number, y: number] | undefined
  let at = 0
  for (const [letter, count] of commands) {
    if (letter === 'M') before = undefined
    for (const end = at + count; at < end; at += 2) {
      const [x, y] = [numbers[at]!, numbers[at + 1]!]
      const column = Math.floor(((cx + x * cos - y * sin) / W) * COLUMNS)
      const here = side * (x * sin + y * cos)
      const [from, height] = before ?? [column, here]
      for (let i = Math.max(0, Math.min(from, column)); i <= Math.min(COLUMNS - 1, Math.max(from, column)); i++)
        reach[i] = Math.max(reach[i]!, here, height)
      before = [column, here]
    }
  }
  return reach
}

const edgeOf = ({ it, px }: Line) => {
  const { strokes, extrude } = st(it.style)
  return (strokes.reduce((sum, { w }) => sum + w, 0) + (extrude?.depth ?? 0)) * px
}

/** The least distance between the middles of two lines, one under the other, that stand at `across`. */
export function leastApart<Own extends Line>(upper: Own, lower: Own, across: (line: Own) => number, W: number) {
  const [foot, head] = [skyline(upper, across(upper), 1, W), skyline(lower, across(lower), -1, W)]
  const near = foot.map((reach, column) => reach + head[column]!)
  return Math.max(...near) + edgeOf(upper) + edgeOf(lower) + AIR * W
}
