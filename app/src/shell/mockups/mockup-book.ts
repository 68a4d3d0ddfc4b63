// The standing paperback, seen from a little above and from the side of its spine.

import { directionOf, isRtl } from '../../common/language/every-script.ts'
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
  /** Of the book, as a tag: its capitals and the side of its spine may be its own. */
  language?: string
  /** It opens from the other side, whatever its language. */
  rtl?: boolean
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

const isMirrored = ({ language, rtl = isRtl(language) }: Book) => rtl

/** Pictures and words are the right way round on a book that is drawn as in a mirror. */
function unmirrored(pen: Pen, book: Book, width: number) {
  if (isMirrored(book)) pen.transform(-1, 0, 0, 1, width, 0)
}

function spineWords(pen: Pen, { h, s }: Shape, book: Book) {
  const { title, author } = book
  const direction = directionOf(title)
  // Read from top to bottom, in either direction.
  const rtl = isMirrored(book) && direction === 'rtl'
  const [first, last] = rtl ? (['right', 'left'] as const) : (['left', 'right'] as const)
  const at = { left: 0.06 * h, right: 0.94 * h }
  unmirrored(pen, book, s)
  pen.translate(s / 2, rtl ? h : 0)
  pen.rotate(rtl ? -Math.PI / 2 : Math.PI / 2)
  let size = 0.46 * s
  const length = () => {
    pen.font = `600 ${size}px ${SERIF}`
    return pen.measureText(title).width
  }
  while (length() > 0.6 * h && size > 6) size *= 0.94
  const taken = Math.min(length(), 0.6 * h)
  Object.assign(pen, { fillStyle: white(0.92), textAlign: first, textBaseline: 'middle', direction })
  pen.fillText(title, at[first], 0, taken)
  // A long name is narrowed rather than printed over the title.
  Object.assign(pen, { font: `500 ${0.7 * size}px ${SANS}`, textAlign: last, direction: directionOf(author) })
  pen.fillText(author, at[last], 0, 0.85 * h - taken)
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

function front(pen: Pen, { w, h, x0, y0 }: Shape, book: Book) {
  pen.transform(0.9, -0.1, 0, 1, x0, y0)
  apart(pen, () => {
    unmirrored(pen, book, w)
    pen.drawImage(book.cover, 0, 0, w, h)
  })
  const light = pen.createLinearGradient(0, 0, w, 0)
  pen.fillStyle = withStops(light, [0, white(0.16)], [0.035, black(0.16)], [0.06, white(0.05)], [1, black(0.14)])
  pen.fillRect(0, 0, w, h)
}

export function standingBook(pen: Pen, book: Book, centre: number, base: number, height: number) {
  const shape = bookShape(book.cover, centre, base, height, book.pages)
  apart(pen, () => {
    if (isMirrored(book)) pen.transform(-1, 0, 0, 1, 2 * centre, 0)
    blurred(pen, 0.035 * height, small => castShadow(small, shape))
    apart(pen, () => pageTops(pen, shape))
    apart(pen, () => spine(pen, shape, book))
    apart(pen, () => front(pen, shape, book))
  })
  return shape
}
