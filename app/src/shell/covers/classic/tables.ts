// What classic lettering is chosen from. The genres stand in `covers/genres.ts`, the layouts in `templates.ts`.

export interface Palette {
  readonly id: string
  readonly name: string
  readonly text: string
  /** Minor lines, rules, frames, the strip of a panel and the halo of a glow. */
  readonly accent: string
  /** All that lies beneath the words. */
  readonly shade: string
  /** For the title, in layouts that take it. */
  readonly fill?: FillId
  /** Dark words for pale artwork. */
  readonly ink?: boolean
}

/** Colours from a line's top to its foot. */
export const FILLS = {
  solid: [],
  gold: ['#fff6cf', '#ecc874', '#a8771a'],
  silver: ['#ffffff', '#cfd6de', '#8793a1'],
  fire: ['#fff1a8', '#ff9a2e', '#d3261c'],
  ice: ['#ffffff', '#a8e0ff', '#3a98e0'],
  rose: ['#fff3f6', '#ff9fb5', '#cf456a'],
  emerald: ['#eafff0', '#7be3a6', '#1d8a55'],
  violet: ['#f7f0ff', '#c4a1ff', '#7a45d6'],
} as const
export type FillId = keyof typeof FILLS

export const FILL_NAMES: Readonly<Record<FillId, string>> = {
  solid: 'One colour',
  gold: 'Gold',
  silver: 'Silver',
  fire: 'Fire',
  ice: 'Ice',
  rose: 'Rose',
  emerald: 'Emerald',
  violet: 'Violet',
}

export const EFFECTS = {
  none: 'None',
  shadow: 'Shadow',
  soft: 'Soft halo',
  glow: 'Glow',
  outline: 'Outline',
  pop: '3-D pop',
  band: 'Banner',
} as const
export type Effect = keyof typeof EFFECTS

/** The writer may choose any effect but the banner. */
export const isFreeEffect = (id: unknown): id is Exclude<Effect, 'band'> =>
  typeof id === 'string' && id !== 'band' && Object.hasOwn(EFFECTS, id)

export const ROLES = {
  title: 'Title',
  subtitle: 'Subtitle',
  author: 'Author',
  tagline: 'Tagline',
  series: 'Series',
  narrator: 'Narrator',
  extra: 'Extra line',
  rule: 'Line',
} as const
export type Role = keyof typeof ROLES

export type FrameKind = 'none' | 'line' | 'double' | 'corners'

export const PALETTES: readonly Palette[] = [
  { id: 'ivory', name: 'Ivory', text: '#fbf6ea', accent: '#e6c27a', shade: '#0b0b10' },
  { id: 'gold', name: 'Gold', text: '#f7e7b0', accent: '#e6c27a', shade: '#120d02', fill: 'gold' },
  { id: 'white', name: 'White', text: '#ffffff', accent: '#ffffff', shade: '#000000' },
  { id: 'silver', name: 'Silver', text: '#f1f4f8', accent: '#c9d2dc', shade: '#05070a', fill: 'silver' },
  { id: 'red', name: 'Red', text: '#ffffff', accent: '#ef3b3b', shade: '#070707' },
  { id: 'yellow', name: 'Yellow', text: '#ffe94a', accent: '#ffffff', shade: '#0a0a0a' },
  { id: 'ice', name: 'Ice blue', text: '#eaf6ff', accent: '#7fd4ff', shade: '#04101c' },
  { id: 'rose', name: 'Rose', text: '#fff3f5', accent: '#ffb3c4', shade: '#2a0a14' },
  { id: 'blood', name: 'Blood', text: '#f3ece6', accent: '#d21f2b', shade: '#000000' },
  { id: 'neon', name: 'Neon', text: '#f4f7ff', accent: '#ff4fd8', shade: '#0a0318' },
  { id: 'emerald', name: 'Emerald', text: '#f2fbf4', accent: '#6fe0a2', shade: '#03140b' },
  { id: 'violet', name: 'Violet', text: '#f6f1ff', accent: '#c4a1ff', shade: '#0d0620' },
  { id: 'sunset', name: 'Sunset', text: '#fff4e6', accent: '#ffb347', shade: '#1a0a05', fill: 'fire' },
  { id: 'candy', name: 'Candy', text: '#ffffff', accent: '#ffd23f', shade: '#22306b' },
  { id: 'ink', name: 'Ink', text: '#17171c', accent: '#8a2b2b', shade: '#ffffff', ink: true },
  { id: 'navy', name: 'Navy ink', text: '#12233f', accent: '#b0452f', shade: '#ffffff', ink: true },
]

export const palette = (id: unknown) => PALETTES.find(each => each.id === id)

/** Evens out how big typefaces look at one size. */
export const SCALE = new Map([
  ['Bebas Neue', 1.34],
  ['Anton', 1.16],
  ['Oswald', 1.18],
  ['Great Vibes', 1.5],
  ['Allura', 1.55],
  ['Dancing Script', 1.25],
  ['Orbitron', 0.84],
  ['Audiowide', 0.84],
  ['Cinzel Decorative', 0.9],
  ['Archivo Black', 0.9],
  ['Special Elite', 0.95],
  ['Luckiest Guy', 0.95],
  ['Poiret One', 1.1],
  ['Italiana', 1.1],
  ['League Spartan', 1.06],
  ['Limelight', 0.95],
  ['Uncial Antiqua', 0.9],
  ['Pirata One', 1.18],
  ['Creepster', 1.1],
  ['Bangers', 1.16],
  ['Permanent Marker', 0.95],
  ['Montserrat', 0.94],
])

/** Typefaces whose letters are capitals already or hard to read in capitals. */
export const NO_UPPER = new Set([
  'Great Vibes',
  'Allura',
  'Dancing Script',
  'Permanent Marker',
  'Uncial Antiqua',
  'Pirata One',
])
