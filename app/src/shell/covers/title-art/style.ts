// Every style passes here before it reaches the drawing, wherever it came from: only known fills, well-formed colours and
// numbers in range get through.

import { clamp, isRecord, recordOf } from '../../../common/values.ts'
import { PART } from './defaults.ts'
import { isMetal } from './drawing/metals.ts'
import { isHex, num } from './numbers.ts'
import type { Edge, Fill, Part, Style } from './record.ts'
import type { Role } from './tables.ts'

/**
 * Values stay unknown, so each must be checked before it can enter a Style.
 */
export type Loose = Record<string, unknown>

export function safeFill(value: unknown): Fill {
  const fill = recordOf(value)
  // Copies only the known keys. An unknown metal falls through to the last line and becomes a
  // solid fill, white if it has no colour.
  if (fill.kind === 'metal' && isMetal(fill.metal)) return { kind: 'metal', metal: fill.metal }
  if (fill.kind === 'gradient' && Array.isArray(fill.stops)) {
    // Malformed stops are dropped before the cut to 8, so they take no places. Offsets are clamped
    // but not sorted: the given order stays.
    const stops = fill.stops
      .flatMap((stop): [number, string][] =>
        Array.isArray(stop) && isHex(stop[1]) ? [[clamp(num(stop[0], 0), 0, 1), stop[1]]] : [],
      )
      .slice(0, 8)
    // One stop makes no gradient, so fewer than two end as a solid fill.
    if (stops.length > 1) return { kind: 'gradient', stops }
  }
  return { kind: 'solid', color: isHex(fill.color) ? fill.color : '#ffffff' }
}

/** Edges from outside: well-formed colours, at most 4, outermost first. */
export function safeEdges(value: unknown, least = 0.002): Edge[] {
  // Edges without a proper colour go before the cut to 4. A missing width becomes 0.05, and a
  // width of 0 is raised to `least`, so an edge is removed by leaving it out, not by zero width.
  if (!Array.isArray(value)) return []
  return value
    .flatMap(edge => (isRecord(edge) && isHex(edge.color) ? [{ ...edge, color: edge.color }] : []))
    .slice(0, 4)
    .map(({ color, w, follows, chosen }: Loose & Pick<Edge, 'color'>) => ({
      color,
      w: clamp(num(w, 0.05), least, 0.3),
      ...(follows === true && { follows }),
      ...(chosen === true && { chosen }),
    }))
}

function safeGlow(value: unknown) {
  const { color, amt } = recordOf(value)
  // A missing amount counts as 0.5, while 0.01 or less means no glow at all; 3 is cut to 1.
  const amount = num(amt, 0.5)
  return isHex(color) && amount > 0.01 ? { color, amt: clamp(amount, 0, 1) } : null
}

function safeExtrude(value: unknown) {
  const { color, depth } = recordOf(value)
  // Unlike the glow, depth 0 doesn't switch this off: it is raised to 0.005. Only a missing or
  // malformed colour gives null.
  return isHex(color) ? { color, depth: clamp(num(depth, 0.05), 0.005, 0.2) } : null
}

/** The style with every key present and every value in its range. */
export function st(value: unknown): Style {
  // The default shadow comes first so that a given one wins. A style without the key gets 0.5, but
  // one holding an undefined shadow gets 0 from share.
  const style = { shadow: 0.5, ...recordOf(value) } as Loose
  const share = (key: string) => clamp(num(style[key], 0), 0, 1)
  return {
    fill: safeFill(style.fill),
    strokes: safeEdges(style.strokes),
    bevel: share('bevel'),
    inner: share('inner'),
    shadow: share('shadow'),
    glow: safeGlow(style.glow),
    texture: share('texture'),
    extrude: safeExtrude(style.extrude),
  }
}

/**
 * Doesn't check the colour; in makePart, st does so and turns a malformed one into white.
 */
export const solid = (color: string): Fill => ({ kind: 'solid', color })
/**
 * Falls back to gold, whereas safeFill would make an unknown metal a solid fill.
 */
export const metalFill = (metal: unknown): Fill => ({ kind: 'metal', metal: isMetal(metal) ? metal : 'gold' })

/**
 * Leaves out what makePart sets itself after spreading the values. It also copies the default
 * warp, so that changing one part's warp can't change the defaults.
 */
type Values = Partial<Omit<Part, 'id' | 'role' | 'style'>>

/** A part made from the defaults. */
export const makePart = (id: string, role: Role, values: Values, style: Partial<Style> = {}): Part => ({
  ...PART,
  warp: { ...PART.warp },
  ...values,
  id,
  role,
  style: st(style),
})
