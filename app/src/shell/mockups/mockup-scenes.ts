// What each kind of mockup shows on its ground. All sizes are shares of the picture's width and height.

import { upperIn } from '../../common/language/every-script.ts'
import { type Book, standingBook } from './mockup-book.ts'
import {
  apart,
  columnFor,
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
  /** Of the foot, where that is not the book's. */
  footLanguage?: string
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
  footLine(pen, subject.foot, 0.945 * H, subject.footLanguage ?? subject.language)
}

const post: Scene = (pen, W, H, subject) => {
  const { line, title, author, foot, language, footLanguage = language } = subject
  const { right } = standingBook(pen, subject, 0.3 * W, 0.84 * H, 0.62 * H)
  const left = Math.max(0.55 * W, right + 0.04 * W)
  const column = columnFor(line || title, left, 0.94 * W - left)
  const { x, w, align } = column
  const y = setText(pen, line || title, x, 0.2 * H, w, { size: 0.062 * W, italic: !!line, limit: 6, align })
  label(pen, author, x, y + 0.07 * W, w, { size: 0.03 * W, opacity: 0.8, align })
  footLine(pen, foot, 0.84 * H, footLanguage, column)
}

const story: Scene = (pen, W, H, subject) => {
  const { line, title, author, foot, language, footLanguage = language } = subject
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
  footLine(pen, foot || author, 0.94 * H, foot ? footLanguage : language)
}

const banner: Scene = (pen, W, H, subject) => {
  const { line, title, author, foot } = subject
  const left = standingBook(pen, subject, 0.15 * W, 0.93 * H, 0.8 * H).right + 0.04 * W
  const { x, w, align } = columnFor(title || line, left, 0.96 * W - left)
  const y = setText(pen, title, x, 0.14 * H, w, { size: 0.15 * H, weight: 600, limit: 2, align })
  setText(pen, line, x, y + 0.03 * H, w, { size: 0.085 * H, italic: true, limit: 2, colour: white(0.86), align })
  label(pen, [author, foot].filter(Boolean).join('  ·  '), x, 0.88 * H, w, { size: 0.06 * H, opacity: 0.78, align })
}

const tablet: Scene = (pen, W, H, subject) => {
  const { cover, line, title, author, foot, language, footLanguage = language } = subject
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

  const column = columnFor(title || line, 0.54 * W, 0.4 * W)
  const { x, align } = column
  let y = setText(pen, title, x, 0.22 * H, column.w, { size: 0.075 * H, weight: 600, limit: 3, align })
  const setting = { size: 0.045 * H, italic: true, colour: white(0.86), align }
  if (line) y = setText(pen, line, x, y + 0.03 * H, column.w, setting)
  label(pen, author, x, y + 0.08 * H, column.w, { size: 0.034 * H, opacity: 0.78, align })
  footLine(pen, foot, Math.max(0.84 * H, y + 0.14 * H), footLanguage, column)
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

const phone: Scene = (pen, W, H, { square, title, author, foot, language, footLanguage = language }) => {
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
    label(pen, author, left + 0.1 * Q, y + 0.075 * Q, 0.8 * Q, { size: 0.045 * Q, opacity: 0.7, align: 'center' })

    const track = top + 0.8 * P
    fillRounded(pen, white(0.25), left + 0.12 * Q, track, 0.76 * Q, 0.012 * Q, 0.006 * Q)
    fillRounded(pen, white(1), left + 0.12 * Q, track, 0.28 * Q, 0.012 * Q, 0.006 * Q)
    pen.transform(Q, 0, 0, Q, W / 2, track + 0.075 * P)
    playerButtons(pen, rgb(colour, 0.4))
  })
  footLine(pen, foot, 0.985 * H, footLanguage)
}

/** Its lower part stays empty for the sound wave. */
const audiogram: Scene = (pen, W, H, { square, title, author, foot, language, footLanguage = language }) => {
  flatCover(pen, square, 0.5 * W, 0.08 * H, 0.56 * H)
  setText(pen, title, 0.08 * W, 0.66 * H, 0.84 * W, { size: 0.048 * W, weight: 600, align: 'center', limit: 1 })
  const said = author ? `Audiobook · ${upperIn(author, language)}` : 'Audiobook'
  footLine(pen, foot || said, 0.775 * H, foot ? footLanguage : undefined)
}

export const SCENES = { book, post, story, banner, tablet, phone, audiogram }
