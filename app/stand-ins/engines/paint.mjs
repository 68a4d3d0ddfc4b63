// The stand-in drawing engine's picture: hills behind hills under a sun or a moon. Colours come from the prompt, the
// lie of the land from prompt and seed.
import { createHash } from 'node:crypto'
import { deflateSync } from 'node:zlib'

/** The top of the sky, the horizon, the nearest hill, the sun. */
const PALETTES = [
  ['#27406e', '#f6b98a', '#241d3a', '#fff3d6'],
  ['#0b1633', '#4a6fa5', '#070c1c', '#f2f4ea'],
  ['#4f93c9', '#e8f1e4', '#1d4636', '#fffbe6'],
  ['#5b2a5e', '#f58a5c', '#26122b', '#ffe9b8'],
  ['#1f5560', '#d9e6c3', '#0e2a2c', '#fdfbe8'],
  ['#b4603c', '#f9dfa0', '#47231c', '#fff8e1'],
  ['#3b3f7c', '#e7b3c8', '#1b1b3d', '#fff0f0'],
]
const INK = ['#8d8d8d', '#f7f7f7', '#161616', '#ffffff']
const IN_INK = /black[ -]and[ -]white|monochrome|gr[ae]yscale|screentone/i
const HILLS = 5

const rgb = hex => [1, 3, 5].map(at => Number.parseInt(hex.slice(at, at + 2), 16))
const mix = (from, to, share) => from + (to - from) * Math.min(1, Math.max(0, share))

/** Numbers from 0 to 1, always the same ones for a text. */
function chance(text) {
  let drawn = 0
  return () => createHash('sha256').update(`${drawn++} ${text}`).digest().readUInt32BE() / 2 ** 32
}

/** The height of a hill's edge at every column: slow waves with quicker, smaller ones on them. */
function ridge(width, height, nearness, next) {
  const waves = [1, 2.3, 5.1, 11.7].map(pace => ({ pace: pace * (3 + 3 * next()), from: 7 * next(), size: 1 / pace }))
  const base = height * (0.52 + 0.36 * nearness)
  const swing = Math.min(width, height) * (0.06 - 0.025 * nearness)
  const scale = Math.min(width, height)
  return Float32Array.from({ length: width }, (_, x) =>
    waves.reduce((y, { pace, from, size }) => y + swing * size * Math.sin((x / scale) * pace + from), base),
  )
}

/** Rows of a PNG file: a filter byte, then red, green and blue of each point. */
function rowsOf(width, height, prompt, seed) {
  const next = chance(`${seed} ${prompt}`)
  const palette = IN_INK.test(prompt) ? INK : PALETTES[Math.floor(chance(prompt)() * PALETTES.length)]
  const [top, horizon, ground, light] = palette.map(rgb)
  const radius = Math.min(width, height) * (0.07 + 0.06 * next())
  const sun = { x: width * (0.2 + 0.6 * next()), y: height * (0.28 + 0.18 * next()) }
  const ridges = Array.from({ length: HILLS }, (_, n) => ridge(width, height, n / (HILLS - 1), next))
  const rows = Buffer.alloc(height * (1 + width * 3))
  for (let y = 0, at = 0; y < height; y++) {
    at++
    for (let x = 0; x < width; x++) {
      const away = Math.sqrt((x - sun.x) ** 2 + (y - sun.y) ** 2)
      const shine = Math.max(radius - away, 0.45 / (1 + (away / radius / 1.6) ** 2))
      for (let colour = 0; colour < 3; colour++) {
        let value = mix(mix(top[colour], horizon[colour], y / height / 0.58), light[colour], shine)
        for (let n = 0; n < HILLS; n++) {
          const below = y - ridges[n][x]
          if (below <= 0) continue
          // Haze gathers at the foot of each hill, and the far ones are pale with it.
          const solid = 0.3 + (0.7 * n) / (HILLS - 1) - (0.9 * below) / height
          value = mix(value, mix(horizon[colour], ground[colour], n === HILLS - 1 ? 1 : solid), below)
        }
        rows[at++] = value
      }
    }
  }
  return rows
}

const CRC = Array.from({ length: 256 }, (_, n) => {
  let sum = n
  for (let bit = 0; bit < 8; bit++) sum = sum & 1 ? 0xedb88320 ^ (sum >>> 1) : sum >>> 1
  return sum
})
const crc32 = bytes => ~bytes.reduce((sum, byte) => CRC[(sum ^ byte) & 0xff] ^ (sum >>> 8), -1) >>> 0

function chunk(name, data) {
  const body = Buffer.concat([Buffer.from(name), data])
  const whole = Buffer.alloc(body.length + 8)
  whole.writeUInt32BE(data.length)
  body.copy(whole, 4)
  whole.writeUInt32BE(crc32(body), body.length + 4)
  return whole
}

/** A PNG file; `says` is what it tells of how it was made. */
export function paint({ width, height, prompt, seed }, says = '') {
  const head = Buffer.alloc(13)
  head.writeUInt32BE(width)
  head.writeUInt32BE(height, 4)
  head.set([8, 2], 8)
  return Buffer.concat([
    Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
    chunk('IHDR', head),
    chunk('tEXt', Buffer.from('Software\0Stand-in drawing engine')),
    ...(says ? [chunk('tEXt', Buffer.from(`parameters\0${says}`))] : []),
    chunk('IDAT', deflateSync(rowsOf(width, height, prompt, seed), { level: 1 })),
    chunk('IEND', Buffer.alloc(0)),
  ])
}
