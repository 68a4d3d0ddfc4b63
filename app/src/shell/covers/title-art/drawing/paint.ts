// Fills and filters of the SVG. A metal's bright band and dark horizon lie across the letters themselves, whatever their
// size; filters are sized from the letter size.

import { lumOf, mix, r1, r3, rgbOf } from '../numbers.ts'
import type { Fill, Style } from '../record.ts'
import { METAL_GLOW, METALS } from './metals.ts'
import type { Box } from './paths.ts'

/** Gradients and filters, gathered while the parts are drawn. */
export type Defs = string[]

/** The colour that the eye takes letters for: of a metal not its brightest glint but the band beside it. */
export function seenColour(fill: Fill) {
  if (fill.kind === 'solid') return fill.color
  const stops = fill.kind === 'metal' ? METALS[fill.metal] : fill.stops
  const lightest = stops.map(([, colour]) => colour).sort((a, b) => lumOf(b) - lumOf(a))
  return lightest[fill.kind === 'metal' ? 1 : 0] ?? '#ffffff'
}

/** Letters must not lose their feet in the dark. */
const lifted = (colour: string, glow: string) => {
  const steps = [0, 0.15, 0.3, 0.45, 0.6].map(t => mix(colour, glow, t))
  return steps.find(step => lumOf(step) > 0.12) ?? steps.at(-1)!
}

/** A dark horizon cuts fine letters in two: the finer they are, the nearer its bands come together. */
function metalStops(fill: Fill & { kind: 'metal' }, fineness: number) {
  const seen = seenColour(fill)
  return METALS[fill.metal].map(([offset, colour]) => {
    const shown = offset < 0.7 ? colour : lifted(colour, METAL_GLOW[fill.metal])
    const darker = lumOf(shown) < lumOf(seen)
    return [offset, darker ? mix(shown, seen, 0.75 * fineness) : shown] as const
  })
}

/** `fineness` runs from 0, letters that carry the whole play of a metal, to 1, hairlines. */
export function fillPaint(fill: Fill, id: string, box: Pick<Box, 'y0' | 'y1'>, defs: Defs, fineness = 0) {
  if (fill.kind === 'solid') return fill.color
  const stops = fill.kind === 'metal' ? metalStops(fill, fineness) : fill.stops
  const marks = stops.map(([offset, colour]) => `<stop offset="${offset}" stop-color="${colour}"/>`).join('')
  defs.push(
    `<linearGradient id="${id}" gradientUnits="userSpaceOnUse" x1="0" y1="${r1(box.y0)}" x2="0" y2="${r1(box.y1)}">${marks}</linearGradient>`,
  )
  return `url(#${id})`
}

/** A browser works on every pixel of a filter's region, so it reaches no further around the drawing than the effect. */
function filter(id: string, { x0, y0, x1, y1 }: Box, reach: number, steps: string[]) {
  const [x, y, w, h] = [x0 - reach, y0 - reach, x1 - x0 + 2 * reach, y1 - y0 + 2 * reach].map(Math.ceil)
  const region = `filterUnits="userSpaceOnUse" x="${x}" y="${y}" width="${w}" height="${h}"`
  return `<filter id="${id}" ${region} color-interpolation-filters="sRGB">${steps.join('')}</filter>`
}

/** Holes where the noise is lightest, and an outline that is no longer quite even. */
function wear(texture: number, px: number, seed: number) {
  const often = r3(1.6 / Math.max(8, 0.09 * px))
  const cut = 0.73 - 0.15 * texture
  return [
    `<feTurbulence type="fractalNoise" baseFrequency="${often}" numOctaves="3" seed="${seed}" result="noise"/>`,
    `<feColorMatrix in="noise" type="matrix" values="0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 14 0 0 0 ${(-14 * cut).toFixed(2)}" result="specks"/>`,
    '<feComposite in="SourceGraphic" in2="specks" operator="out" result="holed"/>',
    `<feTurbulence type="fractalNoise" baseFrequency="${r3(4 * often)}" numOctaves="1" seed="${seed + 7}" result="grain"/>`,
    `<feDisplacementMap in="holed" in2="grain" scale="${r1(0.012 * px * (0.5 + texture))}" xChannelSelector="R" yChannelSelector="G" result="worn"/>`,
  ]
}

