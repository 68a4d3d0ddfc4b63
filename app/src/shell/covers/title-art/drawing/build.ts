// The lettering of one cover as an SVG document, and where each part ended up.

import { escapeXml } from '../../../../common/text.ts'
import { place, type Shapes } from '../layout/place.ts'
import { turned } from '../layout/stacks.ts'
import { mix, num, r1, r3 } from '../numbers.ts'
import type { Composition, Placed, Plate, Words, Zone } from '../record.ts'
import { drawPart, drawPlate } from './draw-part.ts'
import type { Defs } from './paint.ts'
import type { Box } from './paths.ts'

export interface PartBox extends Box {
  id: string
  role: string
  rotate: number
  cx: number
  cy: number
}

export interface Built {
  svg: string
  parts: Placed[]
  /** In the order of `parts`, after the lettering was moved and scaled as a whole. */
  boxes: PartBox[]
  layerBox: Box
  /** The lettering's largest scale that leaves all of it within the cover's margins; 1 when it reaches past them anyway. */
  most: number
}

export interface BuildOptions {
  /** The artwork as a data address: the document becomes the whole cover. */
  art?: string
  /** Draws the shading even without artwork. */
  scrim?: boolean
}

function boxAround(part: Placed): Box {
  const { w, h } = turned(part)
  return { x0: part.cx - w / 2, y0: part.cy - h / 2, x1: part.cx + w / 2, y1: part.cy + h / 2 }
}

/** The smallest box that holds all the parts as they are turned. */
export function extent(parts: Placed[]): Box {
  const boxes = parts.map(boxAround)
  if (!boxes.length) return { x0: 0, y0: 0, x1: 0, y1: 0 }
  return {
    x0: Math.min(...boxes.map(box => box.x0)),
    y0: Math.min(...boxes.map(box => box.y0)),
    x1: Math.max(...boxes.map(box => box.x1)),
    y1: Math.max(...boxes.map(box => box.y1)),
  }
}

/** Height by width of the flattest page that a book's words fill from side to side. */
const FLATTEST = 1.25

/** Letters are sized by the width: on a wide page they would have no room one under another. */
const widthFor = ({ fmt, items }: Composition, W: number, H: number) =>
  fmt === 'square' || items.some(({ spine }) => spine) ? W : Math.min(W, H / FLATTEST)

const MARGIN = 0.03

function largest({ x0, y0, x1, y1 }: Box, W: number, H: number) {
  const air = MARGIN * W
  const [mx, my] = [(x0 + x1) / 2, (y0 + y1) / 2]
  const [across, up] = [Math.min(mx, W - mx) - air, Math.min(my, H - my) - air]
  return Math.max(1, Math.min((2 * across) / Math.max(1, x1 - x0), (2 * up) / Math.max(1, y1 - y0)))
}

/** The whole lettering scaled about its own middle, then moved; `aside` is the room beside it on a wide page. */
function layerOf({ layer }: Composition, { x0, y0, x1, y1 }: Box, W: number, H: number, aside: number) {
  const scale = num(layer.scale, 1)
  const [dx, dy] = [num(layer.dx, 0) * W + aside, num(layer.dy, 0) * H]
  const [mx, my] = [(x0 + x1) / 2, (y0 + y1) / 2]
  const still = scale === 1 && !dx && !dy
  const steps = `translate(${r1(dx + mx)} ${r1(dy + my)}) scale(${Math.round(scale * 1e4) / 1e4}) translate(${r1(-mx)} ${r1(-my)})`
  return {
    transform: still ? '' : ` transform="${steps}"`,
    map: (box: Box): Box => ({
      x0: dx + mx + (box.x0 - mx) * scale,
      y0: dy + my + (box.y0 - my) * scale,
      x1: dx + mx + (box.x1 - mx) * scale,
      y1: dy + my + (box.y1 - my) * scale,
    }),
  }
}

/** The darker folds of a ribbon behind its two ends. */
function folds({ fill }: Plate, width: number, height: number) {
  const colour = mix(fill.kind === 'solid' ? fill.color : '#333333', '#000000', 0.45)
  const [a, b, t] = [width / 2, height / 2, height / 2]
  const left = [
    [-a - 0.2 * t, -b + t],
    [-a - 1.8 * t, -b + t],
    [-a - 1.2 * t, b + 0.5 * t],
    [-a - 1.8 * t, b + t],
    [-a + 0.6 * t, b + t],
  ]
  return [1, -1]
    .map(side => `<path d="M${left.map(([x, y]) => `${r1(side * x!)} ${r1(y!)}`).join(' L')} Z" fill="${colour}"/>`)
    .join('')
}

