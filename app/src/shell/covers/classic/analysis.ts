import { clamp } from '../../../common/values.ts'
import { hsl, hslOf } from '../title-art/numbers.ts'
import type { Analysis } from './record.ts'

/** Where the bands begin and end, in heights of the cover. */
const BANDS = [
  [0, 0.36],
  [0.3, 0.7],
  [0.64, 1],
] as const

const mean = (sum: number, count: number, otherwise: number) => (count ? sum / count : otherwise)

/** Reads artwork from RGBA pixels, row by row: a picture about 40 pixels wide, framed as on the cover, is enough. */
export function analysePixels(pixels: ArrayLike<number>, width: number, height: number): Analysis {
  const lums = new Float64Array(width * height)
  let [east, south, votes] = [0, 0, 0]
  for (let i = 0; i < lums.length; i++) {
    const [red, green, blue] = [pixels[4 * i], pixels[4 * i + 1], pixels[4 * i + 2]]
    lums[i] = (0.2126 * red + 0.7152 * green + 0.0722 * blue) / 255
    const max = Math.max(red, green, blue)
    const strength = max - Math.min(red, green, blue)
    if (max <= 70 || strength / max <= 0.35) continue
    const hue = (hslOf(red, green, blue).h * Math.PI) / 180
    const vote = strength / 255
    east += Math.cos(hue) * vote
    south += Math.sin(hue) * vote
    votes += vote
  }

  const bands = BANDS.map(([from, to]) => {
    const first = Math.floor(from * height)
    const last = Math.max(first + 1, Math.floor(to * height))
    const rows = lums.subarray(first * width, last * width)
    let [light, change, pairs] = [0, 0, 0]
    const compare = (one: number, other: number) => {
      change += Math.abs(one - other)
      pairs++
    }
    rows.forEach((lum, i) => {
      light += lum
      if ((i + 1) % width) compare(lum, rows[i + 1])
      if (i + width < rows.length) compare(lum, rows[i + width])
    })
    return { lum: mean(light, rows.length, 0.5), busy: clamp(7 * mean(change, pairs, 0), 0, 1) }
  })

  const agreed = votes > 0.02 * lums.length && Math.hypot(east, south) / votes > 0.25
  const hue = ((Math.atan2(south, east) * 180) / Math.PI + 360) % 360
  return { bands, accent: agreed ? hsl(hue, 0.72, 0.74) : '' }
}
