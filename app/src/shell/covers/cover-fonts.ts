// The typefaces for covers: one table for the page and the main process, and the names of the files that it implies.
// `tools/fonts.mjs` puts exactly those files into `fonts/cover`.

import data from './cover-fonts.json' with { type: 'json' }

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

/** Latin letters that not all typefaces have: those of Poland, Hungary, Turkey and their neighbours, and Romania's own. */
const RARE = [
  [/[\u0100-\u0151\u0154-\u024f]/, data.noEastern],
  [/[Ș-ț]/, data.noRomanian],
] as const

/** The typefaces that have every letter of the words; all of them when none has. */
export function thatSpell(words: string, families: readonly string[]) {
  const lacking = RARE.flatMap(([letters, without]) => (letters.test(words.normalize('NFC')) ? without : []))
  const able = families.filter(family => !lacking.includes(family))
  return able.length ? able : families
}

export type Subset = 'latin' | 'latin-ext'
export const SUBSETS = ['latin', 'latin-ext'] as const satisfies readonly Subset[]
export type FaceStyle = 'normal' | 'italic'

export const fontSlug = (family: string) => family.toLowerCase().replace(/\s+/g, '-')

export const fontFile = (family: string, subset: Subset, weight: number, style: FaceStyle) =>
  `${fontSlug(family)}-${subset}-${weight}-${style}.woff2`

/** Every shipped file, with the face that it belongs to. */
export const coverFontFiles = () =>
  QF_COVER_FONTS.flatMap(({ family, weights, italics }) => {
    const subsets = data.latinOnly.includes(family) ? (['latin'] as const) : SUBSETS
    const faces = [
      ...weights.map(weight => ({ weight, style: 'normal' as const })),
      ...italics.map(weight => ({ weight, style: 'italic' as const })),
    ]
    return faces.flatMap(({ weight, style }) =>
      subsets.map(subset => ({ family, weight, style, subset, file: fontFile(family, subset, weight, style) })),
    )
  })

if (typeof window !== 'undefined') Object.assign(window, { QF_COVER_FONTS })
