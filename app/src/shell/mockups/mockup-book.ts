// The standing paperback, seen from a little above and to the left.

import { directionOf } from '../../common/every-script.ts'
import { clamp } from '../../common/values.ts'
import {
  apart,
  black,
  blurred,
  edge,
  fillPolygon,
  type Pen,
  type Picture,
  rgb,
  SANS,
  SERIF,
  white,
  withStops,
} from './mockup-paint.ts'

export interface Book {
  cover: Picture
  title: string
  author: string
  /** Sets the spine's thickness; 300 when left out or 0. */
  pages?: number
}

/** The front is `w` × `h` and the spine `s` thick before they are turned; they meet at the top in (`x0`, `y0`). */
export function bookShape(
  cover: Pick<Picture, 'width' | 'height'>,
  centre: number,
  base: number,
  h: number,
  pages = 0,
) {
  const w = (h * cover.width) / cover.height
  const s = w * clamp(0.04 + (pages || 300) * 0.00042, 0.06, 0.22)
  const width = 0.9 * w + 0.55 * s
  const left = centre - width / 2
  return { w, h, s, x0: left + 0.55 * s, y0: base - h, left, right: left + width }
}

type Shape = ReturnType<typeof bookShape>

function castShadow(pen: Pen, { w, h, s, x0, y0, left, right }: Shape) {
  const base = y0 + h
  const farFront = base - 0.1 * w
  const farSpine = base - 0.2 * s
  fillPolygon(
    pen,
    black(0.5),
    [left, farSpine + 0.01 * h],
    [x0, base + 0.012 * h],
    [right + 0.08 * h, farFront + 0.03 * h],
    [right + 0.16 * h, farFront - 0.05 * h],
    [left + 0.1 * h, farSpine - 0.06 * h],
  )
}

function pageTops(pen: Pen, { w, h, s, x0, y0, right }: Shape) {
  const near = (back: number) => [x0 - 0.55 * s * back, y0 - 0.2 * s * back] as const
  const far = (back: number) => [right - 0.55 * s * back, y0 - 0.1 * w - 0.2 * s * back] as const
  fillPolygon(pen, '#efeadf', near(0), far(0), far(1), near(1))
  pen.beginPath()
  for (let leaf = 1; leaf < 14; leaf++) {
    pen.moveTo(...near(leaf / 14))
    pen.lineTo(...far(leaf / 14))
  }
  Object.assign(pen, { strokeStyle: black(0.1), lineWidth: Math.max(1, 0.0012 * h) })
  pen.stroke()
}

function spineWords(pen: Pen, { h, s }: Shape, { title, author }: Book) {
  pen.translate(s / 2, 0)
  pen.rotate(Math.PI / 2)
  let size = 0.46 * s
  const length = () => {
    pen.font = `600 ${size}px ${SERIF}`
    return pen.measureText(title).width
  }
  while (length() > 0.6 * h && size > 6) size *= 0.94
  const taken = Math.min(length(), 0.6 * h)
  const direction = directionOf(title)
  Object.assign(pen, { fillStyle: white(0.92), textAlign: 'left', textBaseline: 'middle', direction })
  pen.fillText(title, 0.06 * h, 0, taken)
  // A long name is narrowed rather than printed over the title.
  Object.assign(pen, { font: `500 ${0.7 * size}px ${SANS}`, textAlign: 'right', direction: directionOf(author) })
  pen.fillText(author, 0.94 * h, 0, 0.85 * h - taken)
}

function spine(pen: Pen, shape: Shape, book: Book) {
  const { h, s, y0, left } = shape
  pen.transform(0.55, 0.2, 0, 1, left, y0 - 0.2 * s)
  pen.fillStyle = rgb(edge(book.cover), 0.62)
  // A dot further, under the front: two smoothed edges that only meet let the ground shine through.
  pen.fillRect(0, 0, s + 1, h)
  if (book.title) apart(pen, () => spineWords(pen, shape, book))
  pen.fillStyle = withStops(pen.createLinearGradient(0, 0, s, 0), [0, black(0.42)], [1, black(0.12)])
  pen.fillRect(0, 0, s, h)
}

function front(pen: Pen, { w, h, x0, y0 }: Shape, cover: Picture) {
  pen.transform(0.9, -0.1, 0, 1, x0, y0)
  pen.drawImage(cover, 0, 0, w, h)
  const light = pen.createLinearGradient(0, 0, w, 0)
  pen.fillStyle = withStops(light, [0, white(0.16)], [0.035, black(0.16)], [0.06, white(0.05)], [1, black(0.14)])
  pen.fillRect(0, 0, w, h)
}

export function standingBook(pen: Pen, book: Book, centre: number, base: number, height: number) {
  const shape = bookShape(book.cover, centre, base, height, book.pages)
  blurred(pen, 0.035 * height, small => castShadow(small, shape))
  apart(pen, () => pageTops(pen, shape))
  apart(pen, () => spine(pen, shape, book))
  apart(pen, () => front(pen, shape, book.cover))
  return shape
}
