// What every look starts from. A look only lays parts out as records: it shapes no letters and draws nothing.

import type { Language } from '../../little-words.ts'
import { ZONE } from '../defaults.ts'
import { METAL_EDGE, METAL_GLOW, METALS, type Metal } from '../drawing/metals.ts'
import { seenColour } from '../drawing/paint.ts'
import { type LineMode, numberIn, titleLines } from '../layout/title-words.ts'
import { hueOf, isHex, lumOf, mix } from '../numbers.ts'
import { under } from '../reading.ts'
import type {
  Fill,
  FilledKnobs,
  Format,
  Group,
  Groups,
  Palette,
  Part,
  Reading,
  Scrim,
  Style,
  Words,
  Zone,
} from '../record.ts'
import { makePart, solid } from '../style.ts'
import { oppositeZone } from '../tables.ts'

export interface LookInput {
  doc: Words
  fmt: Format
  k: FilledKnobs
  an: Reading | null
  pal: Palette
  /** The cover's. */
  lang: Language
}

export interface Built {
  groups: Groups
  /** From the top of each stack down; later ones are drawn over earlier ones. */
  items: Part[]
  scrim?: Partial<Scrim>
}

export type Build = (input: LookInput) => Built

type Values = Partial<Omit<Part, 'id' | 'role' | 'style'>>

export const anchor = (zone: Zone, values: Partial<Group> = {}): Group => ({ ...ZONE[zone], ...values })

/** The stacks of a look. When both ends are one stack, the title's settings hold. */
export const stacks = (...given: [Zone, Partial<Group>?][]): Groups => {
  const groups: Groups = {}
  for (const [zone, values] of given) groups[zone] = { ...(groups[zone] ?? anchor(zone)), ...values }
  return groups
}

/** Degrees between two hues; none beside a grey. */
function hueGap(a: string, b: string) {
  const [one, other] = [hueOf(a), hueOf(b)]
  const gap = Math.abs(one.h - other.h)
  return Math.min(one.s, other.s) < 0.2 ? 0 : Math.min(gap, 360 - gap)
}

/** Where the words of a stack stand, as far as one can say before they are set. */
const STRIP: Record<Zone, [from: number, to: number]> = { top: [0.03, 0.2], middle: [0.4, 0.6], bottom: [0.82, 0.97] }

export function frame({ doc, fmt, k, an, pal, lang }: LookInput, mode: LineMode) {
  const square = fmt === 'square'
  // The palette knows the picture under the title; the other end of a cover may be quite another place.
  const isBright = (zone: Zone) =>
    zone === k.zone ? pal.brightArt : !!an && under(an, 0.12, STRIP[zone][0], 0.88, STRIP[zone][1]).lum > 0.6
  return {
    pal,
    /** The given fill where it reads; dark words on a bright picture, light ones where the fill itself is dark. */
    ink: (zone: Zone, fill: Fill = solid(pal.light)) => {
      if (isBright(zone)) return solid(pal.dark)
      return lumOf(seenColour(fill)) < 0.3 ? solid(pal.light) : fill
    },
    /** The picture's light, unless it quarrels with the metal: then the metal's own. */
    shine: isHex(k.glowColor) || hueGap(pal.glow, METAL_GLOW[pal.metal]) < 70 ? pal.glow : METAL_GLOW[pal.metal],
    /** The accent for fine print: light enough for a dark place, dark enough for a bright one. */
    fineAccent: (zone: Zone) => {
      const bright = isBright(zone)
      const steps = [0, 0.2, 0.4, 0.6, 0.8].map(t => mix(pal.accent, bright ? '#000000' : '#ffffff', t))
      const reads = (colour: string) => (bright ? lumOf(colour) < 0.09 : lumOf(colour) > 0.58)
      return solid(steps.find(reads) ?? steps.at(-1)!)
    },
    isBright,
    /** A metal as it is printed on a bright picture, where its shine would be lost. */
    deepMetal: (metal: Metal): Fill => {
      const darkest = METALS[metal].map(([, colour]) => colour).sort((a, b) => lumOf(a) - lumOf(b))[0]!
      const edge = METAL_EDGE[metal]
      const top = [0, 0.2, 0.4, 0.6].map(t => mix(darkest, edge, t)).find(colour => lumOf(colour) < 0.1) ?? edge
      return {
        kind: 'gradient',
        stops: [
          [0, top],
          [1, mix(top, edge, 0.6)],
        ],
      }
    },
    /** What is left of a shadow that is made for dark pictures. */
    cast: (shadow: number) => (pal.brightArt ? 0.4 * shadow : shadow),
    /** Around light letters. Over a bright picture it has to carry them. */
    edge: (color: string, w: number) => [{ color, w: pal.brightArt ? Math.max(w, 0.045) : w }],
    /** The title's stack, and the one at the author's end. */
    titleZone: k.zone,
    authorZone: k.authorZone ?? oppositeZone(k.zone),
    /** Typefaces of the title and of every other word. */
    titleFont: k.titleFont,
    authorFont: k.authorFont,
    /** A size on the book's cover and on the square one. */
    sized: (book: number, onSquare: number) => (square ? onSquare : book),
    lines: k.lines?.length ? k.lines : titleLines(doc.title, mode, lang),
    /** Only the audiobook names who reads. */
    narrator: (values: Values, style: Partial<Style>) =>
      square ? [makePart('narrator', 'narrator', values, style)] : [],
    /** Only when the series line names the book's place. */
    number: (values: Values, style: Partial<Style>) => {
      const text = numberIn(doc.series)
      return text ? [makePart('number', 'number', { text, ...values }, style)] : []
    },
  }
}

export const title = (i: number, text: string, values: Values, style: Partial<Style>) =>
  makePart(`title-${i}`, 'title', { text, ...values }, style)

type Named = 'subtitle' | 'author' | 'series' | 'tagline'
/** A part whose words are the cover's field of the same name. */
export const words = (role: Named, values: Values, style: Partial<Style>) => makePart(role, role, values, style)

export const ornament = (id: string, values: Values, style: Partial<Style>) => makePart(id, 'ornament', values, style)

export const glowing = (color: string, amt: number) => ({ color, amt })
