// One part as SVG: its plate or badge, its depth, its edges and its face.

import { escapeXml } from '../../../../common/text.ts'
import { clamp } from '../../../../common/values.ts'
import { lumOf, mix, num, r1, r3 } from '../numbers.ts'
import type { Edge, Placed, Plate, Style } from '../record.ts'
import { safeEdges, safeFill, st } from '../style.ts'
import { isPlate, type Role } from '../tables.ts'
import { METAL_GLOW } from './metals.ts'
import { backFilter, type Defs, faceFilter, fillPaint, seenColour } from './paint.ts'
import { type Box, boxOf, platePath } from './paths.ts'

const WHITE = '#ffffff'
const BLACK = '#000000'

const stroked = (d: string, color: string, width: number, more = '') =>
  `<path d="${d}" fill="none" stroke="${color}" stroke-width="${r1(width)}" stroke-linejoin="round"${more}/>`

const grown = ({ x0, y0, x1, y1 }: Box, by: number): Box => ({ x0: x0 - by, y0: y0 - by, x1: x1 + by, y1: y1 + by })

interface PlateDrawing {
  id: string
  width: number
  height: number
  /** The edges' widths are fractions of this. */
  edgesOf: number
  bevel: number
  shadow: number
  opacity: number
  /** Drawn under the edges, and over everything. */
  under?: string
  over?: (outline: string) => string
}

/** A plate about (0, 0); of its edges the first listed lies on top. */
export function drawPlate(plate: Plate, drawing: PlateDrawing, defs: Defs) {
  const { id, width, height, edgesOf, bevel, shadow, opacity, under = '', over } = drawing
  const d = platePath(plate.shape, width, height)
  const px = Math.min(width, height) / 2
  const box = boxOf(d)
  const paint = fillPaint(safeFill(plate.fill), `${id}g`, box, defs)
  const face = faceFilter({ texture: 0, inner: 0, bevel }, px, 3, `${id}f`, defs, box)
  const widths = safeEdges(plate.strokes).map(({ w }) => Math.max(1, w * edgesOf * 2))
  const around = grown(box, Math.max(under ? height : 0, ...widths))
  const back = backFilter({ shadow, glow: null }, px, `${id}b`, defs, { colour: BLACK, around })
  const edges = safeEdges(plate.strokes)
    .map(({ color }, i) => stroked(d, color, widths[i]!))
    .reverse()
  const faded = opacity < 1 ? ` opacity="${r3(opacity)}"` : ''
  return `<g${faded}${back}>${under}${edges.join('')}<path d="${d}" fill="${paint}"${face}/>${over?.(d) ?? ''}</g>`
}

/** How far the ends of a plate reach into it. Words keep clear of them. */
function endsOf(shape: Plate['shape'], w: number, h: number) {
  if (shape === 'banner' || shape === 'tag') return Math.min(0.45 * h, 0.08 * w)
  if (shape === 'plaque') return Math.min(0.32 * h, 0.06 * w)
  return shape === 'slab' ? 0.35 * h : 0
}

function behindWords({ it, w, h, px }: Placed, { fill }: Style, n: number, { shade, W }: Cover, defs: Defs) {
  const plate: Plate | null =
    it.plate ?? (it.badge ? { shape: it.badge, fill, strokes: [{ color: BLACK, w: 0.012 }], pad: 0 } : null)
  if (!plate || !isPlate(plate.shape)) return ''
  const shared = { id: `p${n}p`, shadow: 0.7, opacity: clamp(num(plate.opacity, 1), 0, 1) }
  if (it.badge) {
    const side = 1.9 * Math.max(w, h)
    const ring = mix(METAL_GLOW[fill.kind === 'metal' ? fill.metal : 'gold'], WHITE, 0.2)
    const badge: Plate = {
      ...plate,
      fill: {
        kind: 'gradient',
        stops: [
          [0, mix(shade, WHITE, 0.18)],
          [1, shade],
        ],
      },
    }
    const over = () => stroked(platePath(plate.shape, side * 0.82, side * 0.82), ring, 0.02 * side)
    return drawPlate(badge, { ...shared, width: side, height: side, edgesOf: side, bevel: 0.5, over }, defs)
  }
  const pad = clamp(num(plate.pad, 0.025), 0, 0.2) || 0.025
  const p = Math.max(6 * pad * px, 0.7 * pad * W)
  const height = h + 1.4 * p
  const width = w + 2.2 * p + 2 * endsOf(plate.shape, w, height)
  return drawPlate(plate, { ...shared, width, height, edgesOf: width, bevel: 0.3 }, defs)
}

/** The solid block behind the letters, from its deepest copy to the nearest. */
function depthOf(d: string, { extrude, strokes: [outer] }: Style, px: number, fat: number) {
  if (!extrude) return ''
  const steps = clamp(Math.round(extrude.depth * px * 0.6), 2, 24)
  const step = (extrude.depth * px) / steps
  const edge = outer
    ? ` stroke="${extrude.color}" stroke-width="${r1(outer.w * px * 2 + fat)}" stroke-linejoin="round"`
    : ''
  return Array.from({ length: steps }, (_, n) => {
    const i = steps - n
    return `<path d="${d}" transform="translate(${r1(0.55 * i * step)} ${r1(i * step)})" fill="${extrude.color}"${edge}/>`
  }).join('')
}

