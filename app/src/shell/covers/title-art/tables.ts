/** Every word is shaped at this letter size and scaled from there. */
export const REF = 100

/** Least height of capitals, in cover widths: a shop's search page shows a cover about 100 pixels wide. */
export const MIN_CAP = { title: 0.075, author: 0.045 }

export const ZONES = ['top', 'middle', 'bottom'] as const
export type Zone = (typeof ZONES)[number]
export const isZone = (value: unknown): value is Zone => ZONES.some(zone => zone === value)

export const oppositeZone = (zone: Zone) => (zone === 'bottom' ? 'top' : 'bottom')

/** Tried in this order, so that "light blue" is found before "blue". */
export const COLOURS = {
  red: '#d92b2b',
  crimson: '#b0102a',
  'light blue': '#7fc8ff',
  blue: '#2f6fe0',
  cyan: '#3fe0ff',
  teal: '#1fb5a8',
  green: '#2fbf5a',
  yellow: '#ffd23f',
  orange: '#ff8a1f',
  purple: '#8a4fe0',
  violet: '#a06cff',
  pink: '#ff6fae',
  white: '#ffffff',
  black: '#0b0b0f',
  cream: '#f4e6c4',
  ivory: '#fbf6ea',
  grey: '#9aa3ad',
  gray: '#9aa3ad',
}

/** Where each role takes its words from stands in `textOf`. */
export const ROLES = {
  title: 'Title',
  subtitle: 'Subtitle',
  author: 'Author',
  series: 'Series',
  tagline: 'Tagline',
  narrator: 'Narrator',
  number: 'Book number',
  ornament: 'Ornament',
  extra: 'Extra words',
}
export type Role = keyof typeof ROLES

export const PLATES = {
  none: 'None',
  bar: 'Bar',
  banner: 'Banner',
  tag: 'Tag',
  slab: 'Slanted slab',
  plaque: 'Plaque',
  hex: 'Hexagon',
  diamond: 'Diamond',
  circle: 'Circle',
  shield: 'Shield',
}
export type PlateShape = Exclude<keyof typeof PLATES, 'none'>

export const BADGES = ['hex', 'diamond', 'circle', 'shield'] as const satisfies readonly PlateShape[]
export type Badge = (typeof BADGES)[number]

export const ORNAMENTS = {
  rule: 'Line',
  diamond: 'Line with a diamond',
  dots: 'Three dots',
  flourish: 'Flourish',
  wings: 'Wings',
}
export type Ornament = keyof typeof ORNAMENTS

type Point = [x: number, y: number]
/** Moves a point of a line's outline about the line's middle; `hw` and `hh` are half the line's width and height. */
type Bend = (x: number, y: number, amount: number, hw: number, hh: number) => Point

const along = (x: number, hw: number) => Math.max(-1, Math.min(1, x / hw))

export const WARPS = {
  none: (x, y) => [x, y],
  arch: (x, y, a, hw) => [x, y - a * hw * 0.24 * (1 - along(x, hw) ** 2)],
  arc: (x, y, a, hw, hh) => {
    // On a circle smaller than its letters a short word would turn inside out.
    const radius = Math.sign(a) * Math.max(hw / (1.3 * Math.abs(a)), 2 * hh)
    const turn = x / radius
    return [(radius - y) * Math.sin(turn), radius - (radius - y) * Math.cos(turn)]
  },
  bulge: (x, y, a, hw) => [x, y * (1 + a * 0.55 * (1 - along(x, hw) ** 2))],
  rise: (x, y, a, _hw, hh) => [x * (1 + (a * 0.32 * y) / Math.max(1, hh)), y],
  wave: (x, y, a, hw, hh) => [x, y + a * hh * 0.55 * Math.sin((Math.PI * x) / hw)],
  slant: (x, y, a) => [x - 0.32 * a * y, y],
} satisfies Record<string, Bend>
export type Warp = keyof typeof WARPS

export const WARP_NAMES: Record<Warp, string> = {
  none: 'Straight',
  arch: 'Arch',
  arc: 'Curve',
  bulge: 'Bulge',
  rise: 'Perspective',
  wave: 'Wave',
  slant: 'Lean',
}

/** Whether an outside value is a key of one of these tables. */
export const isKey = <Table extends object>(table: Table, value: unknown): value is keyof Table & string =>
  typeof value === 'string' && Object.hasOwn(table, value)
export const isPlate = (value: unknown): value is PlateShape => isKey(PLATES, value) && value !== 'none'
export const isBadge = (value: unknown): value is Badge => BADGES.some(badge => badge === value)
