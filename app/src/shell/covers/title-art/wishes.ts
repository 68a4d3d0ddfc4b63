// Common wishes about the lettering, read from plain words without the writer.

import { QF_COVER_FONTS } from '../cover-fonts.ts'
import { LOOK_IDS, LOOK_TEXTS } from './look-table.ts'
import { METAL_NAMES } from './metals.ts'
import { num } from './numbers.ts'
import type { Composition, Op } from './record.ts'
import { COLOURS } from './tables.ts'

/**
 * Turns a wish typed in plain words into ops by looking its words up in fixed tables. The text is
 * first reduced to lower-case words with single spaces, and every lookup then runs on that one
 * string. Changes to the lettering collect in a shared `set` for one target, where a later step
 * replaces an earlier value of the same key. Zone, look and the scale of the whole layer become
 * ops of their own.
 */
type Change = Record<string, unknown>

/** Each row in turn; a later one that sets the same key wins. */
const CHANGES: [words: string, change: Change][] = [
  ['straight|flat|no curve', { warp: { kind: 'none', amt: 0 } }],
  ['curve|curved|arc', { warp: { kind: 'arc', amt: 0.45 } }],
  ['arch|arched', { warp: { kind: 'arch', amt: 0.45 } }],
  ['glow|glowing', { glow: 0.7 }],
  ['no glow|less glow', { glow: 0 }],
  ['outline|edge|border', { outline: { color: '#000000', w: 0.08 } }],
  ['no outline|no edge|no border', { outline: 'none' }],
  ['worn|grungy|grunge|distressed|gritty|texture|textured', { texture: 0.5 }],
  ['clean|smooth|no texture', { texture: 0 }],
  ['3d|three d|extrude|block shadow', { extrude: { depth: 0.06 } }],
  ['bevel|embossed|carved|chiselled|chiseled', { bevel: 0.8 }],
  ['spaced|wider spacing|spread', { tracking: '+60%' }],
  ['tighter|closer together', { tracking: '-50%' }],
  ['tilt|tilted|angle|angled|diagonal', { rotate: -8 }],
  ['banner|ribbon', { plate: 'banner' }],
  ['plaque|sign', { plate: 'plaque' }],
  ['no banner|no plaque|no plate|no box', { plate: 'none' }],
]

/**
 * The first row that matches wins, so "all the lettering of the author" goes to the author and not
 * to everything.
 */
const TARGETS: [words: string, target: string][] = [
  ['author\\w*|\\w*name', 'author'],
  ['subtitle', 'subtitle'],
  ['tagline', 'tagline'],
  ['series', 'series'],
  ['everything|all the text|all the lettering|all the words|lettering|whole', 'all'],
]

const PLACES: [words: string, zone: string][] = [
  ['up|higher|top', 'top'],
  ['down|lower|bottom', 'bottom'],
  ['middle|centre|center', 'middle'],
]

/**
 * String keys come back in the order they were written, and the search for "light blue" before
 * "blue" depends on that.
 */
const keysOf = <Key extends string>(table: Record<Key, unknown>) => Object.keys(table) as Key[]

/** The first typeface named; "cinzel decorative" names one typeface, not two. */
function familyIn(text: string) {
  const held = QF_COVER_FONTS.map(font => font.family.toLowerCase()).filter(name => text.includes(` ${name} `))
  const alone = held.find(name => {
    // Longer names that contain this one are blanked out first. In "cinzel decorative", "cinzel"
    // has nothing left to match and drops out; in "cinzel decorative cinzel" it still stands. The
    // spaces are put back so that the neighbouring words keep their bounds.
    const rest = held
      .filter(other => other !== name && other.includes(name))
      .reduce((left, other) => left.replaceAll(` ${other} `, '  '), text)
    return rest.includes(` ${name} `)
  })
  return QF_COVER_FONTS.find(font => font.family.toLowerCase() === alone)?.family
}

/** Empty when nothing is understood. */
export function wishOps(wish: unknown, comp: Pick<Composition, 'layer'>): Op[] {
  const plain = String(wish ?? '')
    .toLowerCase()
    .replace(/[^a-z0-9 %#+-]/g, ' ')
    .replace(/ +/g, ' ')
    .trim()
  // The spaces at both ends let the first and last word match like those between.
  const text = ` ${plain} `
  // Here a hyphen ends a word, while `stands` wants spaces: in "blue-edge" this finds "edge", but
  // `stands` doesn't find "blue".
  const holds = (words: string) => new RegExp(`\\b(?:${words})\\b`).test(text)
  const stands = (word: string) => text.includes(` ${word} `)

  const to = TARGETS.find(([words]) => holds(words))?.[1] ?? 'title'
  const ops: Op[] = []
  const set: Change = {}

  // A metal named outright comes before "golden" and "metallic", and any metal before a colour:
  // only one of the two keys is ever set here.
  const metal = METAL_NAMES.find(stands) ?? (holds('golden') ? 'gold' : holds('metallic') ? 'silver' : undefined)
  const colour = keysOf(COLOURS).find(stands)
  if (metal) set.metal = metal
  else if (colour) set.color = COLOURS[colour]

  // For everything, the scale multiplies what the layer already has: 1 becomes 1.12, and a later
  // "smaller" makes that about 0.997, nearly where it began.
  const resize = (words: string, scale: number, size: string) => {
    if (!holds(words)) return
    if (to === 'all') ops.push({ layer: { scale: num(comp.layer?.scale, 1) * scale } })
    else set.size = size
  }
  resize('bigger|larger|enlarge|huge|bolder', 1.12, '+15%')
  resize('smaller|shrink|tinier|less big', 0.89, '-13%')
  // Every matching row is applied in table order. "no glow" matches the glow row too, so `glow` is
  // 0.7 first and then 0.
  for (const [words, change] of CHANGES) if (holds(words)) Object.assign(set, change)
  const font = familyIn(text)
  if (font) set.font = font

  // A place word counts only after move, put or place, so "top" alone moves nothing.
  const zone = PLACES.find(([words]) => new RegExp(`\\b(?:move|put|place)\\b.*\\b(?:${words})\\b`).test(text))?.[1]
  if (zone) ops.push({ knobs: { zone } })
  const look = LOOK_IDS.find(id => stands(id) || stands(LOOK_TEXTS[id].name.toLowerCase()))
  if (look) ops.push({ knobs: { look } })
  // Pushed only with something in it, or a wish without a known word would still give an op.
  if (Object.keys(set).length) ops.push({ to, set })
  return ops
}