const innerShade = (inner: number, px: number, face: string) => [
  `<feGaussianBlur in="SourceAlpha" stdDeviation="${r1(0.03 * px)}"/>`,
  `<feOffset dy="${r1(0.025 * px)}" result="lower"/>`,
  '<feComposite in="SourceAlpha" in2="lower" operator="out" result="rim"/>',
  `<feFlood flood-color="#000000" flood-opacity="${r3(0.85 * inner)}"/>`,
  '<feComposite in2="rim" operator="in" result="shade"/>',
  `<feMerge result="both"><feMergeNode in="${face}"/><feMergeNode in="shade"/></feMerge>`,
  `<feComposite in="both" in2="${face}" operator="in" result="shaded"/>`,
]

const bevelled = (bevel: number, px: number, face: string) => [
  `<feGaussianBlur in="SourceAlpha" stdDeviation="${r1(Math.max(0.6, 0.018 * px))}" result="height"/>`,
  `<feSpecularLighting in="height" surfaceScale="${r1(2 + 4 * bevel)}" specularConstant="${r3(0.5 + 0.7 * bevel)}" specularExponent="${14 + Math.round(14 * bevel)}" lighting-color="#ffffff" result="light"><feDistantLight azimuth="235" elevation="${38 + Math.round(10 * bevel)}"/></feSpecularLighting>`,
  `<feComposite in="light" in2="${face}" operator="in" result="shine"/>`,
  `<feComposite in="${face}" in2="shine" operator="arithmetic" k1="0" k2="1" k3="${r3(0.55 + 0.45 * bevel)}" k4="0"/>`,
]

type Face = Pick<Style, 'texture' | 'inner' | 'bevel'>

const use = (id: string) => ` filter="url(#${id})"`

/** The attribute for what happens on the letters' face; '' when nothing does. */
export function faceFilter(
  { texture, inner, bevel }: Face,
  px: number,
  seed: number,
  id: string,
  defs: Defs,
  around: Box,
) {
  const steps: string[] = []
  let face = 'SourceGraphic'
  if (texture > 0) {
    steps.push(...wear(texture, px, seed))
    face = 'worn'
  }
  if (inner > 0) {
    steps.push(...innerShade(inner, px, face))
    face = 'shaded'
  }
  if (bevel > 0) steps.push(...bevelled(bevel, px, face))
  if (!steps.length) return ''
  defs.push(filter(id, around, 2 + 0.03 * px, steps))
  return use(id)
}

interface Haze {
  /** Of the shadow. */
  colour: string
  /** What casts it. */
  around: Box
  /** The letter size that it is made for: fine print needs a shadow wider than its letters would cast. */
  soft?: number
  /** Without the letters themselves. */
  alone?: boolean
}

/** The attribute for the shadow and glow behind the letters; '' when there is neither. */
export function backFilter(
  { shadow, glow }: Pick<Style, 'shadow' | 'glow'>,
  px: number,
  id: string,
  defs: Defs,
  { colour: shade, around, soft = px, alone }: Haze,
) {
  const steps: string[] = []
  const layers: string[] = []
  let reach = 0
  const behind = (name: string, blur: number, colour: string, opacity: number, dy = 0) => {
    const [red, green, blue] = rgbOf(colour).map(n => r3(n / 255))
    steps.push(
      `<feGaussianBlur in="SourceAlpha" stdDeviation="${r1(blur)}"/>`,
      dy ? `<feOffset dy="${r1(dy)}"/>` : '',
      `<feColorMatrix values="0 0 0 0 ${red} 0 0 0 0 ${green} 0 0 0 0 ${blue} 0 0 0 ${r3(opacity)} 0" result="${name}"/>`,
    )
    layers.push(name)
    reach = Math.max(reach, 3 * blur + dy)
  }
  if (shadow > 0)
    behind('shadow', soft * (0.04 + 0.06 * shadow), shade, Math.min(0.92, 0.35 + 0.55 * shadow), 0.035 * px * shadow)
  if (glow) {
    const { amt, color } = glow
    behind('halo', soft * (0.05 + 0.16 * amt), color, Math.min(1, 0.45 + 0.6 * amt))
    behind('glow', soft * (0.02 + 0.05 * amt), color, Math.min(1, 0.4 + 0.6 * amt))
  }
  if (!steps.length) return ''
  const merged = [...layers, ...(alone ? [] : ['SourceGraphic'])].map(name => `<feMergeNode in="${name}"/>`).join('')
  defs.push(filter(id, around, reach, [...steps, `<feMerge>${merged}</feMerge>`]))
  return use(id)
}
