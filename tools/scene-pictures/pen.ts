// Shapes, paints and scenery, as SVG text.

export const INK = '#17131f'

type Drawn = string | string[]

/** The gradients, patterns and filters of the picture being drawn. */
const definitions: string[] = []

function define(tag: string, attributes: string, inner: string) {
  const id = `d${definitions.length}`
  definitions.push(`<${tag} id="${id}" ${attributes}>${inner}</${tag}>`)
  return `url(#${id})`
}

export const picture = (width: number, height: number, ...parts: Drawn[]) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" stroke-linejoin="round" stroke-linecap="round">
<defs>${definitions.splice(0).join('')}</defs>${parts.flat().join('')}</svg>`

const stops = (colours: string[]) =>
  colours.map((colour, n) => `<stop offset="${n / (colours.length - 1)}" stop-color="${colour}"/>`).join('')

export const downward = (...colours: string[]) => define('linearGradient', 'x2="0" y2="1"', stops(colours))
export const outward = (...colours: string[]) => define('radialGradient', '', stops(colours))

export const halftone = (colour: string, apart: number, radius: number) =>
  define(
    'pattern',
    `width="${apart}" height="${apart}" patternUnits="userSpaceOnUse" patternTransform="rotate(45)"`,
    disc(apart / 2, apart / 2, radius, colour),
  )

const paint = (fill: string, outline: number) =>
  `fill="${fill}"${outline ? ` stroke="${INK}" stroke-width="${outline}"` : ''}`

export const shape = (path: string, fill: string, outline = 0) => `<path d="${path}" ${paint(fill, outline)}/>`
export const line = (path: string, width: number, colour = INK) =>
  `<path d="${path}" fill="none" stroke="${colour}" stroke-width="${width}"/>`
export const oval = (x: number, y: number, rx: number, ry: number, fill: string, outline = 0) =>
  `<ellipse cx="${x}" cy="${y}" rx="${rx}" ry="${ry}" ${paint(fill, outline)}/>`
export const disc = (x: number, y: number, r: number, fill: string, outline = 0) => oval(x, y, r, r, fill, outline)
export const box = (x: number, y: number, width: number, height: number, fill: string, outline = 0, round = 0) =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${round}" ${paint(fill, outline)}/>`
export const ground = (fill: string) => `<rect width="100%" height="100%" fill="${fill}"/>`

const group = (attributes: string, parts: Drawn[]) => `<g ${attributes}>${parts.flat().join('')}</g>`

export const moved = (transform: string, ...parts: Drawn[]) => group(`transform="${transform}"`, parts)
export const faint = (opacity: number, ...parts: Drawn[]) => group(`opacity="${opacity}"`, parts)
export const inside = (path: string, ...parts: Drawn[]) =>
  group(`clip-path="${define('clipPath', '', `<path d="${path}"/>`)}"`, parts)

export function blurred(by: number, ...parts: Drawn[]) {
  const room = 'filterUnits="userSpaceOnUse" x="-800" y="-800" width="2400" height="2000"'
  return group(`filter="${define('filter', room, `<feGaussianBlur stdDeviation="${by}"/>`)}"`, parts)
}

/** As drawn, and mirrored at x = 0. */
export const bothSides = (...parts: Drawn[]) => moved('scale(-1 1)', ...parts) + parts.flat().join('')

/** Numbers between two others, always the same ones for a seed. */
export function chance(seed: number) {
  let state = seed * 7919
  return (low = 0, high = 1) => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return low + (state / 2 ** 32) * (high - low)
  }
}

export const many = (count: number, draw: (n: number) => Drawn) =>
  Array.from({ length: count }, (_, n) => draw(n))
    .flat()
    .join('')

/** An arm or a leg through its joints, each written "x y radius", apart by commas. */
export function limb(joints: string, fill: string, outline = 0) {
  const points = joints.split(',').map(joint => joint.trim().split(' ').map(Number))
  const drawn = (colour: string, more: number) =>
    points.map(([x, y, r], n) => {
      const [toX, toY, toR] = points[n + 1] ?? points[n]
      const across = Math.atan2(toY - y, toX - x) + Math.PI / 2
      const edge = (atX: number, atY: number, by: number) =>
        `${atX + Math.cos(across) * by} ${atY + Math.sin(across) * by}`
      const [from, to] = [r + more, toR + more]
      const band = `M${edge(x, y, from)}L${edge(toX, toY, to)}L${edge(toX, toY, -to)}L${edge(x, y, -from)}Z`
      return disc(x, y, from, colour) + shape(band, colour)
    })
  return [...(outline ? drawn(INK, outline) : []), ...drawn(fill, 0)].join('')
}

const around = (angle: number, radius: number) => `${Math.cos(angle) * radius} ${Math.sin(angle) * radius}`

/** Wedges that point at the origin from far outside, and end between `near` and twice as far from it. */
export function rays(count: number, near: number, spread: number, fill: string) {
  const next = chance(count)
  return many(count, n => {
    const angle = ((n + next(0, 0.7)) / count) * 2 * Math.PI
    const half = spread * next(0.3, 1)
    return shape(
      `M${around(angle, near * next(1, 2))}L${around(angle - half, 1600)}L${around(angle + half, 1600)}Z`,
      fill,
    )
  })
}

/** A jagged star around the origin. */
export function burst(points: number, radius: number, fill: string, outline = 0) {
  const next = chance(points)
  const corner = (n: number) => around((n / points) * Math.PI, radius * (n % 2 ? next(0.52, 0.66) : next(0.8, 1.15)))
  return shape(`M${many(points * 2, n => `${corner(n)} `)}Z`, fill, outline)
}

export function cloud(x: number, y: number, size: number, light: string, shade: string) {
  const puffs =
    'M-150 30C-190 30-180-8-140-6C-140-40-100-48-80-32C-76-86 0-96 18-48C44-72 92-56 92-20C130-34 152-10 150 6C196 0 200 30 160 30Z'
  return moved(
    `translate(${x} ${y}) scale(${size})`,
    shape(puffs, light),
    inside(puffs, moved('translate(22 40) scale(1.1 .7)', shape(puffs, shade))),
  )
}

interface Skyline {
  width: number
  /** The roofs lie between these two. */
  roofs: [highest: number, lowest: number]
  wall: string
  windows?: string
  outline?: number
  /** Of houses and windows. */
  size?: number
}

export function skyline({ width, roofs, wall, windows, outline = 0, size = 1 }: Skyline) {
  const next = chance(roofs[0] + width)
  const houses: string[] = []
  for (let x = -20; x < width; ) {
    const columns = Math.floor(next(3, 7))
    const wide = (columns * 13 + 10) * size
    const top = next(...roofs)
    if (next() < 0.35) houses.push(line(`M${x + wide / 2} ${top}v${-46 * size}`, 3 * size, outline ? INK : wall))
    if (next() < 0.6) houses.push(box(x + wide * 0.22, top - 14 * size, wide * 0.56, 20 * size, wall, outline))
    houses.push(box(x, top, wide + 1, 900, wall, outline))
    const pane = (n: number) =>
      [x + (8 + (n % columns) * 13) * size, top + (12 + Math.floor(n / columns) * 17) * size] as const
    if (windows)
      houses.push(many(columns * 16, n => (next() < 0.42 ? box(...pane(n), 6 * size, 9 * size, windows) : '')))
    x += wide
  }
  return houses.join('')
}
