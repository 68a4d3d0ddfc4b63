// What each kind of mockup shows on its ground. All sizes are shares of the picture's width and height.

import { type Book, standingBook } from './mockup-book.ts'
import {
  apart,
  edge,
  fillPolygon,
  fillRounded,
  flatCover,
  footLine,
  label,
  type Pen,
  type Picture,
  rgb,
  SANS,
  setText,
  shadowed,
  white,
  withStops,
} from './mockup-paint.ts'

export interface Subject extends Book {
  square: Picture
  line: string
  foot: string
}

type Scene = (pen: Pen, W: number, H: number, subject: Subject) => void

const book: Scene = (pen, W, H, subject) => {
  standingBook(pen, subject, 0.5 * W, 0.86 * H, 0.66 * H)
  setText(pen, subject.line, 0.12 * W, 0.035 * H, 0.76 * W, {
    size: 0.036 * W,
    italic: true,
    align: 'center',
    limit: 2,
  })
  footLine(pen, subject.foot, 0.5 * W, 0.945 * H)
}

const post: Scene = (pen, W, H, subject) => {
  const { line, title, author, foot } = subject
  const { right } = standingBook(pen, subject, 0.3 * W, 0.84 * H, 0.62 * H)
  const x = Math.max(0.55 * W, right + 0.04 * W)
  const y = setText(pen, line || title, x, 0.2 * H, 0.94 * W - x, { size: 0.062 * W, italic: !!line, limit: 6 })
  label(pen, author, x, y + 0.07 * W, { size: 0.03 * W, opacity: 0.8 })
  footLine(pen, foot, x, 0.84 * H, 'left')
}

const story: Scene = (pen, W, H, subject) => {
  const { line, title, author, foot } = subject
  const y = setText(pen, line, 0.1 * W, 0.1 * H, 0.8 * W, { size: 0.075 * W, italic: true, align: 'center', limit: 5 })
  // The book gives way to a long line, so that a title of two lines still ends above the foot.
  const height = Math.min(0.5 * H, 0.75 * H - y)
  standingBook(pen, subject, 0.5 * W, y + 0.06 * H + height, height)
  setText(pen, title, 0.1 * W, y + height + 0.08 * H, 0.8 * W, {
    size: 0.05 * W,
    weight: 600,
    align: 'center',
    limit: 2,
  })
  footLine(pen, foot || author, 0.5 * W, 0.94 * H)
}

const banner: Scene = (pen, W, H, subject) => {
  const { line, title, author, foot } = subject
  const x = standingBook(pen, subject, 0.15 * W, 0.93 * H, 0.8 * H).right + 0.04 * W
  const width = 0.96 * W - x
  const y = setText(pen, title, x, 0.14 * H, width, { size: 0.15 * H, weight: 600, limit: 2 })
  setText(pen, line, x, y + 0.03 * H, width, { size: 0.085 * H, italic: true, limit: 2, colour: white(0.86) })
  label(pen, [author, foot].filter(Boolean).join('  ·  '), x, 0.88 * H, { size: 0.06 * H, opacity: 0.78 })
}

const tablet: Scene = (pen, W, H, { cover, line, title, author, foot }) => {
  const h = 0.84 * H
  const w = 0.72 * h
  const left = 0.48 * W - w
  const top = (H - h) / 2
  const rim = 0.045 * w
  shadowed(pen, 0.06 * H, 0.02 * H, () => fillRounded(pen, '#101011', left, top, w, h, 0.055 * w))
  apart(pen, () => {
    fillRounded(pen, '#000', left + rim, top + rim, w - 2 * rim, h - 2 * rim, 0.02 * w)
    pen.clip()
    const scale = Math.min((w - 2 * rim) / cover.width, (h - 2 * rim) / cover.height)
    const [shownW, shownH] = [cover.width * scale, cover.height * scale]
    pen.drawImage(cover, left + (w - shownW) / 2, top + (h - shownH) / 2, shownW, shownH)
  })

  const x = 0.54 * W
  let y = setText(pen, title, x, 0.22 * H, 0.4 * W, { size: 0.075 * H, weight: 600, limit: 3 })
  if (line) y = setText(pen, line, x, y + 0.03 * H, 0.4 * W, { size: 0.045 * H, italic: true, colour: white(0.86) })
  label(pen, author, x, y + 0.08 * H, { size: 0.034 * H, opacity: 0.78 })
  footLine(pen, foot, x, Math.max(0.84 * H, y + 0.14 * H), 'left')
}

/** Around the middle of its button, in phone widths. */
function playerButtons(pen: Pen, ink: string) {
  fillRounded(pen, white(1), -0.075, -0.075, 0.15, 0.15, 0.075)
  fillPolygon(pen, ink, [-0.022, -0.034], [0.04, 0], [-0.022, 0.034])
  for (const side of [-1, 1]) {
    fillPolygon(pen, white(0.85), [side * 0.21, -0.028], [side * 0.26, 0], [side * 0.21, 0.028])
    pen.fillRect(side * 0.262 - 0.004, -0.028, 0.008, 0.056)
  }
}

const phone: Scene = (pen, W, H, { square, title, author, foot }) => {
  const P = 0.88 * H
  const Q = 0.49 * P
  const left = (W - Q) / 2
  const top = (H - P) / 2
  const rim = 0.035 * Q
  const colour = edge(square)
  shadowed(pen, 0.05 * H, 0.02 * H, () => fillRounded(pen, '#0c0c0d', left, top, Q, P, 0.13 * Q))
  apart(pen, () => {
    const glow = withStops(pen.createLinearGradient(0, top, 0, top + P), [0, rgb(colour, 0.7)], [1, rgb(colour, 0.22)])
    fillRounded(pen, glow, left + rim, top + rim, Q - 2 * rim, P - 2 * rim, 0.1 * Q)
    pen.clip()

    const height = 0.74 * Q * (square.width >= 0.95 * square.height ? 1 : 1.1)
    flatCover(pen, square, W / 2, top + 0.13 * P, height, 0.05 * Q)
    const setting = { size: 0.062 * Q, face: SANS, weight: 600, align: 'center', limit: 2 } as const
    const y = setText(pen, title, left + 0.12 * Q, top + 0.15 * P + height, 0.76 * Q, setting)
    label(pen, author, W / 2, y + 0.075 * Q, { size: 0.045 * Q, opacity: 0.7, align: 'center', room: 0.8 * Q })

    const track = top + 0.8 * P
    fillRounded(pen, white(0.25), left + 0.12 * Q, track, 0.76 * Q, 0.012 * Q, 0.006 * Q)
    fillRounded(pen, white(1), left + 0.12 * Q, track, 0.28 * Q, 0.012 * Q, 0.006 * Q)
    pen.transform(Q, 0, 0, Q, W / 2, track + 0.075 * P)
    playerButtons(pen, rgb(colour, 0.4))
  })
  footLine(pen, foot, 0.5 * W, 0.985 * H)
}

/** Its lower part stays empty for the sound wave. */
const audiogram: Scene = (pen, W, H, { square, title, author, foot }) => {
  flatCover(pen, square, 0.5 * W, 0.08 * H, 0.56 * H)
  setText(pen, title, 0.08 * W, 0.66 * H, 0.84 * W, { size: 0.048 * W, weight: 600, align: 'center', limit: 1 })
  footLine(pen, foot || (author ? `Audiobook · ${author}` : 'Audiobook'), 0.5 * W, 0.775 * H)
}

export const SCENES = { book, post, story, banner, tablet, phone, audiogram }
