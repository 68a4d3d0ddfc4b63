// Keeps every line readable on the artwork that it happens to stand on. A layout's colours and shading know the picture
// only by its thirds, so a small line can still end up across a bright cloud or a busy street. Such a line gets a soft
// haze of its own, as strong as it needs, and an accent too dim for it is lightened.

import { softly } from '../../../common/pages/softly.ts'
import { clamp } from '../../../common/values.ts'
import { hexOf, mix, rgbOf } from '../title-art/numbers.ts'
import { lineStart } from './paint-blocks.ts'
import type { Block, Colours, PlacedBlock } from './record.ts'
import { FILLS, type FillId } from './tables.ts'

type Ctx = CanvasRenderingContext2D

/** Pixels across of the small pictures that are read and that the haze is painted on. */
const ACROSS = 160

/** A small canvas that takes the cover's own coordinates. */
function smallCanvas(W: number, H: number) {
  const canvas = new OffscreenCanvas(ACROSS, Math.max(1, Math.round((H / W) * ACROSS)))
  const ctx = canvas.getContext('2d', { willReadFrequently: true }) as unknown as Ctx
  ctx.scale(canvas.width / W, canvas.height / H)
  return { canvas, ctx }
}

/** The grey, 0 to 1, that is as light as a colour. */
const greyOf = (red: number, green: number, blue: number) =>
  (0.2126 * (red / 255) ** 2.2 + 0.7152 * (green / 255) ** 2.2 + 0.0722 * (blue / 255) ** 2.2) ** (1 / 2.2)

const contrast = (one: number, other: number) => {
  const [a, b] = [one ** 2.2 + 0.05, other ** 2.2 + 0.05]
  return Math.max(a / b, b / a)
}

/** The greys under a box, from dark to light. */
type Ground = (box: PlacedBlock) => number[]

function readGround(W: number, H: number, paint: (ctx: Ctx) => void): Ground {
  const { canvas, ctx } = smallCanvas(W, H)
  paint(ctx)
  const { data, width, height } = ctx.getImageData(0, 0, canvas.width, canvas.height)
  return ({ x0, y0, x1, y1 }) => {
    const column = (x: number) => clamp(Math.floor((x / W) * width), 0, width - 1)
    const row = (y: number) => clamp(Math.floor((y / H) * height), 0, height - 1)
    const greys: number[] = []
    for (let y = row(y0); y <= row(y1); y++)
      for (let x = column(x0); x <= column(x1); x++) {
        const i = 4 * (y * width + x)
        greys.push(greyOf(data[i], data[i + 1], data[i + 2]))
      }
    return greys.sort((a, b) => a - b)
  }
}

/** How far an accent may be moved towards the colour of the words. */
const MOST_MIX = 0.6

/** Effects that bring a ground of their own. */
const GROUNDED = new Set<Block['effect']>(['pop', 'outline', 'band'])

function readable({ block, set }: PlacedBlock, { text, accent, shade }: Colours, greys: number[], W: number) {
  const isTitle = block.role === 'title'
  const wanted = isTitle ? 3 : set.px < 0.036 * W ? 6 : 5
  const most = isTitle ? 0.55 : 0.76
  const under = greyOf(...rgbOf(shade))
  const fill = Object.hasOwn(FILLS, block.fill) ? FILLS[block.fill as FillId][1] : undefined
  const own = fill ?? (block.color || '#ffffff')
  const canMix = !fill && own === accent
  const [dark, light] = [0.08, 0.92].map(share => greys[Math.round(share * (greys.length - 1))])
  // Detail behind small letters hides them as surely as brightness does.
  const calming = isTitle ? 0 : 0.8 * (light - dark)
  for (let share = 0; ; share += 0.05) {
    const color = share ? mix(own, text, share) : own
    const ink = greyOf(...rgbOf(color))
    // The part of the picture that is most like the words decides.
    const worst = ink > under ? light : dark
    let haze = 0
    while (haze < most && contrast(ink, worst * (1 - haze) + under * haze) < wanted) haze += 0.04
    if (haze < 0.45 || !canMix || share >= MOST_MIX)
      return { color: share ? color : block.color, haze: Math.min(most, haze + calming) }
  }
}

/** Paints one block's haze, line by line, and adds the place that it takes to `hazy`. */
function paintHaze(ctx: Ctx, placed: PlacedBlock, scale: number, hazy: Path2D) {
  const { block, set, x0, y0, x1, y1, cx, cy } = placed
  const soft = 0.7 * set.px
  const reach = Math.hypot(x1 - x0, block.rotate ? y1 - y0 : 0) / 2 + 3 * soft
  const rise = block.rotate ? reach : (y1 - y0) / 2 + 3 * soft
  hazy.rect(cx - reach, cy - rise, 2 * reach, 2 * rise)
  softly(ctx, soft * scale, pen => {
    pen.translate(cx, cy)
    pen.rotate(((block.rotate || 0) * Math.PI) / 180)
    pen.beginPath()
    let top = y0 - cy
    for (const { width, height } of set.lines) {
      const left = lineStart(placed, width) - cx
      // A little larger than the line, or blurring would thin it out where the words stand.
      pen.roundRect(left - soft, top - soft / 2, width + 2 * soft, height + soft, soft)
      top += height
    }
    pen.fill()
  })
}

/**
 * Paints the haze that the words need and answers the blocks as they are to be painted. `paint` draws what lies under
 * them.
 */
export function makeLegible(
  ctx: Ctx,
  placed: readonly PlacedBlock[],
  colours: Colours,
  W: number,
  H: number,
  paint: (ctx: Ctx) => void,
) {
  const ground = readGround(W, H, paint)
  const haze = smallCanvas(W, H)
  haze.ctx.fillStyle = hexOf(...rgbOf(colours.shade))
  // Laying it over the whole of a finished file would take as long as the picture.
  const hazy = new Path2D()
  const dressed = placed.map(each => {
    const { block } = each
    if (block.role === 'rule' || GROUNDED.has(block.effect)) return each
    const { color, haze: amount } = readable(each, colours, ground(each), W)
    haze.ctx.globalAlpha = amount
    if (amount) paintHaze(haze.ctx, each, haze.canvas.width / W, hazy)
    return { ...each, block: { ...block, color } }
  })
  ctx.save()
  ctx.clip(hazy)
  ctx.imageSmoothingQuality = 'low'
  ctx.drawImage(haze.canvas, 0, 0, W, H)
  ctx.restore()
  return dressed
}
