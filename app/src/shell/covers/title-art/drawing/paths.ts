// Outlines as path data with absolute M, L, Q, C and Z: walked, measured, and drawn for plates and ornaments.

import { r1 } from '../numbers.ts'

export interface Box {
  x0: number
  y0: number
  x1: number
  y1: number
}

/** A path taken apart, for several steps in a row: each command with how many numbers it has, and all numbers. */
export interface Outline {
  commands: [letter: string, numbers: number][]
  numbers: number[]
}

const TOKEN = /[mlqcz]|-?\d*\.?\d+(?:e[-+]?\d+)?/gi

export function readPath(path: string): Outline {
  const outline: Outline = { commands: [], numbers: [] }
  const { commands, numbers } = outline
  const close = () => {
    const last = commands.at(-1)
    // A number without a partner is no point.
    if (last && last[1] % 2) {
      last[1]--
      numbers.pop()
    }
  }
  for (const token of path.match(TOKEN) ?? []) {
    const code = token.charCodeAt(0)
    if (code > 64) {
      close()
      commands.push([token.toUpperCase(), 0])
    } else if (commands.length) {
      commands.at(-1)![1]++
      numbers.push(Number(token))
    }
  }
  close()
  return outline
}

export function writePath({ commands, numbers }: Outline) {
  let path = ''
  let at = 0
  for (const [letter, count] of commands) {
    path += letter
    for (let i = 0; i < count; i++) path += (i ? ' ' : '') + numbers[at++]
  }
  return path
}

type Move = (x: number, y: number) => readonly [number, number]

/** Every point moved and rounded to one decimal. */
export function moveOutline({ commands, numbers }: Outline, to: Move): Outline {
  const moved = new Array<number>(numbers.length)
  for (let i = 0; i < numbers.length; i += 2) {
    const [x, y] = to(numbers[i]!, numbers[i + 1]!)
    moved[i] = r1(x)
    moved[i + 1] = r1(y)
  }
  return { commands, numbers: moved }
}

/** The box of all points, those that only guide a curve included. */
export function outlineBox({ numbers }: Outline): Box {
  if (!numbers.length) return { x0: 0, y0: 0, x1: 0, y1: 0 }
  const box = { x0: numbers[0]!, y0: numbers[1]!, x1: numbers[0]!, y1: numbers[1]! }
  for (let i = 0; i < numbers.length; i += 2) {
    const [x, y] = [numbers[i]!, numbers[i + 1]!]
    if (x < box.x0) box.x0 = x
    if (x > box.x1) box.x1 = x
    if (y < box.y0) box.y0 = y
    if (y > box.y1) box.y1 = y
  }
  return box
}

/** About how thick the strokes of letters are: their area by half their length round. */
export function strokeOf({ commands, numbers }: Outline) {
  let [area, length, at] = [0, 0, 0]
  let [x, y] = [0, 0]
  let start: readonly [number, number] = [0, 0]
  const lineTo = (toX: number, toY: number) => {
    area += x * toY - toX * y
    length += Math.hypot(toX - x, toY - y)
    ;[x, y] = [toX, toY]
  }
  for (const [letter, count] of commands) {
    if (letter === 'Z') lineTo(...start)
    for (const end = at + count; at < end; at += 2) {
      const point = [numbers[at]!, numbers[at + 1]!] as const
      if (letter !== 'M') lineTo(...point)
      else [start, [x, y]] = [point, point]
    }
  }
  return length ? Math.abs(area) / length : 0
}

export const mapPath = (path: string, to: Move) => writePath(moveOutline(readPath(path), to))
export const boxOf = (path: string) => outlineBox(readPath(path))

type Point = readonly [x: number, y: number]
const at = ([x, y]: Point) => `${r1(x)} ${r1(y)}`
const closed = (...points: Point[]) => `M${points.map(at).join(' L')} Z`

