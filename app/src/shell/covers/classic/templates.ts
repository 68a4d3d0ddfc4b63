// The layouts: where each puts the words, and how it sets them.

import type { Block, GroupName, Groups } from './record.ts'
import type { FillId, FrameKind, Role } from './tables.ts'

const random = () => Math.random().toString(36).slice(2, 8).padEnd(6, '0')

/** A new block; `values` are laid over the usual ones. */
export const B = (role: Role, values: Partial<Block> = {}): Block => ({
  id: `${role}-${random()}`,
  role,
  group: 'top',
  gap: 0,
  font: '',
  weight: 400,
  italic: false,
  size: 0.05,
  tracking: 0,
  leading: role === 'title' ? 1.1 : 1.3,
  upper: false,
  color: '',
  align: 'center',
  x: 0.5,
  y: 0.5,
  w: 0.84,
  effect: 'shadow',
  fill: 'solid',
  rotate: 0,
  maxLines: 4,
  hidden: false,
  ...values,
})

/** A new rule: `size` is its thickness, `w` its length. */
export const RULE = (values: Partial<Block> = {}) =>
  B('rule', { size: 0.004, w: 0.16, effect: 'none', gap: 0.03, ...values })

const inGroup =
  (group: GroupName) =>
  (role: Role, values: Partial<Block>): Block =>
    (role === 'rule' ? RULE : (given: Partial<Block>) => B(role, given))({ group, ...values })
const top = inGroup('top')
const mid = inGroup('mid')
const foot = inGroup('bottom')

interface Ingredients {
  title: string
  body: string
  /** For a handwritten title. */
  script: string
  accent: string
  /** The palette's fill. */
  fill: FillId | undefined
}

interface Made {
  groups: Groups
  blocks: Block[]
  frame?: FrameKind
  scrim?: { top?: number; bottom?: number; all?: number }
}

export interface Template {
  readonly id: string
  readonly name: string
  readonly hint: string
  /** The band of the artwork that the title stands on. */
  readonly titleAt: 'top' | 'middle' | 'bottom'
  readonly make: (ingredients: Ingredients) => Made
}

const ends = (from: number, to: number): Groups => ({
  top: { y: from, anchor: 'top' },
  bottom: { y: to, anchor: 'bottom' },
})

const caps = { upper: true } as const
const slanted = { italic: true } as const

