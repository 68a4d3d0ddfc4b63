// The typefaces for covers: one table for the page and the main process, the letters that each has, and the names of the
// files that it implies. `tools/fonts.mjs` puts exactly those files into `fonts/cover`, and reads the letters from them.

import data from './cover-fonts.json' with { type: 'json' }
import table from './cover-letters.json' with { type: 'json' }

export interface CoverFont {
  readonly family: string
  readonly kind: 'serif' | 'sans' | 'display' | 'script'
  /** Upright weights, rising. */
  readonly weights: readonly number[]
  /** Weights that have an italic. */
  readonly italics: readonly number[]
  /** Its character, then the genres it suits. */
  readonly look: string
}

/** In the order in which pickers list them and wishes in words are looked up. */
export const QF_COVER_FONTS = data.families as readonly CoverFont[]

/** 'all' is a typeface that comes in one file for all its scripts. */
export const SUBSETS = ['latin', 'latin-ext', 'cyrillic', 'cyrillic-ext', 'greek', 'vietnamese', 'all'] as const
export type Subset = (typeof SUBSETS)[number]
export type FaceStyle = 'normal' | 'italic'

const FACES = new Map<string, { subsets: string[]; letters: string }>(Object.entries(table))

type Range = [from: number, to: number]
const ranges = new Map<string, Range[]>()

/** The letters of a family beyond plain English, as code points. */
function rangesOf(family: string) {
  const known = ranges.get(family)
  if (known) return known
  const read = (FACES.get(family)?.letters ?? '').split(' ').filter(Boolean)
  const made = read.map((range): Range => {
    const [from, to = from] = range.split('-').map(end => Number.parseInt(end, 16))
    return [from!, to!]
  })
  ranges.set(family, made)
  return made
}

/** Blanks, and marks that only join letters or tell how they are drawn. */
const UNSEEN = /[\s\p{Cf}\p{Cc}]|\p{Variation_Selector}/gu

/** Whether a typeface has every letter of the words, in capitals too. */
export function spells(family: string, words: string) {
  const own = rangesOf(family)
  const has = (point: number) => point <= 0xa0 || own.some(([from, to]) => point >= from && point <= to)
  const letters = new Set((words + words.toUpperCase()).normalize('NFC').replace(UNSEEN, ''))
  return [...letters].every(letter => has(letter.codePointAt(0)!))
}

/** Those of the typefaces that have every letter of the words; all of them when none has. */
export function thatSpell(words: string, families: readonly string[]) {
  const able = families.filter(family => spells(family, words))
  return able.length ? able : families
}

/** Whether any cover typeface has every letter of the words; signs and pictures don't count. */
export function canBeSpelt(words: string) {
  const letters = (words.normalize('NFC').match(/\p{L}/gu) ?? []).join('')
  return QF_COVER_FONTS.some(({ family }) => spells(family, letters))
}

export const fontSlug = (family: string) => family.toLowerCase().replace(/\s+/g, '-')

export const fontFile = (family: string, subset: Subset, weight: number, style: FaceStyle) =>
  `${fontSlug(family)}-${subset}-${weight}-${style}.${subset === 'all' ? 'ttf' : 'woff2'}`

/** Every shipped file, with the face that it belongs to. */
export const coverFontFiles = () =>
  QF_COVER_FONTS.flatMap(({ family, weights, italics }) => {
    const subsets = SUBSETS.filter(subset => FACES.get(family)?.subsets.includes(subset))
    const faces = [
      ...weights.map(weight => ({ weight, style: 'normal' as const })),
      ...italics.map(weight => ({ weight, style: 'italic' as const })),
    ]
    return faces.flatMap(({ weight, style }) =>
      subsets.map(subset => ({ family, weight, style, subset, file: fontFile(family, subset, weight, style) })),
    )
  })

if (typeof window !== 'undefined') Object.assign(window, { QF_COVER_FONTS })
