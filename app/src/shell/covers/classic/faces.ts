import { QF_COVER_FONTS } from '../cover-fonts.ts'

export const font = (family: unknown) => QF_COVER_FONTS.find(each => each.family === family)

export const isScript = (family: unknown) => font(family)?.kind === 'script'

/** The weight that the typeface has nearest to the wanted one; the first listed of two equally near. */
export function weightFor(family: unknown, wanted: number) {
  const weights = font(family)?.weights ?? []
  const far = (weight: number) => Math.abs(weight - wanted)
  return weights.reduce((best, weight) => (far(weight) < far(best) ? weight : best), weights[0] ?? wanted)
}

export const canItalic = (family: unknown) => Boolean(font(family)?.italics.length)