export const TEMPLATES: readonly Template[] = [
  {
    id: 'classic',
    name: 'Classic',
    hint: 'title at the top, author at the foot',
    titleAt: 'top',
    make: ({ title, body, accent: color, fill = 'solid' }) => ({
      groups: ends(0.07, 0.94),
      blocks: [
        top('series', { font: body, weight: 500, size: 0.03, tracking: 0.28, ...caps, color }),
        top('title', {
          ...{ font: title, weight: 700, size: 0.135, tracking: 0.02, leading: 1.04, ...caps },
          ...{ gap: 0.022, grow: true, fill },
        }),
        top('rule', { color }),
        top('subtitle', { font: body, ...slanted, size: 0.042, gap: 0.03 }),
        foot('tagline', { font: body, ...slanted, size: 0.036, w: 0.72 }),
        foot('author', { font: body, weight: 500, size: 0.056, tracking: 0.2, ...caps, gap: 0.03 }),
      ],
    }),
  },
  {
    id: 'low',
    name: 'Title below',
    hint: 'author at the top, title in the lower third',
    titleAt: 'bottom',
    make: ({ title, body, accent: color, fill = 'solid' }) => ({
      groups: ends(0.06, 0.94),
      blocks: [
        top('author', { font: body, weight: 500, size: 0.05, tracking: 0.22, ...caps }),
        foot('series', { font: body, weight: 500, size: 0.03, tracking: 0.28, ...caps, color }),
        foot('title', { font: title, weight: 700, size: 0.15, leading: 1.02, ...caps, gap: 0.02, grow: true, fill }),
        foot('subtitle', { font: body, ...slanted, size: 0.042, gap: 0.026 }),
        foot('tagline', { font: body, size: 0.032, tracking: 0.08, gap: 0.03, color, w: 0.72 }),
      ],
    }),
  },
  {
    id: 'center',
    name: 'Centred',
    hint: 'everything in the middle, between two fine lines',
    titleAt: 'middle',
    make: ({ title, body, accent: color, fill = 'solid' }) => ({
      groups: { ...ends(0.07, 0.94), mid: { y: 0.47, anchor: 'middle' } },
      scrim: { all: 0.3 },
      blocks: [
        top('tagline', { font: body, ...slanted, size: 0.034, w: 0.7 }),
        mid('rule', { color, w: 0.3, gap: 0 }),
        mid('title', {
          ...{ font: title, weight: 700, size: 0.125, leading: 1.06, ...caps, tracking: 0.03 },
          ...{ gap: 0.04, grow: true, fill },
        }),
        mid('subtitle', { font: body, ...slanted, size: 0.042, gap: 0.03 }),
        mid('rule', { color, w: 0.3, gap: 0.04 }),
        mid('series', { font: body, weight: 500, size: 0.028, tracking: 0.28, ...caps, gap: 0.03, color }),
        foot('author', { font: body, weight: 500, size: 0.054, tracking: 0.22, ...caps }),
      ],
    }),
  },
  {
    id: 'impact',
    name: 'Big type',
    hint: 'a huge title across the top, a big author name below',
    titleAt: 'top',
    make: ({ title, body, accent: color }) => ({
      groups: ends(0.055, 0.95),
      blocks: [
        top('title', {
          ...{ font: title, weight: 700, size: 0.24, leading: 0.94, ...caps, tracking: 0.01 },
          ...{ w: 0.9, grow: true, maxLines: 3 },
        }),
        top('subtitle', { font: body, weight: 500, size: 0.038, tracking: 0.04, gap: 0.03 }),
        foot('series', { font: body, weight: 500, size: 0.028, tracking: 0.28, ...caps, color }),
        foot('tagline', { font: body, weight: 500, size: 0.028, tracking: 0.2, ...caps, gap: 0.02, color, w: 0.78 }),
        foot('author', { font: title, weight: 700, size: 0.1, ...caps, tracking: 0.04, gap: 0.022, w: 0.9 }),
      ],
    }),
  },
  {
    id: 'script',
    name: 'Script',
    hint: 'a flowing handwritten title, small capitals around it',
    titleAt: 'top',
    make: ({ script, body, accent: color, fill = 'solid' }) => ({
      groups: ends(0.075, 0.94),
      blocks: [
        top('series', { font: body, weight: 500, size: 0.028, tracking: 0.3, ...caps, color }),
        top('title', { font: script, size: 0.2, leading: 1.02, gap: 0.016, grow: true, effect: 'soft', fill }),
        top('subtitle', { font: body, weight: 500, size: 0.03, tracking: 0.3, ...caps, gap: 0.022 }),
        foot('tagline', { font: body, ...slanted, size: 0.036, w: 0.72 }),
        foot('author', { font: body, weight: 500, size: 0.052, tracking: 0.26, ...caps, gap: 0.028 }),
      ],
    }),
  },
  {
    id: 'band',
    name: 'Banner',
    hint: 'the title on a solid band across the cover',
    titleAt: 'middle',
    make: ({ title, body, accent: color }) => ({
      groups: {
        ...ends(0.06, 0.95),
        mid: { y: 0.7, anchor: 'middle', panel: { pad: 0.045, alpha: 0.86, bleed: true } },
      },
      scrim: { top: 0.3, bottom: 0.4 },
      blocks: [
        top('author', { font: body, weight: 500, size: 0.048, tracking: 0.22, ...caps }),
        mid('series', { font: body, weight: 500, size: 0.026, tracking: 0.28, ...caps, color, effect: 'none' }),
        mid('title', {
          ...{ font: title, weight: 700, size: 0.11, leading: 1.06, ...caps, tracking: 0.02 },
          ...{ gap: 0.016, effect: 'none', grow: true, maxSize: 0.17 },
        }),
        mid('subtitle', { font: body, ...slanted, size: 0.038, gap: 0.02, effect: 'none', color }),
        foot('tagline', { font: body, ...slanted, size: 0.034, w: 0.74 }),
      ],
    }),
  },
  {
    id: 'rail',
    name: 'Left edge',
    hint: 'bold title against the left edge, modern',
    titleAt: 'top',
    make: ({ title, body, accent: color }) => {
      const edge = { align: 'left', x: 0.08 } as const
      return {
        groups: ends(0.07, 0.94),
        blocks: [
          top('series', { ...edge, font: body, weight: 500, size: 0.028, tracking: 0.26, ...caps, color }),
          top('title', { ...edge, font: title, weight: 900, size: 0.14, leading: 1, w: 0.8, gap: 0.02, ...caps }),
          top('rule', { ...edge, color, w: 0.12, size: 0.008 }),
          top('subtitle', { ...edge, font: body, size: 0.04, w: 0.74, gap: 0.03 }),
          foot('tagline', { ...edge, font: body, ...slanted, size: 0.034, w: 0.7 }),
          foot('author', { ...edge, font: body, weight: 500, size: 0.05, tracking: 0.18, ...caps, gap: 0.026 }),
        ],
      }
    },
  },
  {
    id: 'framed',
    name: 'Framed',
    hint: 'a fine frame around the cover, small capitals inside',
    titleAt: 'top',
    make: ({ title, body, accent: color, fill = 'solid' }) => ({
      groups: ends(0.11, 0.9),
      frame: 'double',
      scrim: { all: 0.22 },
      blocks: [
        top('series', { font: body, weight: 500, size: 0.026, tracking: 0.3, ...caps, color, w: 0.7 }),
        top('title', {
          ...{ font: title, weight: 700, size: 0.115, leading: 1.08, tracking: 0.03, ...caps },
          ...{ gap: 0.024, w: 0.74, grow: true, maxSize: 0.2, fill },
        }),
        top('rule', { color, ornament: 'diamond', w: 0.26 }),
        top('subtitle', { font: body, ...slanted, size: 0.04, gap: 0.03, w: 0.7 }),
        foot('tagline', { font: body, ...slanted, size: 0.032, w: 0.66 }),
        foot('author', { font: body, weight: 500, size: 0.05, tracking: 0.22, ...caps, gap: 0.028, w: 0.74 }),
      ],
    }),
  },
  {
    id: 'horizon',
    name: 'Wide',
    hint: 'a wide-spaced title along the foot, author at the top',
    titleAt: 'bottom',
    make: ({ title, body, accent: color }) => ({
      groups: ends(0.06, 0.94),
      blocks: [
        top('author', { font: body, weight: 600, size: 0.04, tracking: 0.42, ...caps }),
        foot('series', { font: body, weight: 600, size: 0.026, tracking: 0.4, ...caps, color }),
        foot('title', {
          ...{ font: title, weight: 800, size: 0.1, leading: 1.1, tracking: 0.12, ...caps },
          ...{ gap: 0.02, w: 0.88, grow: true, maxSize: 0.17, effect: 'glow' },
        }),
        foot('rule', { color, w: 0.5, size: 0.003, gap: 0.026 }),
        foot('subtitle', { font: body, weight: 300, size: 0.036, tracking: 0.12, ...caps, gap: 0.026 }),
        foot('tagline', { font: body, weight: 300, size: 0.03, tracking: 0.1, gap: 0.02, w: 0.74 }),
      ],
    }),
  },
  {
    id: 'stack',
    name: 'Stacked',
    hint: 'each line of the title as wide as the cover',
    titleAt: 'top',
    make: ({ title, body, accent: color }) => ({
      groups: ends(0.06, 0.95),
      blocks: [
        top('series', { font: body, weight: 500, size: 0.028, tracking: 0.28, ...caps, color }),
        top('title', {
          ...{ font: title, weight: 900, size: 0.16, leading: 0.98, ...caps },
          ...{ justify: true, w: 0.86, gap: 0.016, maxLines: 4 },
        }),
        top('subtitle', { font: body, weight: 500, size: 0.036, gap: 0.024, tracking: 0.06 }),
        foot('tagline', { font: body, ...slanted, size: 0.034, w: 0.72 }),
        foot('author', { font: body, weight: 600, size: 0.056, tracking: 0.2, ...caps, gap: 0.026 }),
      ],
    }),
  },
  {
    id: 'playful',
    name: 'Playful',
    hint: 'a big, bouncy title with a 3-D edge',
    titleAt: 'top',
    make: ({ title, body, accent: color }) => ({
      groups: {
        top: { y: 0.065, anchor: 'top' },
        bottom: { y: 0.95, anchor: 'bottom', panel: { pad: 0.03, alpha: 0.9, round: 0.05, fit: true } },
      },
      blocks: [
        top('series', { font: body, weight: 600, size: 0.03, tracking: 0.12, ...caps, color }),
        top('title', {
          ...{ font: title, size: 0.18, leading: 1, rotate: -3, effect: 'pop', color },
          ...{ gap: 0.03, w: 0.86, grow: true, maxLines: 3 },
        }),
        top('subtitle', { font: body, weight: 600, size: 0.042, gap: 0.04 }),
        top('tagline', { font: body, size: 0.034, gap: 0.02, w: 0.74 }),
        foot('author', { font: body, weight: 600, size: 0.05, effect: 'none', w: 0.7 }),
      ],
    }),
  },
  {
    id: 'minimal',
    name: 'Quiet',
    hint: 'small, widely spaced words in a corner: the artwork leads',
    titleAt: 'top',
    make: ({ title, body, accent: color }) => {
      const edge = { align: 'left', x: 0.09 } as const
      return {
        groups: ends(0.08, 0.93),
        blocks: [
          top('title', { ...edge, font: title, size: 0.068, leading: 1.25, tracking: 0.16, ...caps, w: 0.7 }),
          top('rule', { ...edge, color, w: 0.08, gap: 0.03 }),
          top('subtitle', { ...edge, font: body, ...slanted, size: 0.036, w: 0.66, gap: 0.028 }),
          top('series', { ...edge, font: body, size: 0.024, tracking: 0.26, ...caps, gap: 0.03, color }),
          foot('tagline', { ...edge, font: body, ...slanted, size: 0.03, w: 0.62 }),
          foot('author', { ...edge, font: body, size: 0.04, tracking: 0.24, ...caps, gap: 0.022 }),
        ],
      }
    },
  },
  {
    id: 'noir',
    name: 'Noir',
    hint: 'the title on a dark strip low on the cover, a streak of colour',
    titleAt: 'bottom',
    make: ({ title, body, accent: color }) => ({
      groups: {
        ...ends(0.06, 0.955),
        mid: { y: 0.76, anchor: 'middle', panel: { pad: 0.04, alpha: 0.78, bleed: true, edge: color } },
      },
      blocks: [
        top('author', { font: body, weight: 600, size: 0.046, tracking: 0.26, ...caps }),
        mid('title', { font: title, size: 0.115, leading: 1.08, ...caps, effect: 'none', grow: true, maxSize: 0.18 }),
        mid('subtitle', {
          ...{ font: body, weight: 300, size: 0.034, tracking: 0.14, ...caps },
          ...{ gap: 0.022, effect: 'none', color },
        }),
        foot('tagline', { font: body, ...slanted, size: 0.03, w: 0.74 }),
        top('series', { font: body, weight: 600, size: 0.026, tracking: 0.26, ...caps, gap: 0.014, color }),
      ],
    }),
  },
  {
    id: 'poster',
    name: 'Epic',
    hint: 'a gleaming title low on the cover, the author between two lines at the top',
    titleAt: 'bottom',
    make: ({ title, body, accent: color, fill = 'gold' }) => ({
      groups: ends(0.055, 0.945),
      blocks: [
        top('author', { font: body, weight: 500, size: 0.046, tracking: 0.26, ...caps }),
        top('rule', { color, w: 0.34, gap: 0.02 }),
        foot('series', { font: body, weight: 500, size: 0.03, tracking: 0.28, ...caps, color }),
        foot('title', {
          ...{ font: title, weight: 900, size: 0.15, leading: 1.04, ...caps, tracking: 0.02 },
          ...{ gap: 0.02, w: 0.88, grow: true, fill, effect: 'shadow' },
        }),
        foot('subtitle', { font: body, ...slanted, size: 0.042, gap: 0.024 }),
        foot('tagline', { font: body, size: 0.03, tracking: 0.1, gap: 0.026, w: 0.72, color }),
      ],
    }),
  },
]

export const template = (id: unknown) => TEMPLATES.find(each => each.id === id)

export const TITLE_AT: Readonly<Record<string, Template['titleAt']>> = Object.fromEntries(
  TEMPLATES.map(({ id, titleAt }) => [id, titleAt]),
)
