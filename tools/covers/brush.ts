// What the sample artworks are painted with: SVG in code, the same at every run.

export const W = 1600
export const H = 2560

/** Numbers from 0 to 1, always the same ones for a seed. */
export function dice(seed: number) {
  // The state lives in the closure, so each roll depends on how many came before it: one extra
  // roll early in a picture changes everything drawn after it.
  let state = seed >>> 0
  return (low = 0, high = 1) => {
    state = (state + 0x6d2b79f5) >>> 0
    let t = Math.imul(state ^ (state >>> 15), 1 | state)
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t
    // The shift makes the number unsigned, and dividing by 2 to the 32nd keeps it below 1. A
    // fraction of 0.75 between -10 and 10 gives 5.
    return low + (((t ^ (t >>> 14)) >>> 0) / 4294967296) * (high - low)
  }
}
export type Dice = ReturnType<typeof dice>

export const times = (count: number, draw: (i: number) => string) =>
  Array.from({ length: count }, (_, i) => draw(i)).join('')

const stopsOf = (stops: [number, string, number?][]) =>
  stops
    .map(([at, colour, opacity = 1]) => `<stop offset="${at}" stop-color="${colour}" stop-opacity="${opacity}"/>`)
    .join('')

export const down = (id: string, ...stops: [number, string, number?][]) =>
  `<linearGradient id="${id}" x1="0" y1="0" x2="0" y2="1">${stopsOf(stops)}</linearGradient>`
export const round = (id: string, ...stops: [number, string, number?][]) =>
  `<radialGradient id="${id}">${stopsOf(stops)}</radialGradient>`

export const fillAll = (paint: string, more = '') => `<rect width="${W}" height="${H}" fill="${paint}" ${more}/>`
export const light = (id: string, x: number, y: number, rx: number, ry = rx, more = '') =>
  `<ellipse cx="${x}" cy="${y}" rx="${rx}" ry="${ry}" fill="url(#${id})" ${more}/>`

export const blur = (id: string, by: number) =>
  `<filter id="${id}" x="-50%" y="-50%" width="200%" height="200%"><feGaussianBlur stdDeviation="${by}"/></filter>`

/** Drifting cloud or smoke in one colour. */
export const smoke = (
  id: string,
  colour: string,
  seed: number,
  across = 0.0016,
  along = 0.005,
  cut = 0.42,
  strength = 2.6,
) => {
  // Needs a hash and six hex digits: "#ff8000" gives 1, about 0.502 and 0. A three-digit colour
  // would end in NaN.
  const [r, g, b] = [1, 3, 5].map(i => Number.parseInt(colour.slice(i, i + 2), 16) / 255)
  // Opacity is strength × (red noise - cut). With 2.6 and 0.42, noise of 0.42 or less is clear,
  // 0.62 gives 0.52, and about 0.8 is solid.
  return `<filter id="${id}" x="0" y="0" width="100%" height="100%" color-interpolation-filters="sRGB"><feTurbulence type="fractalNoise" baseFrequency="${across} ${along}" numOctaves="5" seed="${seed}"/><feColorMatrix values="0 0 0 0 ${r} 0 0 0 0 ${g} 0 0 0 0 ${b} ${strength} 0 0 0 ${-strength * cut}"/></filter>`
}

/** Edges as a brush leaves them. */
export const painterly = (id: string, by: number, often = 0.012, seed = 4) =>
  `<filter id="${id}" x="-5%" y="-5%" width="110%" height="110%"><feTurbulence type="fractalNoise" baseFrequency="${often}" numOctaves="3" seed="${seed}"/><feDisplacementMap in="SourceGraphic" scale="${by}" xChannelSelector="R" yChannelSelector="G"/></filter>`

const GRAIN = `<filter id="grain" x="0" y="0" width="100%" height="100%"><feTurbulence type="fractalNoise" baseFrequency="0.7" numOctaves="2" seed="9"/><feColorMatrix values="0 0 0 0 0.5 0 0 0 0 0.5 0 0 0 0 0.5 0 0 0 0.55 0"/></filter>`

/** A mountain line from the left edge to the right, closed at the foot. */
export function ridge(roll: Dice, y: number, rough: number, sharp = 0.55) {
  let line = [y + roll(-rough, rough), y + roll(-rough, rough)]
  // Each round puts a shifted midpoint between neighbours, so 2 points become 3, 5, 9 and at last
  // 257. The shift shrinks by sharp each time: 100, 55, 30.25. A smaller sharp gives a smoother
  // line.
  for (let by = rough; line.length < 200; by *= sharp)
    line = line.flatMap((at, i) => (i + 1 < line.length ? [at, (at + line[i + 1]!) / 2 + roll(-by, by)] : [at]))
  // 257 points leave 256 gaps of 6.25, so the last point lands on the right edge.
  const step = W / (line.length - 1)
  return `M0 ${H}${line.map((at, i) => `L${(i * step).toFixed(0)} ${at.toFixed(0)}`).join('')}L${W} ${H}Z`
}

/**
 * The viewBox trims 24 units from each side and 38 from top and bottom, which hides frayed edges.
 * The grain comes last to lie over the whole body, and its id "grain" must not be used again in
 * defs.
 */
export const picture = (defs: string, body: string, grain = 0.25) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${W}" height="${H}" viewBox="24 38 ${W - 48} ${H - 76}"><defs>${GRAIN}${defs}</defs>${body}<rect width="${W}" height="${H}" filter="url(#grain)" opacity="${grain}" style="mix-blend-mode:overlay"/></svg>`
