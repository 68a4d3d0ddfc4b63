// What the parts of a printed cover are drawn from and on. The geometry is in inches, the drawing in dots.

import type { wrap } from '../pub-rules/wrap.ts'
import type { Pen, Picture } from './mockup-paint.ts'

/** To the inch, in print. */
export const DOTS = 300

export type WrapGeometry = ReturnType<typeof wrap>

export interface Box {
  x: number
  y: number
  w: number
  h: number
}

export interface WrapSpec {
  geo: WrapGeometry
  /** Dots of this canvas to a dot of print. */
  k?: number
  /** Drawn at its size on this cover. Without it, a placeholder. */
  front?: Picture | null
  /** The cover's artwork, carried around spine and back unless `bg` is 'colour'. */
  art?: Picture | null
  bg?: 'art' | 'colour'
  /** "#rrggbb". Left out: from the front's edge. */
  colour?: string
  /** "#rrggbb". Left out: what reads on the ground. */
  ink?: string
  serif?: string
  sans?: string
  tagline?: string
  back?: string
  bioOn?: boolean
  bio?: string
  title?: string
  author?: string
  publisher?: string
  barcode?: boolean
  /** Thirteen digits. */
  isbn?: string
  isbnShown?: string
  price?: string
  spineOn?: boolean
  /** For the screen only. */
  guides?: boolean
  /** The spine's lettering, lying on its side. */
  spineArt?: Picture | null
  taglineFont?: string
  taglineInk?: string
}

/** One drawing in hand. */
export interface Sheet {
  pen: Pen
  spec: WrapSpec
  geo: WrapGeometry
  /** Dots to the inch on this canvas. */
  inch: number
  ink: string
  /** Each with the faces that stand in for it. */
  serif: string
  sans: string
}

export const inDots = ({ x, y, w, h }: Box, inch: number): Box => ({
  x: x * inch,
  y: y * inch,
  w: w * inch,
  h: h * inch,
})

export const isHard = (geo: WrapGeometry) => geo.binding === 'hardcover'

/** What the front's picture fills: a paperback's runs on into the strip that is cut off. */
export const frontArea = (geo: WrapGeometry): Box =>
  isHard(geo) ? geo.front : { x: geo.rtl ? 0 : geo.front.x, y: 0, w: geo.front.w + geo.bleed, h: geo.height }

/** The spine's width less the margin at both folds. */
export const spineRoom = (geo: WrapGeometry) => geo.spine - 2 * (isHard(geo) ? 0.125 : 0.0625)
