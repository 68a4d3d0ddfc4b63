// The records of title art. Sizes and x are fractions of the cover's width, y and dy of its height, edges and letter
// spacing of the letter size.

import type { Language } from '../little-words.ts'
import type { Metal } from './drawing/metals.ts'
import type { Box } from './drawing/paths.ts'
import type { LookId } from './look-table.ts'
import type { Badge, Ornament, PlateShape, Role, Warp, Zone } from './tables.ts'

/** "book" is every tall cover, "square" the audiobook's. */
export type Format = 'book' | 'square'
export type { Zone }

/** What title art reads of a cover project. */
export interface Words {
  title?: string
  subtitle?: string
  author?: string
  series?: string
  tagline?: string
  narrator?: string
  genre?: string
  /** What the book is about, and what the person asked of the lettering: only for the writer. */
  about?: string
  textNote?: string
}

export interface TitleLine {
  t: string
  /** Little words, set small. */
  small: boolean
}

/** The choices that a look is built from. Every one may be missing. */
export interface Knobs {
  look?: string
  genre?: string
  zone?: string
  authorZone?: string
  titleFont?: string
  authorFont?: string
  metal?: string
  lines?: TitleLine[]
  glow?: number
  texture?: number
  accent?: string
  glowColor?: string
  color?: string
  plate?: string
  tilt?: number
  warp?: number
  accentLast?: boolean
  why?: string
}

export interface FilledKnobs extends Knobs {
  look: LookId
  genre: string
  zone: Zone
  authorZone?: 'top' | 'bottom'
  titleFont: string
  authorFont: string
  metal?: Metal
}

export type Fill =
  | { kind: 'solid'; color: string }
  | { kind: 'metal'; metal: Metal }
  | { kind: 'gradient'; stops: [offset: number, colour: string][] }

export interface Edge {
  color: string
  w: number
  /** Nobody chose its colour: it follows that of the letters. */
  follows?: true
  /** The person chose its colour: it keeps that beside letters of any other. */
  chosen?: true
}

export interface Style {
  fill: Fill
  /** Outermost first. */
  strokes: Edge[]
  bevel: number
  inner: number
  shadow: number
  glow: { color: string; amt: number } | null
  texture: number
  extrude: { color: string; depth: number } | null
}

export interface Plate {
  shape: PlateShape
  fill: Fill
  strokes: Edge[]
  pad?: number
  opacity?: number
  /** Only on the plate of a stack. */
  bevel?: number
  shadow?: number
  tails?: boolean
}

/** One word group on the cover, or an ornament. */
export interface Part {
  id: string
  role: Role
  text: string
  /** The stack it is set in; '' stands freely at x and y. */
  group: Zone | ''
  /** Room above it in its stack; below 0 the lines overlap. */
  gap: number
  font: string
  weight: number
  italic: boolean
  upper: boolean
  tracking: number
  size: number
  /** When not 0, the line is sized to this width. */
  fitW: number
  maxSize?: number
  /** Its sizes before it was made bigger or smaller: how much so goes from the letters that were seen. */
  was?: Pick<Part, 'size' | 'fitW' | 'maxSize'>
  maxW: number
  x: number
  y: number
  /** A nudge after placing. */
  dx?: number
  dy?: number
  align: 'left' | 'center' | 'right'
  rotate: number
  warp: { kind: Warp; amt: number }
  style: Style
  plate: Plate | null
  hidden: boolean
  ornament: Ornament | ''
  badge: Badge | ''
  /** An author's name that may be as big as the title. */
  big?: boolean
  /** Parts that carry the same value take one letter size. */
  same?: string
  /** Never raised to the least size for a shop's search page. */
  free?: boolean
  /** The angle of the diagonal that it steps along with the other lines that have one. */
  slope?: number
  /** Sized by the width of the spine. */
  spine?: boolean
  /** The language that its capitals are those of. */
  lang?: Language
}

/** In the cover's pixels, before the whole lettering is moved or scaled. */
export interface Placed {
  it: Part
  /** The outline about (0, 0), bent but not turned. */
  d: string
  /** The room it takes unturned, its edges and depth included. */
  w: number
  h: number
  /** Letter size. */
  px: number
  /** The outline's own box. */
  box: Box
  /** Height of its capitals; ornaments have none. */
  cap?: number
  /** How thick its strokes are. */
  stroke: number
  cx: number
  cy: number
}

export interface Group {
  y: number
  /** Which end, or the middle, of the stack stands at y. */
  anchor: Zone
  plate?: Plate
}

export type Groups = Partial<Record<Zone, Group>>

/** How much the picture is darkened behind the words, each 0 to 0.9. */
export interface Scrim {
  top: number
  bottom: number
  all: number
  vignette: number
}

export interface Layer {
  scale: number
  dx: number
  dy: number
  /** It grew by a wish: no further than to the cover's margins. By hand it may. */
  fits?: boolean
}

export interface Palette {
  metal: Metal
  accent: string
  dark: string
  light: string
  edge: string
  glow: string
  /** The picture under the title is bright: dark words. */
  brightArt: boolean
  /** The picture is dark as a whole. */
  moody: boolean
}

/** A design set out for one cover. */
export interface Composition {
  fmt: Format
  groups: Groups
  /** Later ones are drawn over earlier ones. */
  items: Part[]
  scrim: Partial<Scrim>
  layer: Layer
  look: LookId
  knobs: FilledKnobs
  pal: Palette
  /** Typefaces that were asked for and lack letters of the words. */
  replaced: Replaced[]
}

export interface Replaced {
  role: Role
  wanted: string
  font: string
  text: string
}

export interface Band {
  lum: number
  busy: number
}

/** What lettering needs to know of the artwork; stored inside the design. */
export interface Reading {
  cols: number
  rows: number
  /** Row by row from the top left. */
  cells: (Band & { hex: string })[]
  /** Top, middle and bottom. */
  bands: Band[]
  /** Heaviest first. */
  colours: string[]
  accent: string
  dark: string
  light: string
  focus: { x: number; y: number }
  /** The colour of the light in the picture. */
  key: string
  warmth: number
  mood: number
}

/** A change. It holds on both covers, or on the one that `fmt` names. */
export interface Op {
  to?: string
  set?: Record<string, unknown>
  knobs?: Partial<Record<keyof Knobs, unknown>>
  layer?: { [Key in keyof Layer]?: unknown }
  scrim?: { [Key in keyof Scrim]?: unknown }
  add?: Record<string, unknown>
  remove?: string
  fmt?: string
  /** The line of the title that `text` and `hidden` were set for, and the title; missing while the cover still has them. */
  of?: string
}

export interface Message {
  who: string
  text: string
}

/** One design letters both covers of a book. */
export interface Design {
  v: 2
  kind: 'art'
  id: string
  knobs: Knobs
  /** Oldest first. */
  ops: Op[]
  layer: Partial<Record<Format, Partial<Layer>>>
  name: string
  why: string
  source: string
  an?: Reading | null
  /** The person's own shading; counts only when `scrimAuto` is false. */
  scrim?: Partial<Scrim>
  scrimAuto?: boolean
  chat?: Message[]
  /** What the legibility check said last; never stored. */
  notes?: string[]
}
