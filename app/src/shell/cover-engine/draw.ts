// Draws a whole cover: previews, thumbnails and finished files all come from here, so they are the same picture.

import { drawScrim } from '../letter-canvas.ts'
import type { QFLetters } from '../letters.ts'
import type { Composition } from '../title-art/index.ts'
import { hexOf, rgbOf } from '../title-art/numbers.ts'
import { layout } from './layout.ts'
import { paintBlock, withAlpha } from './paint-blocks.ts'
import type { AnyDesign, ClassicDesign, Cover, Layout, PlacedBox } from './record.ts'
import { faceAt, textOf } from './setting.ts'
import { GENRES, genre } from './tables.ts'

type Ctx = CanvasRenderingContext2D
type Artwork = CanvasImageSource & { width: number; height: number }

/** The vector lettering leans on this engine, so it is looked for when it is needed. */
const letters = () => (globalThis as { QFLetters?: typeof QFLetters }).QFLetters

function drawArtwork(ctx: Ctx, { fit }: Cover, artwork: Artwork, W: number, H: number) {
  const scale = Math.max(W / artwork.width, H / artwork.height) * (fit?.zoom || 1)
  const [w, h] = [artwork.width * scale, artwork.height * scale]
  ctx.imageSmoothingQuality = 'high'
  ctx.drawImage(artwork, (W - w) * (fit?.x ?? 0.5), (H - h) * (fit?.y ?? 0.5), w, h)
}

function drawPlaceholder(ctx: Ctx, cover: Cover, W: number, H: number) {
  const colours = genre(cover.genre).placeholder ?? GENRES[0].placeholder ?? []
  const sky = ctx.createLinearGradient(0, 0, 0.4 * W, H)
  for (const [i, colour] of colours.entries()) sky.addColorStop([0, 0.6, 1][i], colour)
  const light = ctx.createRadialGradient(0.5 * W, 0.55 * H, 0, 0.5 * W, 0.55 * H, 0.6 * H)
  light.addColorStop(0, 'rgba(255, 255, 255, 0.16)')
  light.addColorStop(1, 'rgba(255, 255, 255, 0)')
  for (const paint of [sky, light]) {
    ctx.fillStyle = paint
    ctx.fillRect(0, 0, W, H)
  }
}

function drawFrame(ctx: Ctx, { frame, frameColor, colors }: ClassicDesign, W: number, H: number) {
  const inset = 0.04 * W
  const rectangle = (by: number) => ctx.strokeRect(by, by, W - 2 * by, H - 2 * by)
  ctx.strokeStyle = frameColor || colors.accent || '#ffffff'
  if (frame === 'line') {
    ctx.lineWidth = Math.max(1, 0.0035 * W)
    rectangle(inset)
  } else if (frame === 'double') {
    ctx.lineWidth = Math.max(1, 0.0016 * W)
    rectangle(inset)
    rectangle(inset + 0.014 * W)
  } else if (frame === 'corners') {
    const arm = 0.09 * W
    ctx.lineWidth = Math.max(1, 0.005 * W)
    ctx.beginPath()
    for (const [x, inward] of [
      [inset, arm],
      [W - inset, -arm],
    ]) {
      for (const [y, down] of [
        [inset, arm],
        [H - inset, -arm],
      ]) {
        ctx.moveTo(x + inward, y)
        ctx.lineTo(x, y)
        ctx.lineTo(x, y + down)
      }
    }
    ctx.stroke()
  }
}

function drawPanels(ctx: Ctx, { groups, colors }: ClassicDesign, placed: Layout['groups'], W: number) {
  for (const [name, { x0, y0, x1, y1, items }] of Object.entries(placed)) {
    const panel = groups[name as keyof typeof groups]?.panel
    if (!panel || !items.length) continue
    const pad = (panel.pad || 0.04) * W
    const [top, height] = [y0 - pad, y1 - y0 + 2 * pad]
    ctx.fillStyle = withAlpha(panel.color || colors.shade, panel.alpha ?? 0.82)
    if (panel.bleed) ctx.fillRect(0, top, W, height)
    else {
      ctx.beginPath()
      ctx.roundRect(x0 - 1.5 * pad, top, x1 - x0 + 3 * pad, height, (panel.round ?? 0) * W)
      ctx.fill()
    }
    if (panel.edge) {
      ctx.fillStyle = panel.edge
      ctx.fillRect(0, top, W, Math.max(2, 0.006 * W))
    }
  }
}

function drawClassic(ctx: Ctx, cover: Cover, design: ClassicDesign, W: number, H: number) {
  const { scrim, colors } = design
  const held = { ...scrim, all: Math.min(0.9, scrim.all), vignette: Math.min(0.9, scrim.vignette) }
  drawScrim(ctx, { scrim: held, pal: { dark: hexOf(...rgbOf(colors.shade)) } } as Composition, W, H)
  drawFrame(ctx, design, W, H)
  const placed = layout(ctx, cover, design, W, H)
  drawPanels(ctx, design, placed.groups, W)
  for (const each of placed) paintBlock(ctx, each, colors)
  return placed
}

/**
 * Fills W × H pixels of the canvas and answers where each block lies. Wait for `ensureFonts` first, or lines are measured
 * in a typeface that isn't theirs.
 */
export function draw(
  ctx: Ctx,
  cover: Cover,
  design: AnyDesign | null | undefined,
  artwork: Artwork | null | undefined,
  W: number,
  H: number,
): PlacedBox[] {
  ctx.save()
  try {
    ctx.clearRect(0, 0, W, H)
    if (artwork?.width && artwork.height) drawArtwork(ctx, cover, artwork, W, H)
    else drawPlaceholder(ctx, cover, W, H)
    if (!design) return []
    if (design.kind === 'art') return letters()?.drawOn(ctx, cover, design, W, H) ?? []
    return drawClassic(ctx, cover, design, W, H)
  } finally {
    ctx.restore()
  }
}

/** Settles when the design can be drawn in its own typefaces; one that can't be loaded is no failure. */
export async function ensureFonts(design: AnyDesign | null | undefined, cover?: Cover | null) {
  if (design?.kind === 'art') {
    if (cover)
      await letters()
        ?.prepare(cover, design)
        .catch(() => {})
    return
  }
  if (!design || typeof document === 'undefined') return
  // A typeface comes in files for different letters: only the words tell which are wanted.
  const wanted = new Map<string, string>()
  for (const block of design.blocks) {
    if (block.role === 'rule' || !block.font) continue
    const face = faceAt(block, 40)
    wanted.set(face, `${wanted.get(face) ?? 'Hg'}${textOf(cover ?? {}, block)}`)
  }
  await Promise.allSettled([...wanted].map(([face, text]) => document.fonts.load(face, text)))
}
