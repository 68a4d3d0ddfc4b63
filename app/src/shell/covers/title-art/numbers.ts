// Numbers and colours, read and written the same way all over title art. Colours are "#rrggbb".

import { clamp } from '../../../common/values.ts'

/** A number, or a text that spells one; else the default. */
export function num(value: unknown, otherwise: number) {
  // A blank text is left unconverted, because Number(' ') would give 0 instead of the default. So
  // '0.4' reads as 0.4, while '', 'abc' and 'Infinity' give the default.
  const n = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof n === 'number' && Number.isFinite(n) ? n : otherwise
}

/**
 * The "|| 0" turns -0 into plain 0, as for -0.04, and NaN into 0 as well.
 */
export const r1 = (n: number) => Math.round(n * 10) / 10 || 0
export const r3 = (n: number) => Math.round(n * 1000) / 1000 || 0

/**
 * Exactly six digits after the "#": short forms such as "#fff" and colours with alpha fail.
 */
export const isHex = (value: unknown): value is string => typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value)

type Rgb = [red: number, green: number, blue: number]

/** Anything that is no colour reads as black. */
export function rgbOf(colour: unknown): Rgb {
  // Looser than isHex: the "#" may be missing.
  const digits = /^#?([0-9a-f]{6})$/i.exec(String(colour))?.[1] ?? '000000'
  const n = Number.parseInt(digits, 16)
  // '#285aa0' gives 40, 90 and 160, one byte each from the top down.
  return [n >> 16, (n >> 8) & 255, n & 255]
}

/**
 * Rounding, clamping and padding keep every channel at two digits: 300 becomes "ff" and 7 becomes
 * "07".
 */
export const hexOf = (...channels: Rgb) =>
  `#${channels.map(n => clamp(Math.round(n), 0, 255).toString(16).padStart(2, '0')).join('')}`

export function mix(a: string, b: string, t: number) {
  const to = rgbOf(b)
  // At t = 0 this is a, at 1 it is b; black and white at 0.5 give 127.5 each, rounded to
  // '#808080'.
  const [red, green, blue] = rgbOf(a).map((n, i) => n + (to[i]! - n) * t)
  return hexOf(red!, green!, blue!)
}

/** Hue in degrees, saturation and lightness 0 to 1. */
export function hsl(hue: number, saturation: number, lightness: number) {
  // The furthest a channel can move from the lightness without leaving 0 to 1; at lightness 0 or 1
  // it is 0, so hue no longer matters.
  const reach = saturation * Math.min(lightness, 1 - lightness)
  const channel = (n: number) => {
    const k = (n + hue / 30) % 12
    return 255 * (lightness - reach * Math.max(-1, Math.min(k - 3, 9 - k, 1)))
  }
  return hexOf(channel(0), channel(8), channel(4))
}

export interface Hsl {
  h: number
  s: number
  l: number
}

export function hslOf(red: number, green: number, blue: number): Hsl {
  const [r, g, b] = [red / 255, green / 255, blue / 255]
  const max = Math.max(r, g, b)
  const min = Math.min(r, g, b)
  const l = (max + min) / 2
  // Greys leave here, since the divisions by d below would be by zero.
  if (max === min) return { h: 0, s: 0, l }
  const d = max - min
  // Negative when red leads and blue exceeds green, hence the + 360 below: about -0.5 becomes 330
  // degrees, not -30.
  const sixth = max === r ? (g - b) / d : max === g ? (b - r) / d + 2 : (r - g) / d + 4
  return { h: (sixth * 60 + 360) % 360, s: d / (1 - Math.abs(2 * l - 1)), l }
}

export const hueOf = (colour: string) => hslOf(...rgbOf(colour))

/** Relative luminance by WCAG 2. */
export function lumOf(colour: string) {
  const [red, green, blue] = rgbOf(colour).map(n => {
    const c = n / 255
    // Undoes the sRGB curve, since the weights below hold for linear light only.
    return c <= 0.03928 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!
}

/**
 * The order of the colours doesn't matter. The result runs from 1 for equal ones to 21 for black
 * and white.
 */
export function contrast(a: string, b: string) {
  const [one, other] = [lumOf(a), lumOf(b)]
  return (Math.max(one, other) + 0.05) / (Math.min(one, other) + 0.05)
}
