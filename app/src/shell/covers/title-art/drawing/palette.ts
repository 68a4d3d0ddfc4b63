/*
 * Settles the metal and colours that a title is drawn with, from a stored reading of the picture
 * and the chosen knobs. The metal comes first, because its glow and edge fill in for colours that
 * are missing. Where a colour has several candidates, the first that passes `isHex` wins, so a
 * broken or absent reading still gives a whole palette.
 */
import { clamp } from '../../../../common/values.ts'
import { findGenre } from '../../genres.ts'
import { hsl, hueOf, isHex, mix } from '../numbers.ts'
import type { FilledKnobs, Palette, Reading } from '../record.ts'
import { ZONES } from '../tables.ts'
import { isMetal, type LightFamily, METAL_EDGE, METAL_FITS, METAL_GLOW, type Metal } from './metals.ts'

export function lightFamily(colour: string): LightFamily {
  const { h, s } = hueOf(colour)
  if (s < 0.2) return 'neutral'
  // Red lies across the end of the hue circle, so 340 and 10 both land here; the tests below count
  // on 330 and up being gone.
  if (h < 18 || h >= 330) return 'red'
  if (h < 70) return 'warm'
  if (h < 160) return 'green'
  return h < 262 ? 'cool' : 'violet'
}

/** The genre's metal where the picture's light suits it, else one that the light suits: gold by lamplight, silver by the moon. */
export function metalOfArt(an: Reading | null | undefined, usual: unknown): Metal {
  const own = isMetal(usual) ? usual : undefined
  if (!an?.key) return own ?? 'gold'
  const light = lightFamily(an.key)
  if (own && METAL_FITS[own].includes(light)) return own
  if (light === 'warm' || light === 'red') return own === 'rose' ? 'rose' : 'gold'
  if (light === 'green') return an.warmth > 0.45 ? 'gold' : 'silver'
  return own === 'chrome' || own === 'steel' ? own : 'silver'
}

/** A stored reading comes from a file: its colours count only when they are colours. */
const colour = (...candidates: unknown[]) => candidates.find(isHex)!

export function paletteOf(an: Reading | null | undefined, knobs: FilledKnobs): Palette {
  const metal = isMetal(knobs.metal) ? knobs.metal : metalOfArt(an, findGenre(knobs.genre)?.metal)
  // From here on the fallback is the chosen metal's glow, so the metal must be known before the
  // key.
  const key = colour(an?.key, METAL_GLOW[metal])
  const dark = colour(an?.dark, '#0b0b10')
  const { h, s } = hueOf(key)
  return {
    metal,
    accent: colour(knobs.accent, an?.accent, METAL_GLOW[metal]),
    dark,
    light: s > 0.15 ? hsl(h, clamp(s * 0.45, 0.12, 0.4), 0.94) : colour(an?.light, '#f6f1e6'),
    edge: mix(METAL_EDGE[metal], dark, 0.4),
    glow: colour(knobs.glowColor, key),
    brightArt: (an?.bands?.[ZONES.indexOf(knobs.zone)]?.lum ?? 0) > 0.72,
    moody: !!an && an.mood < 0.36,
  }
}
