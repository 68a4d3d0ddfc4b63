// Paints the placed blocks of classic lettering.

import { contrast, mix, rgbOf } from '../title-art/numbers.ts'
import type { Block, Colours, PlacedBlock, SetLine } from './record.ts'
import { baselineIn, useFace } from './setting.ts'
import { FILLS, type FillId } from './tables.ts'

type Ctx = CanvasRenderingContext2D

/** Anything that is no "#rrggbb" is black. */
export const withAlpha = (colour: unknown, alpha: number) => `rgba(${rgbOf(colour).join(', ')}, ${alpha})`

function paintRule(ctx: Ctx, { block, set, x0, x1, cx, cy }: PlacedBlock) {
  const t = Math.max(1, set.px)
  const bar = (from: number, width: number) => ctx.fillRect(from, cy - t / 2, width, t)
  ctx.fillStyle = block.color || '#ffffff'
  if (block.ornament !== 'diamond') return bar(x0, x1 - x0)
  const d = 2.4 * t
  const gap = 2.2 * d
  const arm = (x1 - x0) / 2 - gap
  bar(x0, arm)
  bar(cx + gap, arm)
  ctx.beginPath()
  ctx.moveTo(cx, cy - d)
  ctx.lineTo(cx + d, cy)
  ctx.lineTo(cx, cy + d)
  ctx.lineTo(cx - d, cy)
  ctx.closePath()
  ctx.fill()
}

function shadow(ctx: Ctx, colour = 'transparent', blur = 0, down = 0) {
  ctx.shadowColor = colour
  ctx.shadowBlur = blur
  ctx.shadowOffsetX = 0
  ctx.shadowOffsetY = down
}

function paintOf(ctx: Ctx, { fill, color }: Block, { ascent, descent }: SetLine, baseline: number) {
  const stops: readonly string[] = Object.hasOwn(FILLS, fill) ? FILLS[fill as FillId] : []
  if (!stops.length) return color || '#ffffff'
  const gradient = ctx.createLinearGradient(0, baseline - 0.9 * ascent, 0, baseline + 0.6 * descent)
  for (const [i, colour] of stops.entries()) gradient.addColorStop(i / (stops.length - 1), colour)
  return gradient
}

/** What stands behind a line, and the shadow that its last, topmost fill casts. */
function paintEffect(ctx: Ctx, { effect, color }: Block, px: number, { shade, accent }: Colours, line: Line) {
  const stroke = (width: number) => {
    ctx.lineWidth = width * px
    ctx.strokeStyle = withAlpha(shade, 1)
    line.stroke()
  }
  switch (effect) {
    case 'pop': {
      const step = Math.max(1, 0.012 * px)
      for (let i = 6; i > 0; i--) line.fill(withAlpha(shade, 1), i * step)
      return stroke(0.1)
    }
    case 'outline':
      shadow(ctx, withAlpha(shade, 0.5), 0.12 * px, 0.03 * px)
      stroke(0.11)
      return shadow(ctx)
    case 'glow': {
      // Light as pale as the letters would eat their edges.
      const light = contrast(accent, color) < 1.4 ? mix(color, shade, 0.4) : accent
      shadow(ctx, withAlpha(shade, 0.85), 0.16 * px)
      line.fill()
      shadow(ctx, light, 0.38 * px)
      line.fill()
      return shadow(ctx, light, 0.14 * px)
    }
    case 'soft':
      line.halo(withAlpha(shade, 0.75), 0.42 * px)
      return shadow(ctx, withAlpha(shade, 0.75), 0.1 * px)
    case 'shadow':
      return shadow(ctx, withAlpha(shade, 0.7), 0.2 * px, 0.045 * px)
  }
}

interface Line {
  /** In its own paint when no colour is given. */
  fill: (colour?: string, shift?: number) => void
  stroke: () => void
  halo: (colour: string, blur: number) => void
}

/** Wide blurs are slow and hold no detail: they are made at the size where they are this many pixels wide. */
const BLUR = 24

