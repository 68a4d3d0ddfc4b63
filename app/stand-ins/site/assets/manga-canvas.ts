// Draws a page: its four panels and their balloons.

import { type Box, balloon, typeOf, USUAL, wrapped, write } from './manga-letters.ts'
import type { Panel, Project } from './manga-model.ts'

const PAGE: readonly Box[] = [
  [40, 40, 820, 400],
  [40, 460, 400, 380],
  [460, 460, 400, 380],
  [40, 860, 820, 400],
]
const STRIP: readonly Box[] = [0, 1, 2, 3].map(n => [40, 40 + n * 620, 820, 560])
const WIDTH = 900

export function boxesOf({ format, rightToLeft }: Project): readonly Box[] {
  if (format === 'webtoon') return STRIP
  return rightToLeft ? PAGE.map(([x, y, width, height]) => [WIDTH - x - width, y, width, height]) : PAGE
}

export function blank(width: number, height: number) {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const pen = canvas.getContext('2d')!
  pen.fillStyle = '#ffffff'
  pen.fillRect(0, 0, width, height)
  return pen
}

/** Fills the box, cutting off what does not fit. */
async function drawInto(pen: CanvasRenderingContext2D, address: string, [x, y, width, height]: Box) {
  const art = Object.assign(new Image(), { src: address })
  await art.decode()
  const scale = Math.min(art.width / width, art.height / height)
  const [wide, tall] = [width * scale, height * scale]
  pen.drawImage(art, (art.width - wide) / 2, (art.height - tall) / 2, wide, tall, x, y, width, height)
}

/** The picture as small as its panel needs it. */
export async function fitted(address: string, [, , width, height]: Box) {
  const pen = blank(width, height)
  await drawInto(pen, address, [0, 0, width, height])
  return pen.canvas.toDataURL('image/jpeg', 0.88)
}

const MOST_LINES = 6

/** What is to be drawn there, as far as there is room for it. */
function sketch(pen: CanvasRenderingContext2D, scene: string, [x, y, width, height]: Box) {
  pen.font = typeOf(USUAL)
  const { lines } = wrapped(pen, scene, width - 64)
  if (lines.length > MOST_LINES) lines.splice(MOST_LINES - 1, lines.length, `${lines[MOST_LINES - 1]} …`)
  write(pen, lines, x + width / 2, y + height / 2, '#6f6e69')
}

/** For print at twice the usual size: then its letters have 300 dots to the inch. */
export async function drawPage(project: Project, panels: Panel[], { lettered = true, scale = 1 } = {}) {
  const boxes = boxesOf(project)
  const pen = blank(WIDTH * scale, (boxes[3][1] + boxes[3][3] + 40) * scale)
  pen.scale(scale, scale)
  Object.assign(pen, { strokeStyle: '#141413', lineJoin: 'round' })
  for (const [n, { scene, line, art }] of panels.entries()) {
    const [x, y, width, height] = boxes[n]
    if (art) await drawInto(pen, art, boxes[n])
    else sketch(pen, scene || `Panel ${n + 1}`, boxes[n])
    pen.lineWidth = art ? 4 : 2
    pen.strokeRect(x, y, width, height)
    if (art && line && lettered) balloon(pen, line, boxes[n], project.rightToLeft)
  }
  return pen.canvas
}