/** From the outside in. Twice as wide as they show: the face hides the inner half. */
function edgesOf(d: string, edges: Edge[], px: number, fat: number) {
  let rest = edges.reduce((sum, { w }) => sum + w * px, 0)
  return edges
    .map(({ color, w }) => {
      const path = stroked(d, color, Math.max(0.5, 2 * rest) + fat, ' stroke-linecap="round"')
      rest -= w * px
      return path
    })
    .join('')
}

/** How long the two fine rules are that little words of a title stand between. They end where the lines above may. */
function ruleLength({ it, box, px, cx }: Placed, W: number) {
  if (it.role !== 'title' || !it.ornament) return 0
  const room = Math.min(cx, W - cx) - 0.09 * W - box.x1 - 0.35 * px
  const long = Math.min(Math.max(1.4 * px, 0.8 * (box.x1 - box.x0)), room)
  return long < 0.5 * px ? 0 : long
}

function rulesBeside({ box, px }: Placed, paint: string, long: number) {
  if (!long) return ''
  const thick = Math.max(1, 0.05 * px)
  const middle = (box.y0 + box.y1) / 2
  return [box.x0 - 0.35 * px - long, box.x1 + 0.35 * px]
    .map(
      x =>
        `<rect x="${r1(x)}" y="${r1(middle - thick / 2)}" width="${r1(long)}" height="${r1(thick)}" fill="${paint}"/>`,
    )
    .join('')
}

interface Cover {
  /** The colour of shadows, and of the light around dark words. */
  shade: string
  light: string
  W: number
}

/** Strokes, in cover widths, that carry a metal whole, and those that are mere hairlines. */
const STROKES = { full: 0.018, hair: 0.007 }

/** Hairlines sink into a picture. The least stroke that letters should have, and the most they are fattened for it. */
const FATTENED: Partial<Record<Role, [least: number, most: number]>> = {
  title: [0.012, 0.0035],
  author: [0.005, 0.001],
  subtitle: [0.003, 0.0008],
  series: [0.003, 0.0008],
  tagline: [0.003, 0.0008],
  narrator: [0.003, 0.0008],
}

/** Letter size, in cover widths, that the shadow of fine print is made for. */
const LEAST_SHADOW = 0.055

/** All that is drawn of the letters, edges, depth and rules included. */
function reachOf({ box, px }: Placed, { strokes, extrude }: Style, fat: number, rule: number): Box {
  const edge = strokes.reduce((sum, { w }) => sum + w * px, fat)
  const depth = (extrude?.depth ?? 0) * px
  const beside = rule && rule + 0.35 * px
  const { x0, y0, x1, y1 } = grown(box, edge)
  return { x0: x0 - beside, y0, x1: x1 + Math.max(beside, 0.55 * depth), y1: y1 + depth }
}

/** As SVG in two layers: what lies `behind` is drawn before every part. */
export function drawPart(part: Placed, n: number, cover: Cover, defs: Defs) {
  const { it, d, px, box, stroke, cx, cy } = part
  const { shade, light, W } = cover
  const style = st(it.style)
  const plate = behindWords(part, style, n, cover, defs)
  // A spine is no cover: its letters are measured as if they stood on one where they look as big.
  const width = it.spine ? 10 * px : W
  const thin = clamp((STROKES.full - stroke / width) / (STROKES.full - STROKES.hair), 0, 1)
  // A strong edge holds letters together across the dark of a metal; a worn print has lost its shine.
  const held = (style.strokes[0]?.w ?? 0) >= 0.08 ? 0.6 : 1
  const fineness = Math.max(held * thin, Math.min(1, 2 * style.texture))
  const [least, most] = FATTENED[it.role] ?? [0, 0]
  const fat = clamp(least - stroke / width, 0, most) * width
  const rule = ruleLength(part, W)

  const paint = fillPaint(style.fill, `p${n}g`, box, defs, fineness)
  const face = faceFilter(style, px, 11 + n, `p${n}f`, defs, grown(box, fat))
  const darkWords = !style.strokes.length && lumOf(seenColour(style.fill)) < 0.18
  // The shadow of one title line must not dim the line above it.
  const apart = it.role === 'title' && !plate
  const haze = {
    colour: darkWords ? light : shade,
    around: reachOf(part, style, fat, rule),
    soft: Math.max(px, LEAST_SHADOW * width),
    alone: apart,
  }
  const back = backFilter(style, px, `p${n}b`, defs, haze)

  const under = depthOf(d, style, px, fat) + edgesOf(d, style.strokes, px, fat)
  const fattened = fat ? ` stroke="${paint}" stroke-width="${r1(fat)}" stroke-linejoin="round"` : ''
  const letters = `${under}<path d="${d}" fill="${paint}"${fattened}${face}/>${rulesBeside(part, seenColour(style.fill), rule)}`
  const place = `transform="translate(${r1(cx)} ${r1(cy)})${it.rotate ? ` rotate(${r1(it.rotate)})` : ''}"`
  return {
    behind:
      apart && back ? `<g data-behind="part-${escapeXml(it.id)}" ${place}${back}>${under}<path d="${d}"/></g>` : '',
    part: `<g id="part-${escapeXml(it.id)}" data-role="${escapeXml(it.role)}" ${place}>${plate}<g${apart ? '' : back}>${letters}</g></g>`,
  }
}
