// Draws a page: its four panels and their balloons.

import type { Panel, Project } from './manga-model.ts'

type Box = readonly [x: number, y: number, width: number, height: number]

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

function wrapped(pen: CanvasRenderingContext2D, text: string, width: number) {
  const lines: string[] = []
  // Japanese breaks between any two letters.
  for (const [piece] of text
    .trim()
    .matchAll(/\s*(?:[\u3040-\u30ff\u4e00-\u9fff][、。！？」』]*|[^\s\u3040-\u30ff\u4e00-\u9fff]+)/gu)) {
    const longer = `${lines.at(-1)}${piece}`
    if (lines.length && pen.measureText(longer).width <= width) lines[lines.length - 1] = longer
    else lines.push(piece.trim())
  }
  return lines.length > 6 ? [...lines.slice(0, 5), `${lines[5]} …`] : lines
}

function write(pen: CanvasRenderingContext2D, lines: string[], x: number, y: number, colour: string) {
  Object.assign(pen, { fillStyle: colour, textAlign: 'center', textBaseline: 'middle' })
  for (const [n, line] of lines.entries()) pen.fillText(line, x, y + (n - (lines.length - 1) / 2) * 30)
}

function balloon(pen: CanvasRenderingContext2D, said: string, [left, top, width]: Box, isRight: boolean) {
  const lines = wrapped(pen, said, 170)
  const tall = 24 + lines.length * 20
  const [x, y] = [isRight ? left + width - 140 : left + 140, top + 18 + tall]
  pen.beginPath()
  pen.ellipse(x, y, 120, tall, 0, 1.7, 1.45)
  pen.lineTo(x + (isRight ? -26 : 26), y + tall + 30)
  pen.closePath()
  Object.assign(pen, { fillStyle: '#ffffff', lineWidth: 3 })
  pen.fill()
  pen.stroke()
  write(pen, lines, x, y, '#141413')
}

export async function drawPage(project: Project, panels: Panel[], { lettered = true } = {}) {
  const boxes = boxesOf(project)
  const pen = blank(WIDTH, boxes[3][1] + boxes[3][3] + 40)
  Object.assign(pen, { font: '500 24px Inter, sans-serif', strokeStyle: '#141413', lineJoin: 'round' })
  for (const [n, { scene, line, art }] of panels.entries()) {
    const [x, y, width, height] = boxes[n]
    if (art) await drawInto(pen, art, boxes[n])
    else write(pen, wrapped(pen, scene || `Panel ${n + 1}`, width - 64), x + width / 2, y + height / 2, '#6f6e69')
    pen.lineWidth = art ? 4 : 2
    pen.strokeRect(x, y, width, height)
    if (art && line && lettered) balloon(pen, line, boxes[n], project.rightToLeft)
  }
  return pen.canvas
}
