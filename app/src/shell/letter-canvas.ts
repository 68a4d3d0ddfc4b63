// Lettering on a canvas: the SVG as a picture, painted once for each size, and the shading under it.

import type { Composition } from './title-art/index.ts'

/** Waits until the picture can be drawn; false when it can't be read. */
export async function svgPicture(svg: string) {
  const img = new Image()
  img.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`
  const decoded = await img.decode().then(
    () => true,
    () => false,
  )
  return { img, decoded }
}

/** Pixels: about four whole covers. */
const MOST_PAINTED = 16e6
let painted: { img: HTMLImageElement; canvas: HTMLCanvasElement }[] = []

function paint(img: HTMLImageElement, W: number, H: number) {
  const canvas = document.createElement('canvas')
  canvas.width = W
  canvas.height = H
  canvas.getContext('2d')?.drawImage(img, 0, 0, W, H)
  return { img, canvas }
}

/** An SVG runs all its filters again each time it is drawn, so the latest pictures are kept as they were painted. */
export function drawPicture(ctx: CanvasRenderingContext2D, img: HTMLImageElement, W: number, H: number) {
  const [w, h] = [Math.max(1, Math.round(W)), Math.max(1, Math.round(H))]
  const kept = painted.find(({ img: of, canvas }) => of === img && canvas.width === w && canvas.height === h)
  const latest = kept ?? paint(img, w, h)
  let room = MOST_PAINTED
  painted = [latest, ...painted.filter(each => each !== latest)].filter(
    ({ canvas }, i) => (room -= canvas.width * canvas.height) > 0 || i === 0,
  )
  ctx.drawImage(latest.canvas, 0, 0, W, H)
}

/** Darkens the picture behind the words, as the saved vector file does. */
export function drawScrim(ctx: CanvasRenderingContext2D, { scrim, pal }: Composition, W: number, H: number) {
  const dark = pal?.dark ?? '#000000'
  const shade = (opacity: number) =>
    dark +
    Math.round(Math.min(0.92, Math.max(0, opacity)) * 255)
      .toString(16)
      .padStart(2, '0')
  const { all = 0, top = 0, bottom = 0, vignette = 0 } = scrim
  const band = (from: number, to: number, amount: number) => {
    const gradient = ctx.createLinearGradient(0, from, 0, to)
    const held = Math.min(0.92, amount)
    gradient.addColorStop(0, shade(held))
    gradient.addColorStop(0.55, shade(0.55 * held))
    gradient.addColorStop(1, shade(0))
    ctx.fillStyle = gradient
    ctx.fillRect(0, Math.min(from, to), W, Math.abs(to - from))
  }
  ctx.save()
  if (all > 0) {
    ctx.fillStyle = shade(all)
    ctx.fillRect(0, 0, W, H)
  }
  if (top > 0) band(0, 0.52 * H, top)
  if (bottom > 0) band(H, 0.48 * H, bottom)
  if (vignette > 0) {
    const radius = 0.56 * Math.hypot(W, H)
    const gradient = ctx.createRadialGradient(W / 2, H / 2, 0.35 * Math.min(W, H), W / 2, H / 2, radius)
    gradient.addColorStop(0, shade(0))
    gradient.addColorStop(1, shade(vignette))
    ctx.fillStyle = gradient
    ctx.fillRect(0, 0, W, H)
  }
  ctx.restore()
}
