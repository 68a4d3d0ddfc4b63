// What lettering needs to know of the artwork: how light and busy each place is, its colours, its light, and where the
// eye goes. Plain sums over a small copy of the picture.

import { clamp } from '../../../common/values.ts'
import type { Metal } from './drawing/metals.ts'
import { hexOf, hsl, hslOf, hueOf, r3 } from './numbers.ts'
import type { Band, Reading, Zone } from './record.ts'
import { ZONES } from './tables.ts'

const COLS = 10

type Pixels = ArrayLike<number>

const meanOf = (values: number[]) => values.reduce((sum, n) => sum + n, 0) / Math.max(1, values.length)

function cellOf(data: Pixels, light: Float32Array, w: number, [x0, x1]: Span, [y0, y1]: Span) {
  const sum = [0, 0, 0]
  let lum = 0
  let steps = 0
  let pairs = 0
  for (let y = y0; y < y1; y++) {
    for (let x = x0; x < x1; x++) {
      const at = y * w + x
      lum += light[at]!
      for (let c = 0; c < 3; c++) sum[c]! += data[at * 4 + c]!
      if (x + 1 < x1) {
        steps += Math.abs(light[at]! - light[at + 1]!)
        pairs++
      }
      if (y + 1 < y1) {
        steps += Math.abs(light[at]! - light[at + w]!)
        pairs++
      }
    }
  }
  const count = (x1 - x0) * (y1 - y0)
  const [red, green, blue] = sum.map(n => n / count)
  return {
    lum: lum / count,
    busy: pairs ? clamp((steps / pairs) * 7, 0, 1) : 0,
    hex: hexOf(red!, green!, blue!),
  }
}

type Span = [from: number, to: number]
const span = (i: number, count: number, length: number): Span => {
  const from = Math.floor((i * length) / count)
  return [from, Math.max(from + 1, Math.floor(((i + 1) * length) / count))]
}

/** The thirds overlap by a hundredth, so a row of cells can count in two. */
const BANDS = [
  [0, 0.34],
  [0.33, 0.67],
  [0.66, 1.01],
] as const

interface Bucket {
  weight: number
  rgb: [number, number, number]
  share: number
}

/** Weighs colours in buckets, in the order in which they are first met. */
function buckets<Key>() {
  const found = new Map<Key, Bucket>()
  return {
    add(key: Key, weight: number, data: Pixels, at: number) {
      const bucket = found.get(key) ?? { weight: 0, rgb: [0, 0, 0], share: 0 }
      found.set(key, bucket)
      bucket.weight += weight
      bucket.share++
      for (let c = 0; c < 3; c++) bucket.rgb[c]! += weight * data[at * 4 + c]!
    },
    /** Heaviest first. */
    ranked: () =>
      [...found]
        .map(([key, { weight, rgb, share }]) => {
          const [red, green, blue] = rgb.map(n => n / weight)
          return { key, weight, share, colour: hexOf(red!, green!, blue!) }
        })
        .sort((a, b) => b.weight - a.weight),
  }
}

const hueBucket = (h: number) => Math.round(h / 30) % 12
const isHue = ({ key }: { key: number | string }) => typeof key === 'number'

function mainColours(data: Pixels, count: number) {
  const colours = buckets<number | string>()
  for (let i = 0; i < count; i += 3) {
    const { h, s, l } = hslOf(data[i * 4]!, data[i * 4 + 1]!, data[i * 4 + 2]!)
    if (s < 0.18) colours.add(l < 0.3 ? 'dark' : l > 0.75 ? 'light' : 'grey', 0.35, data, i)
    else colours.add(hueBucket(h), 0.4 + s, data, i)
  }
  return colours.ranked()
}

type Ranked = ReturnType<typeof mainColours>

function accentOf(ranked: Ranked) {
  let best = { score: -1, colour: '' }
  for (const { colour, share } of ranked.filter(isHue)) {
    const score = hueOf(colour).s * Math.sqrt(share)
    if (score > best.score) best = { score, colour }
  }
  if (!best.colour) return '#e6c27a'
  const { h, s } = hueOf(best.colour)
  return hsl(h, clamp(s, 0.55, 0.95), 0.62)
}

/** The light of the picture: its brightest coloured places. With it, how warm and how dark the whole is. */
function lightOf(data: Pixels, count: number) {
  const lights = buckets<number>()
  let [warm, cool, sum, read] = [0, 0, 0, 0]
  for (let i = 0; i < count; i += 2) {
    const { h, s, l } = hslOf(data[i * 4]!, data[i * 4 + 1]!, data[i * 4 + 2]!)
    sum += l
    read++
    if (s > 0.2 && l > 0.12 && l < 0.92) {
      if (h < 75 || h >= 330) warm += s
      else cool += s
    }
    if (l > 0.45 && s > 0.28) lights.add(hueBucket(h), l ** 3 * s, data, i)
  }
  const [heaviest] = lights.ranked()
  let key = ''
  if (heaviest && heaviest.weight > 0.4) {
    const { h, s, l } = hueOf(heaviest.colour)
    key = hsl(h, clamp(s, 0.5, 1), clamp(l, 0.6, 0.72))
  }
  return { key, warmth: r3(warm / Math.max(0.001, warm + cool)), mood: r3(sum / Math.max(1, read)) }
}