/** The outline of a plate or badge about (0, 0). The badge shapes keep their proportions in any box. */
export function platePath(shape: string, w: number, h: number) {
  const [a, b] = [w / 2, h / 2]
  const notch = Math.min(0.45 * h, 0.08 * w)
  const r = Math.max(a, b)
  switch (shape) {
    case 'banner':
      return closed([-a, -b], [a, -b], [a - notch, 0], [a, b], [-a, b], [-a + notch, 0])
    case 'tag':
      return closed([-a + notch, -b], [a - notch, -b], [a, 0], [a - notch, b], [-a + notch, b], [-a, 0])
    case 'slab': {
      const s = 0.35 * h
      return closed([-a + s, -b], [a + s, -b], [a - s, b], [-a - s, b])
    }
    case 'plaque': {
      const c = Math.min(0.32 * h, 0.06 * w)
      const scoop = (by: Point, to: Point) => ` Q${at(by)} ${at(to)}`
      return [
        `M${at([-a + c, -b])} L${at([a - c, -b])}${scoop([a - c, -b + c], [a, -b + c])}`,
        ` L${at([a, b - c])}${scoop([a - c, b - c], [a - c, b])}`,
        ` L${at([-a + c, b])}${scoop([-a + c, b - c], [-a, b - c])}`,
        ` L${at([-a, -b + c])}${scoop([-a + c, -b + c], [-a + c, -b])} Z`,
      ].join('')
    }
    case 'hex':
      return closed(
        ...[30, 90, 150, 210, 270, 330].map((degrees): Point => {
          const angle = (degrees * Math.PI) / 180
          return [r * Math.cos(angle), r * Math.sin(angle)]
        }),
      )
    case 'diamond':
      return closed([0, -1.15 * r], [1.15 * r, 0], [0, 1.15 * r], [-1.15 * r, 0])
    case 'circle': {
      const k = 0.5523 * r
      const curve = (...points: Point[]) => ` C${points.map(at).join(' ')}`
      return `M${at([0, -r])}${curve([k, -r], [r, -k], [r, 0])}${curve([r, k], [k, r], [0, r])}${curve([-k, r], [-r, k], [-r, 0])}${curve([-r, -k], [-k, -r], [0, -r])} Z`
    }
    case 'shield': {
      const low = ` Q${at([0.8 * r, 0.75 * r])} ${at([0, 1.1 * r])} Q${at([-0.8 * r, 0.75 * r])} ${at([-0.85 * r, 0.1 * r])}`
      return `M${at([-0.85 * r, -r])} L${at([0.85 * r, -r])} L${at([0.85 * r, 0.1 * r])}${low} Z`
    }
    default:
      return closed([-a, -b], [a, -b], [a, b], [-a, b])
  }
}

/** Curves through the points, from the first, where the path already is. */
const smooth = (points: Point[]) =>
  points
    .slice(1)
    .map((to, i) => {
      const from = points[i]!
      const [before, after] = [points[i - 1] ?? from, points[i + 2] ?? to]
      const out: Point = [from[0] + (to[0] - before[0]) / 6, from[1] + (to[1] - before[1]) / 6]
      const into: Point = [to[0] - (after[0] - from[0]) / 6, to[1] - (after[1] - from[1]) / 6]
      return ` C${[out, into, to].map(at).join(' ')}`
    })
    .join('')

/** The outline of an ornament about (0, 0), `w` wide, its strokes `t` thick. */
export function ornamentPath(ornament: string, w: number, t: number) {
  const a = w / 2
  const bar = (x0: number, x1: number) => closed([x0, -t / 2], [x1, -t / 2], [x1, t / 2], [x0, t / 2])
  const wedge = (x0: number, x1: number) => closed([x0, -t / 2], [x1, 0], [x0, t / 2])
  const lozenge = (x: number, r: number) => closed([x, -r], [x + r, 0], [x, r], [x - r, 0])
  switch (ornament) {
    case 'diamond': {
      const r = 2.6 * t
      return [
        wedge(-2.2 * r, -a),
        wedge(2.2 * r, a),
        lozenge(0, r),
        lozenge(-1.6 * r, 0.45 * r),
        lozenge(1.6 * r, 0.45 * r),
      ].join(' ')
    }
    case 'dots': {
      const r = 1.6 * t
      return [lozenge(-4 * r, r), lozenge(0, 1.4 * r), lozenge(4 * r, r)].join(' ')
    }
    case 'flourish': {
      const line: Point[] = [
        [0, 0],
        [0.25 * a, -3 * t],
        [0.55 * a, 2.4 * t],
        [0.8 * a, 0],
        [0.92 * a, -1.6 * t],
        [0.98 * a, -0.4 * t],
        [0.9 * a, 0.6 * t],
      ]
      // Any thinner, and the ends of the curl break up.
      const lower = line.map(([x, y]): Point => [x, y + 0.9 * t * Math.max(0.2, 1 - x / a)])
      const scroll = (side: number) => {
        // Both are drawn the same way round, or they would cut each other out where they meet.
        const edges = side > 0 ? [line, lower] : [lower, line]
        const [there, home] = edges.map(points => points.map(([x, y]): Point => [side * x, y])) as [Point[], Point[]]
        home.reverse()
        return `M${at(there[0]!)}${smooth(there)} L${at(home[0]!)}${smooth(home)} Z`
      }
      return [scroll(1), scroll(-1), lozenge(0, 2.2 * t)].join(' ')
    }
    case 'wings':
      return [wedge(-3 * t, -a), wedge(3 * t, a), lozenge(0, 2 * t)].join(' ')
    default:
      return bar(-a, a)
  }
}
