// The records of classic lettering. Sizes, gaps and thicknesses are fractions of the cover's width, y of its height,
// letter spacing of the type size, line spacing a multiple of it.

import type { CoverWords } from '../letters.ts'
import type { Design as ArtDesign, Band, Scrim } from '../title-art/index.ts'
import type { Effect, FrameKind, Role } from './tables.ts'

/** What the engine reads of a cover project. */
export interface Cover extends CoverWords {
  /** The person's own words for the picture. */
  artNote?: string
  /** The picture that the writer imagined where there is no note. */
  artIdea?: string
  fit?: Fit
}

/** Which part of the artwork shows: 0 its left or top edge, 1 its right edge or foot. */
export interface Fit {
  x?: number
  y?: number
  /** 1 to 3. */
  zoom?: number
}

export type GroupName = 'top' | 'mid' | 'bottom'

export interface Panel {
  pad?: number
  alpha?: number
  /** As wide as the cover. */
  bleed?: boolean
  round?: number
  fit?: boolean
  /** The colour of a thin strip along its top. */
  edge?: string
  /** The design's shade when missing. */
  color?: string
}

/** Blocks stacked together. */
export interface Group {
  y: number
  /** Which end of the stack, or its middle, stands at y. */
  anchor: 'top' | 'middle' | 'bottom'
  panel?: Panel
}

export type Groups = Partial<Record<GroupName, Group>>

export interface Block {
  id: string
  role: Role
  /** '' stands freely, centred at y. */
  group: GroupName | ''
  gap: number
  font: string
  weight: number
  italic: boolean
  size: number
  tracking: number
  leading: number
  upper: boolean
  color: string
  align: 'left' | 'center' | 'right'
  /** Its left edge, right edge or centre, by `align`. */
  x: number
  y: number
  /** The widest that a line may be. */
  w: number
  effect: Effect
  fill: string
  rotate: number
  maxLines: number
  hidden: boolean
  /** Words that fit on one line grow to fill it. */
  grow?: boolean
  /** For blocks that grow, and for stacked titles. */
  maxSize?: number
  /** A stacked title: each line as wide as the block. */
  justify?: boolean
  ornament?: string
  /** The words of an extra line. */
  text?: string
  /** Each line in one typeface that has all its letters. Missing in older designs, which a browser patches by letters. */
  whole?: boolean
}

export interface Colours {
  text: string
  accent: string
  shade: string
  /** Dark words on light artwork. */
  ink: boolean
}

export interface ClassicDesign {
  id: string
  kind?: undefined
  template: string
  palette: string
  colors: Colours
  name: string
  source: string
  frame: FrameKind
  /** The accent when empty. */
  frameColor?: string
  scrim: Scrim
  groups: Groups
  /** In the order of stacking and of drawing. */
  blocks: Block[]
}

export type AnyDesign = ClassicDesign | ArtDesign

/** What classic lettering needs to know of the artwork. */
export interface Analysis {
  /** Top, middle and bottom; brightness and detail from 0 to 1. */
  bands: Band[]
  /** A light colour of the hue that the artwork's strong colours share, or ''. */
  accent: string
}

/** A line of type, in pixels. */
export interface SetLine {
  text: string
  px: number
  width: number
  height: number
  ascent: number
  descent: number
}

export interface SetBlock {
  lines: SetLine[]
  width: number
  height: number
  px: number
  /** How far the letters reach out of it, in pixels: the capitals of scripts do. */
  above: number
  below: number
  /** Lines of a text that begins from the left: one that begins with its Arabic words runs that way too. */
  ltr?: boolean
}

interface Box {
  x0: number
  y0: number
  x1: number
  y1: number
  cx: number
  cy: number
}

/** Where something lies on the cover, whichever kind of lettering drew it. */
export interface PlacedBox extends Box {
  block: { id: string; role: string; rotate: number }
}

export interface PlacedBlock extends Box {
  block: Block
  set: SetBlock
}

export interface PlacedGroup {
  y0: number
  y1: number
  x0: number
  x1: number
  items: PlacedBlock[]
}

export type Layout = PlacedBlock[] & {
  groups: Partial<Record<GroupName, PlacedGroup>>
  /** The cover's shape factor. */
  k: number
}
