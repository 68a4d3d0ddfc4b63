// One change on one part. Every value is held to its range; one that is not accepted leaves the part as it was.

import { clamp, isRecord } from '../../../../common/values.ts'
import { isMetal } from '../drawing/metals.ts'
import { seenColour } from '../drawing/paint.ts'
import { isFamily } from '../knobs.ts'
import { contrast, isHex, num, rgbOf } from '../numbers.ts'
import type { Edge, Part, Plate, Style } from '../record.ts'
import { type Loose, safeEdges, safeFill, solid, st } from '../style.ts'
import { isBadge, isKey, isPlate, isZone, ORNAMENTS, WARPS } from '../tables.ts'

const isRelative = (value: unknown): value is string => typeof value === 'string' && /^[+-]\d+(\.\d+)?%$/.test(value)

/** "+15%" changes the value there is; anything else is read as a number. */
function changed(value: unknown, from: number) {
  if (isRelative(value)) return from * (1 + Number.parseFloat(value) / 100)
  const n = num(value, Number.NaN)
  return Number.isNaN(n) ? undefined : n
}

type Numbers = 'weight' | 'tracking' | 'maxW' | 'gap' | 'rotate'

function plateFrom(value: unknown, current: Plate | null): Plate | null {
  const given: Loose = isRecord(value) ? value : { shape: value }
  const shape = given.shape === 'ribbon' ? 'banner' : (given.shape ?? current?.shape)
  if (!value || shape === 'none') return null
  if (!isPlate(shape)) return current
  const plate: Loose = {
    fill: solid('#14121c'),
    strokes: [{ color: '#e6c27a', w: 0.006 }],
    pad: 0.025,
    opacity: 0.92,
    ...current,
    ...given,
  }
  return {
    shape,
    fill: safeFill(plate.fill),
    strokes: safeEdges(plate.strokes),
    pad: clamp(num(plate.pad, 0.025), 0, 0.2),
    opacity: clamp(num(plate.opacity, 1), 0, 1),
  }
}

function warpFrom(value: unknown, current: Part['warp']): Part['warp'] {
  if (isKey(WARPS, value)) return { kind: value, amt: current.amt || 0.4 }
  if (!isRecord(value) || !isKey(WARPS, value.kind)) return current
  return { kind: value.kind, amt: clamp(num(value.amt, 0.4), -1, 1) }
}

function setShape(part: Part, set: Loose) {
  const has = (key: string) => set[key] !== undefined
  const hold = (key: Numbers, low: number, high: number, from = part[key]) => {
    const n = changed(set[key], from)
    if (n !== undefined) part[key] = clamp(n, low, high)
  }
  if (has('text') && ['title', 'extra', 'number'].includes(part.role)) part.text = String(set.text ?? '').slice(0, 200)
  if (isFamily(set.font)) part.font = set.font
  hold('weight', 100, 900)
  if (has('italic')) part.italic = !!set.italic
  if (has('upper')) part.upper = !!set.upper
  hold('tracking', -0.1, 1, part.tracking || 0.0001)

  const size = changed(set.size, part.size)
  if (size !== undefined) {
    if (!isRelative(set.size)) delete part.was
    else part.was ??= { size: part.size, fitW: part.fitW, maxSize: part.maxSize }
    part.size = clamp(size, 0.008, 0.6)
    if (part.fitW) part.fitW = clamp(changed(set.size, part.fitW) ?? part.fitW, 0.05, 1.2)
    if (part.maxSize) part.maxSize = Math.max(part.maxSize, part.size)
  }
  hold('maxW', 0.1, 1.2)
  if (has('fitW')) {
    const width = set.fitW ? changed(set.fitW, part.fitW || 0.8) : 0
    if (width !== undefined) part.fitW = width && clamp(width, 0.05, 1.2)
    delete part.was
  }

  for (const key of ['x', 'y'] as const) {
    if (!has(key)) continue
    part[key] = clamp(num(set[key], part[key]), -0.3, 1.3)
    part.group = ''
    delete part.slope
  }
  for (const key of ['dx', 'dy'] as const) if (has(key)) part[key] = clamp((part[key] ?? 0) + num(set[key], 0), -1, 1)
  if (set.group === '' || isZone(set.group)) part.group = set.group
  if (part.group) delete part.slope
  hold('gap', -0.1, 0.3)
  if (set.align === 'left' || set.align === 'center' || set.align === 'right') part.align = set.align
  hold('rotate', -90, 90)
  if (has('warp')) part.warp = warpFrom(set.warp, part.warp)
  if (has('plate')) part.plate = plateFrom(set.plate, part.plate)
  if (set.ornament === '' || isKey(ORNAMENTS, set.ornament)) part.ornament = set.ornament
  if (set.badge === '' || isBadge(set.badge)) part.badge = set.badge
  if (has('hidden')) part.hidden = !!set.hidden
}