/** Reads a picture of `w` × `h` pixels, four bytes each. About 60 pixels wide is enough. */
export function analyse(data: Pixels, w: number, h: number): Reading {
  const count = w * h
  const light = new Float32Array(count)
  for (let i = 0; i < count; i++)
    light[i] = (0.2126 * data[i * 4]! + 0.7152 * data[i * 4 + 1]! + 0.0722 * data[i * 4 + 2]!) / 255

  const rows = Math.max(10, Math.round((10 * h) / w))
  const cells: Reading['cells'] = []
  for (let row = 0; row < rows; row++)
    for (let col = 0; col < COLS; col++) cells.push(cellOf(data, light, w, span(col, COLS, w), span(row, rows, h)))

  const bands = BANDS.map(([from, to]) => {
    const inside = cells.filter((_, i) => {
      const place = Math.floor(i / COLS) / rows
      return place >= from - 1e-6 && place < to - 1e-6
    })
    return { lum: meanOf(inside.map(cell => cell.lum)), busy: meanOf(inside.map(cell => cell.busy)) }
  })

  const ranked = mainColours(data, count)
  const accent = accentOf(ranked)
  const base = hueOf((ranked.find(isHue) ?? ranked[0])?.colour ?? '#203040')

  let focus = { x: 0.5, y: 0.5 }
  let most = Number.NEGATIVE_INFINITY
  cells.forEach((cell, i) => {
    const x = ((i % COLS) + 0.5) / COLS
    const score = cell.busy + 0.4 * hueOf(cell.hex).s - 0.3 * Math.abs(x - 0.5)
    if (score > most + 1e-12) [most, focus] = [score, { x: r3(x), y: r3((Math.floor(i / COLS) + 0.5) / rows) }]
  })

  const { key, warmth, mood } = lightOf(data, count)
  return {
    cols: COLS,
    rows,
    cells,
    bands,
    colours: ranked.slice(0, 5).map(({ colour }) => colour),
    accent,
    dark: hsl(base.h, clamp(base.s * 0.6, 0, 0.5), 0.07),
    light: hsl(base.h, clamp(base.s * 0.4, 0, 0.35), 0.95),
    focus,
    key: key || accent,
    warmth,
    mood,
  }
}

/** The picture under a box in fractions of the cover; every cell that the box touches counts. */
export function under(an: Reading | null | undefined, x0: number, y0: number, x1: number, y1: number) {
  const { cols = 0, rows = 0 } = an ?? {}
  const cells = Array.isArray(an?.cells) ? an.cells : []
  const [dx, dy] = [0.5 / cols, 0.5 / rows]
  const touched = cells.filter((_, i) => {
    const x = ((i % cols) + 0.5) / cols
    const y = (Math.floor(i / cols) + 0.5) / rows
    return x >= x0 - dx && x <= x1 + dx && y >= y0 - dy && y <= y1 + dy
  })
  if (!touched.length) return { lum: 0.4, busy: 0.4, hi: 0.5, lo: 0.3 }
  const lums = touched.map(cell => cell.lum)
  return {
    lum: meanOf(lums),
    busy: meanOf(touched.map(cell => cell.busy)),
    hi: Math.max(...lums),
    lo: Math.min(...lums),
  }
}

/** The third that is calm and away from what the eye goes to; near ties go to the top, then the middle. */
export function calmZone(an: Reading | null | undefined): Zone {
  if (!an?.bands) return 'top'
  const eye = an.focus?.y ?? 0.5
  const scores = an.bands.map(
    ({ busy }, i) => busy + (Math.abs(eye - (0.33 * i + 0.17)) < 0.17 ? 0.35 : 0) + (i === 1 ? 0.12 : 0),
  )
  let best = 0
  for (const i of [1, 2]) if (scores[i]! < scores[best]! - 0.02) best = i
  return ZONES[best]!
}

const BY_HUE: [below: number, metal: Metal][] = [
  [80, 'gold'],
  [165, 'emerald'],
  [255, 'chrome'],
  [300, 'amethyst'],
  [340, 'rose'],
]

/** The metal that goes with the picture's accent. */
export function metalFor(an: Reading | null | undefined): Metal {
  if (!an?.accent) return 'gold'
  const { h, s } = hueOf(an.accent)
  if (s < 0.25) return 'silver'
  return BY_HUE.find(([below]) => h < below)?.[1] ?? 'gold'
}

/** A band in words, for the writer. */
export function bandWords(band: Band | undefined) {
  if (!band) return 'unknown'
  const light = band.lum > 0.66 ? 'bright' : band.lum < 0.33 ? 'dark' : 'mid-toned'
  return `${light} and ${band.busy > 0.45 ? 'busy' : band.busy < 0.2 ? 'calm' : 'fairly calm'}`
}
