// A hardcover keeps words further from its edges than a cover is designed for, since they are turned around the board.
// On a paperback the words of some designs would reach over the safe line.

import { drawPicture, drawScrim } from '../../covers/letter-canvas.ts'
import { QFLetters } from '../../covers/letters.ts'
import { apart } from '../../mockups/mockup-paint.ts'
import { newCanvas, paintCover } from '../../pages/covers/pictures.ts'
import type { CoverCanvas } from '../../pages/covers/services.ts'

/** Wide enough to tell where the words lie. */
const PROBE_WIDTH = 300

/** By how much the lettering must shrink about the front's middle to stay `margin` dots from every edge. */
function scaleToFit({ doc, width, height }: CoverCanvas, margin: number) {
  const probe = newCanvas(PROBE_WIDTH, Math.round((PROBE_WIDTH * height) / width))
  const [midX, midY] = [probe.width / 2, probe.height / 2]
  const inset = (margin * PROBE_WIDTH) / width
  const scales = paintCover(probe, doc, doc.design, null).flatMap(({ x0, y0, x1, y1 }) => [
    (midX - inset) / Math.max(1, midX - x0, x1 - midX),
    (midY - inset) / Math.max(1, midY - y0, y1 - midY),
  ])
  return Math.min(1, ...scales)
}

/**
 * Paints the front again with its words inside the margin. Title art shrinks over the whole picture; a classic design
 * is one piece with its panels and frame, so all of it shrinks. The ground shows around it, or, where the edges are cut
 * off, its own mirror image.
 */
export function keepWordsInside(front: CoverCanvas, margin: number, edgesAreCut: boolean) {
  const { doc, art, width, height } = front
  const scale = scaleToFit(front, margin)
  if (scale === 1) return
  const pen = front.getContext('2d')!
  const smaller = (paint: () => void) =>
    apart(pen, () => {
      pen.setTransform(scale, 0, 0, scale, (width * (1 - scale)) / 2, (height * (1 - scale)) / 2)
      pen.imageSmoothingQuality = 'high'
      paint()
    })

  const lettering = doc.design?.kind === 'art' && QFLetters.current(doc, doc.design)
  if (lettering) {
    paintCover(front, doc, null, art)
    drawScrim(pen, lettering.comp, width, height)
    return smaller(() => drawPicture(pen, lettering.img, width, height))
  }
  // Words that were put so far out would be mirrored too.
  if (edgesAreCut && (width * (1 - scale)) / 2 > margin / 2) return
  const whole = newCanvas(width, height)
  whole.getContext('2d')!.drawImage(front, 0, 0)
  if (!edgesAreCut) {
    pen.clearRect(0, 0, width, height)
    return smaller(() => pen.drawImage(whole, 0, 0))
  }
  const turns = [-1, -1, 1]
  for (const [i, y] of turns.entries())
    for (const [j, x] of turns.entries())
      smaller(() => {
        pen.transform(x, 0, 0, y, j === 1 ? 2 * width : 0, i === 1 ? 2 * height : 0)
        pen.drawImage(whole, 0, 0)
      })
}