const isLost = ({ color }: Edge, fill: Style['fill']) => contrast(color, seenColour(fill)) < 1.5

/** Gold and yellow stand out from white, though all three are light. */
const isWhiteBesideColour = ({ color }: Edge, fill: Style['fill']) =>
  color === '#ffffff' && Math.min(...rgbOf(seenColour(fill))) < 0xc0

/** At least so wide, an edge sets letters off by itself. */
const WIDE = 0.04

/** Letters of a new colour take along the edges that they would run into, but for those that another edge sets off. */
const edgesBeside = ({ fill, strokes }: Style) =>
  strokes.map((edge, i) => {
    const isSetOff = strokes.some((other, n) => other.w >= WIDE && !isLost(other, fill) && (n > i || edge.w < WIDE))
    const stays = edge.chosen || isSetOff || isWhiteBesideColour(edge, fill) || !isLost(edge, fill)
    return stays ? edge : { ...edge, follows: true as const }
  })

/** Without a colour given, the edge keeps its own as far as it can be told from the letters. */
function outlineFrom(value: unknown, { fill, strokes: [outer, ...inner] }: Style): Style['strokes'] {
  if (!value || value === 'none') return []
  const { color, w, keepInner }: Loose = isRecord(value) ? value : { color: value }
  const width = clamp(num(w, outer?.w ?? 0.06), 0.005, 0.3)
  const own = outer?.color ?? '#000000'
  const follows = !outer || outer.follows || (!outer.chosen && isLost(outer, fill))
  const edge: Edge = isHex(color)
    ? { color, w: width, chosen: true }
    : { ...outer, color: own, w: width, ...(follows && { follows: true }) }
  return keepInner ? [edge, ...inner] : [edge]
}

function glowFrom(value: unknown, current: Style['glow']): Style['glow'] {
  if (!value) return null
  const { color, amt }: Loose = isRecord(value) ? value : typeof value === 'number' ? { amt: value } : { color: value }
  return {
    color: isHex(color) ? color : (current?.color ?? '#ffd27a'),
    amt: clamp(num(amt, current?.amt ?? 0.5), 0, 1),
  }
}

function extrudeFrom(value: unknown, current: Style['extrude']): Style['extrude'] {
  if (!value) return null
  const { color, depth }: Loose = isRecord(value) ? value : { depth: value }
  return {
    color: isHex(color) ? color : (current?.color ?? '#000000'),
    depth: clamp(num(depth, 0.05), 0.005, 0.2),
  }
}

/** Of two keys that set the same thing, the later one here wins. */
function styled(before: Style, set: Loose): Style {
  const style = st(before)
  const has = (key: string) => set[key] !== undefined
  if (isHex(set.color)) style.fill = solid(set.color)
  if (isMetal(set.metal)) style.fill = { kind: 'metal', metal: set.metal }
  if (Array.isArray(set.gradient)) {
    const colours = set.gradient.filter(isHex).slice(0, 6)
    if (colours.length > 1)
      style.fill = { kind: 'gradient', stops: colours.map((colour, i) => [i / (colours.length - 1), colour]) }
  }
  if (isRecord(set.fill)) style.fill = safeFill(set.fill)
  if (['color', 'metal', 'gradient', 'fill'].some(has)) style.strokes = edgesBeside(style)
  if (has('outline')) style.strokes = outlineFrom(set.outline, style)
  if (Array.isArray(set.strokes)) style.strokes = safeEdges(set.strokes, 0.003)
  for (const key of ['bevel', 'inner', 'shadow', 'texture'] as const) {
    const n = changed(set[key], style[key] || 0.0001)
    if (n !== undefined) style[key] = clamp(n, 0, 1)
  }
  if (has('glow')) style.glow = glowFrom(set.glow, style.glow)
  if (has('extrude')) style.extrude = extrudeFrom(set.extrude, style.extrude)
  return st(isRecord(set.style) ? { ...style, ...set.style } : style)
}

/** Changes the part in place. */
export function setPart(part: Part, set: Loose) {
  setShape(part, set)
  part.style = styled(part.style, set)
}