/** The plate behind the title lines of a stack. */
function stackPlate(name: Zone, plate: Plate, parts: Placed[], W: number, defs: Defs) {
  const lines = parts.filter(({ it }) => it.group === name && it.role === 'title')
  if (!lines.length) return ''
  const { x0, y0, x1, y1 } = extent(lines)
  const pad = (num(plate.pad, 0) || 0.03) * W
  const width = Math.min(0.98 * W, x1 - x0 + 2.6 * pad)
  const height = y1 - y0 + 1.5 * pad
  const drawing = {
    id: `gp${name}`,
    width,
    height,
    edgesOf: Math.max(width, 3 * height),
    bevel: num(plate.bevel, 0.3),
    shadow: num(plate.shadow, 0.7),
    opacity: num(plate.opacity, 1),
    under: plate.tails && plate.shape === 'banner' ? folds(plate, width, height) : '',
  }
  return `<g data-plate="${name}" transform="translate(${r1((x0 + x1) / 2)} ${r1((y0 + y1) / 2)})">${drawPlate(plate, drawing, defs)}</g>`
}

/** The same shading that the page draws under the lettering on its canvas. */
function scrimSvg({ scrim, pal }: Composition, W: number, H: number, defs: Defs) {
  const dark = pal?.dark ?? '#000000'
  const { all = 0, top = 0, bottom = 0, vignette = 0 } = scrim
  const stop = (offset: number, opacity: number) =>
    `<stop offset="${offset}" stop-color="${dark}" stop-opacity="${r3(opacity)}"/>`
  const rect = (fill: string, y = 0, height = H) =>
    `<rect x="0" y="${r1(y)}" width="${W}" height="${r1(height)}" fill="${fill}"/>`
  const band = (id: string, from: number, to: number, amount: number) => {
    const stops = stop(0, amount) + stop(0.55, 0.55 * amount) + stop(1, 0)
    defs.push(
      `<linearGradient id="${id}" gradientUnits="userSpaceOnUse" x1="0" y1="${r1(from)}" x2="0" y2="${r1(to)}">${stops}</linearGradient>`,
    )
    return rect(`url(#${id})`, Math.min(from, to), 0.52 * H)
  }
  let drawn = all > 0 ? `<rect x="0" y="0" width="${W}" height="${H}" fill="${dark}" opacity="${r3(all)}"/>` : ''
  if (top > 0) drawn += band('scT', 0, 0.52 * H, top)
  if (bottom > 0) drawn += band('scB', H, 0.48 * H, bottom)
  if (vignette > 0) {
    const radius = 0.56 * Math.hypot(W, H)
    const clear = (0.35 * Math.min(W, H)) / radius
    defs.push(
      `<radialGradient id="scV" gradientUnits="userSpaceOnUse" cx="${r1(W / 2)}" cy="${r1(H / 2)}" r="${r1(radius)}">${stop(r3(clear), 0)}${stop(1, vignette)}</radialGradient>`,
    )
    drawn += rect('url(#scV)')
  }
  return drawn
}

export function build(
  comp: Composition,
  words: Words,
  shapes: Shapes,
  W: number,
  H: number,
  { art, scrim }: BuildOptions = {},
): Built {
  const wide = widthFor(comp, W, H)
  const aside = (W - wide) / 2
  const parts = place(comp, words, shapes, wide, H)
  const defs: Defs = []
  const plates = (Object.keys(comp.groups) as Zone[]).map(name => {
    const plate = comp.groups[name]?.plate
    return plate ? stackPlate(name, plate, parts, wide, defs) : ''
  })
  const cover = { shade: comp.pal?.dark ?? '#000000', light: comp.pal?.light ?? '#ffffff', W: wide }
  const drawn = parts.map((part, n) => drawPart(part, n, cover, defs))
  const all = extent(parts)
  const most = largest(all, wide, H)
  if (comp.layer.fits) comp.layer = { ...comp.layer, scale: Math.min(comp.layer.scale, most) }
  const layer = layerOf(comp, all, W, H, aside)
  const picture = art
    ? `<image href="${escapeXml(art)}" x="0" y="0" width="${W}" height="${H}" preserveAspectRatio="xMidYMid slice"/>`
    : ''
  const shading = art || scrim ? scrimSvg(comp, W, H, defs) : ''
  const boxes = parts.map((part): PartBox => {
    const box = layer.map(boxAround(part))
    const { id, role, rotate } = part.it
    return { id, role, ...box, rotate: rotate || 0, cx: (box.x0 + box.x1) / 2, cy: (box.y0 + box.y1) / 2 }
  })
  const svg = [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${W}" height="${H}" viewBox="0 0 ${W} ${H}">`,
    defs.length ? `<defs>${defs.join('')}</defs>` : '',
    picture,
    shading,
    `<g id="lettering"${layer.transform}>${plates.join('')}${drawn.map(({ behind }) => behind).join('')}${drawn.map(({ part }) => part).join('')}</g></svg>`,
  ].join('')
  return { svg, parts: parts.map(part => ({ ...part, cx: part.cx + aside })), boxes, layerBox: layer.map(all), most }
}
