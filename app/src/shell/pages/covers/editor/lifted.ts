// Words under the pointer. Setting the lettering anew takes several frames, so for a drag the cover is painted once as
// two pictures, what moves and what stays.

import { escapeXml } from '../../../../common/text.ts'
import type { CoverDoc } from '../../../../main/covers/types.ts'
import { drawScrim, svgPicture } from '../../../covers/letter-canvas.ts'
import type { Prepared } from '../../../covers/letters.ts'
import { type Art, coverAt } from '../pictures.ts'
import type { Box } from './types.ts'

/** In canvas pixels: a scaling about a point, then a shift. */
export interface Shift {
  dx: number
  dy: number
  scale: number
  about: { x: number; y: number }
}

export interface Halves {
  ground: HTMLCanvasElement
  moving: ImageBitmap
}

async function paintedWithout(hidden: string, svg: string, resizeWidth: number, resizeHeight: number) {
  const style = `<style>${escapeXml(hidden)}{display:none}</style>`
  const { img } = await svgPicture(svg.replace(/<\/svg>$/, end => style + end))
  return createImageBitmap(img, { resizeWidth, resizeHeight })
}

/** `id` is the part that moves; without it all the lettering does. */
export async function halvesOf(doc: CoverDoc, art: Art, { svg, comp }: Prepared, width: number, id?: string) {
  const ground = coverAt(width, doc, null, art)
  const { height } = ground
  const name = CSS.escape(`part-${id}`)
  const moves = id === undefined ? '#lettering>*' : `[id="${name}"],[data-behind="${name}"]`
  const [staying, moving] = await Promise.all(
    [moves, `#lettering>:not(${moves})`].map(hidden => paintedWithout(hidden, svg, width, height)),
  )
  const ctx = ground.getContext('2d')!
  drawScrim(ctx, comp, width, height)
  ctx.drawImage(staying, 0, 0)
  staying.close()
  return { ground, moving } satisfies Halves
}

export const shifted = ({ x0, y0, x1, y1 }: Box, { dx, dy, scale, about }: Shift): Box => ({
  x0: about.x + (x0 - about.x) * scale + dx,
  y0: about.y + (y0 - about.y) * scale + dy,
  x1: about.x + (x1 - about.x) * scale + dx,
  y1: about.y + (y1 - about.y) * scale + dy,
})

export function paintHalves(canvas: HTMLCanvasElement, { ground, moving }: Halves, shift: Shift) {
  const ctx = canvas.getContext('2d')!
  const { x0, y0, x1, y1 } = shifted({ x0: 0, y0: 0, x1: canvas.width, y1: canvas.height }, shift)
  ctx.drawImage(ground, 0, 0, canvas.width, canvas.height)
  ctx.drawImage(moving, Math.round(x0), Math.round(y0), x1 - x0, y1 - y0)
}