/** The line's blurred shadow alone, twice over. */
function paintHalo(ctx: Ctx, block: Block, line: SetLine, x: number, baseline: number, colour: string, blur: number) {
  const { text, px, width, ascent, descent } = line
  const k = Math.min(1, BLUR / blur)
  const above = ascent + 1.2 * blur
  // Swashes reach beyond the line's own width.
  const side = 0.5 * px + 1.2 * blur
  const small = new OffscreenCanvas(Math.ceil((width + 2 * side) * k), Math.ceil((above + descent + 1.2 * blur) * k))
  const at = small.getContext('2d', { willReadFrequently: true }) as unknown as Ctx
  at.scale(k, k)
  useFace(at, block, px, text)
  at.direction = ctx.direction
  at.textAlign = 'left'
  // The letters stand outside the canvas and cast their shadow into it.
  shadow(at, colour, blur * k)
  at.shadowOffsetX = 2 * small.width
  for (let i = 0; i < 2; i++) at.fillText(text, side - (2 * small.width) / k, above)
  ctx.imageSmoothingQuality = 'low'
  ctx.drawImage(small, x - side, baseline - above, small.width / k, small.height / k)
}

/** Typefaces without a heavier cut whose hairlines vanish on a picture, and how much thicker they are drawn. */
const HAIRLINE = new Map([
  ['Poiret One', 0.026],
  ['Italiana', 0.018],
  ['Cormorant Garamond', 0.012],
])

/** How much thicker a line is drawn, in type sizes. Small type takes a sturdier cut, as printers' small sizes do. */
function sturdier({ role, font, weight }: Block) {
  const small = role === 'title' ? 0 : weight < 500 ? 0.024 : 0.014
  return (HAIRLINE.get(font) ?? (role === 'title' && weight < 400 ? 0.018 : 0)) + small
}

/** Where a line of that width begins. */
export const lineStart = ({ block, x0, x1, cx }: PlacedBlock, width: number) =>
  ({ left: x0, right: x1 - width, center: cx - width / 2 })[block.align] ?? cx - width / 2

function paintWords(ctx: Ctx, placed: PlacedBlock, colours: Colours) {
  const { block, set, x0, y0, x1, y1, cx, cy } = placed
  ctx.save()
  if (block.rotate) {
    ctx.translate(cx, cy)
    ctx.rotate((block.rotate * Math.PI) / 180)
    ctx.translate(-cx, -cy)
  }
  if (block.effect === 'band') {
    const p = 0.32 * set.px
    ctx.fillStyle = withAlpha(colours.shade, 0.8)
    ctx.fillRect(x0 - 1.4 * p, y0 - 0.5 * p, x1 - x0 + 2.8 * p, y1 - y0 + p)
  }
  ctx.textAlign = 'left'
  ctx.textBaseline = 'alphabetic'
  ctx.lineJoin = 'round'
  let top = y0
  for (const line of set.lines) {
    const { text, px, width, height } = line
    const x = lineStart(placed, width)
    const baseline = top + baselineIn(line)
    const paint = paintOf(ctx, block, line, baseline)
    const fill = (colour: string | CanvasGradient = paint, shift = 0) => {
      ctx.fillStyle = colour
      ctx.fillText(text, x + shift, baseline + shift)
    }
    useFace(ctx, block, px, text)
    if (set.ltr) ctx.direction = 'ltr'
    shadow(ctx)
    paintEffect(ctx, block, px, colours, {
      fill,
      stroke: () => ctx.strokeText(text, x, baseline),
      halo: (colour, blur) => paintHalo(ctx, block, line, x, baseline, colour, blur),
    })
    fill()
    const thicker = sturdier(block) * px
    if (thicker) {
      shadow(ctx)
      ctx.lineWidth = thicker
      ctx.strokeStyle = paint
      ctx.strokeText(text, x, baseline)
    }
    top += height
  }
  ctx.restore()
}

export function paintBlock(ctx: Ctx, placed: PlacedBlock, { shade, accent, ...rest }: Colours) {
  if (placed.block.role === 'rule') paintRule(ctx, placed)
  else paintWords(ctx, placed, { ...rest, shade: shade || '#000000', accent: accent || '#ffffff' })
}
