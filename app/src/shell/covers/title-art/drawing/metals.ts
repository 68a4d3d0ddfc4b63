// Each metal is a gradient from the top of the letters to their foot: sheen, a dark horizon as if reflected, a bright base.

export type LightFamily = 'neutral' | 'red' | 'warm' | 'green' | 'cool' | 'violet'
/**
 * Offsets run from 0 at the top to 1 at the foot and must not fall from one stop to the next: SVG
 * lifts a smaller offset to the one before it, which would squash the colours.
 */
type Stops = readonly (readonly [offset: number, colour: string])[]

/**
 * What each metal has to bring. The exported tables further down are each one field of this, keyed
 * by metal.
 */
interface Row {
  stops: Stops
  /** The darkest colour that goes with the metal, and the lightest. */
  edge: string
  /**
   * Also the colour of a badge's ring, lightened a little with white.
   */
  glow: string
  /** Kinds of light in a picture that the metal sits well in. */
  fits: readonly LightFamily[]
}

/**
 * Two stops close together make the horizon: gold drops from #c98f2b to #7b4a0f between 0.49 and
 * 0.51, which is 4 units on letters 200 high. Moving them apart turns the hard line into a soft
 * fade. Ember, blood, bone and toxic do without it. `satisfies` checks every row but keeps the
 * literal keys, from which `Metal` is made.
 */
const TABLE = {
  gold: {
    stops: [
      [0, '#fff8dc'],
      [0.28, '#f7d77a'],
      [0.49, '#c98f2b'],
      [0.51, '#7b4a0f'],
      [0.7, '#d9a441'],
      [1, '#fff0b3'],
    ],
    edge: '#2a1703',
    glow: '#ffcf5a',
    fits: ['warm', 'red', 'neutral'],
  },
  silver: {
    stops: [
      [0, '#ffffff'],
      [0.3, '#e3e9f0'],
      [0.49, '#a3afbd'],
      [0.51, '#47525f'],
      [0.74, '#c4ceda'],
      [1, '#ffffff'],
    ],
    edge: '#0b1017',
    glow: '#cfe6ff',
    fits: ['cool', 'neutral', 'violet', 'green'],
  },
  chrome: {
    stops: [
      [0, '#ffffff'],
      [0.22, '#d6ecff'],
      [0.48, '#6f9fd2'],
      [0.5, '#0f1420'],
      [0.56, '#5a3d2a'],
      [0.8, '#d6ae80'],
      [1, '#fff6e6'],
    ],
    edge: '#05080f',
    glow: '#8fd3ff',
    fits: ['cool', 'neutral', 'violet'],
  },
  bronze: {
    stops: [
      [0, '#ffe3bf'],
      [0.3, '#d99a5b'],
      [0.49, '#8a5225'],
      [0.51, '#4a2510'],
      [0.75, '#b8763c'],
      [1, '#ffd8a8'],
    ],
    edge: '#2a1307',
    glow: '#ff9e4a',
    fits: ['warm', 'red'],
  },
  rose: {
    stops: [
      [0, '#fff1ee'],
      [0.3, '#f4b9a9'],
      [0.49, '#c27a6a'],
      [0.51, '#6e3a31'],
      [0.75, '#e3a090'],
      [1, '#fff1ea'],
    ],
    edge: '#2e1210',
    glow: '#ffb3a6',
    fits: ['red', 'warm', 'violet'],
  },
  steel: {
    stops: [
      [0, '#e9eef3'],
      [0.35, '#9aa6b3'],
      [0.5, '#2c333b'],
      [0.52, '#5f6b77'],
      [1, '#c7d0d9'],
    ],
    edge: '#0a0d11',
    glow: '#a9c4dd',
    fits: ['cool', 'neutral', 'green'],
  },
  ice: {
    stops: [
      [0, '#ffffff'],
      [0.3, '#c9f0ff'],
      [0.49, '#59b8e8'],
      [0.51, '#1a4e85'],
      [0.75, '#7fd0f5'],
      [1, '#e8fbff'],
    ],
    edge: '#031427',
    glow: '#7fdcff',
    fits: ['cool'],
  },
  ember: {
    stops: [
      [0, '#fff6c2'],
      [0.3, '#ffcf4a'],
      [0.5, '#ff7a1a'],
      [0.75, '#d7261e'],
      [1, '#6e0b0b'],
    ],
    edge: '#2a0403',
    glow: '#ff6a1a',
    fits: ['warm', 'red'],
  },
  emerald: {
    stops: [
      [0, '#effff4'],
      [0.3, '#8ff0b5'],
      [0.49, '#22a361'],
      [0.51, '#0b4a2a'],
      [0.75, '#46c983'],
      [1, '#e2ffee'],
    ],
    edge: '#021a0d',
    glow: '#5dffa8',
    fits: ['green'],
  },
  amethyst: {
    stops: [
      [0, '#f8f0ff'],
      [0.3, '#d4b0ff'],
      [0.49, '#8a4fe0'],
      [0.51, '#35136e'],
      [0.75, '#b07cf5'],
      [1, '#f3e8ff'],
    ],
    edge: '#14062b',
    glow: '#c38bff',
    fits: ['violet'],
  },
  blood: {
    stops: [
      [0, '#ff8a80'],
      [0.35, '#d61f1f'],
      [0.7, '#8c0a0a'],
      [1, '#3d0202'],
    ],
    edge: '#120000',
    glow: '#ff2a2a',
    fits: ['red', 'neutral', 'warm', 'cool', 'violet', 'green'],
  },
  bone: {
    stops: [
      [0, '#fffaf0'],
      [0.45, '#efe2c4'],
      [0.8, '#cbb58c'],
      [1, '#a68d61'],
    ],
    edge: '#2a2013',
    glow: '#fff1cf',
    fits: ['neutral', 'warm', 'red'],
  },
  toxic: {
    stops: [
      [0, '#f6ffd6'],
      [0.35, '#c6ff3d'],
      [0.6, '#5fd40c'],
      [1, '#1f5c02'],
    ],
    edge: '#0d2101',
    glow: '#b6ff2a',
    fits: ['green'],
  },
} as const satisfies Record<string, Row>

/**
 * Follows the table, so a new row is a new metal here, in the list of names and in the lookups
 * below.
 */
export type Metal = keyof typeof TABLE

/** In the order in which the editor shows them. */
export const METAL_NAMES = Object.keys(TABLE) as Metal[]

/**
 * Turns the rows into one lookup by metal: `column('glow').gold` is '#ffcf5a'. The casts are
 * needed because `Object.fromEntries` forgets which keys it was given, and because the rows hold
 * literal types narrower than `Row`.
 */
const column = <Key extends keyof Row>(key: Key) =>
  Object.fromEntries(METAL_NAMES.map(metal => [metal, (TABLE[metal] as Row)[key]])) as Record<Metal, Row[Key]>

export const METALS = column('stops')
export const METAL_EDGE = column('edge')
export const METAL_GLOW = column('glow')
/**
 * From one kind of light, as for ice, to all six, as for blood.
 */
export const METAL_FITS = column('fits')

/**
 * `Object.hasOwn` keeps out inherited names such as 'constructor', which `in` would accept. The
 * check for a string comes first because other values are turned into keys: `['gold']` would
 * otherwise pass as gold.
 */
export const isMetal = (value: unknown): value is Metal => typeof value === 'string' && Object.hasOwn(METALS, value)
