// Will it read? A cover is judged first as a thumbnail on a shop's search page, and its words lie over a picture.

import { clamp } from '../../../common/values.ts'
import type { Built } from './drawing/build.ts'
import { seenColour } from './drawing/paint.ts'
import { contrast, hsl, lumOf, num } from './numbers.ts'
import { under } from './reading.ts'
import type { Composition, Placed, Reading, Scrim, Style } from './record.ts'
import { st } from './style.ts'

export const LOST_IN_DARK = 'Dark words over a dark part of the picture: they need an edge or a lighter place.'

export interface Check {
  ok: boolean
  /** Sentences for the person. */
  notes: string[]
  /** The shading that would help, at either end of the cover. */
  scrim: Partial<Pick<Scrim, 'top' | 'bottom'>>
}

/** Carried by one of its edges, or by a haze of its own. */
const standsOut = ({ strokes, glow }: Style, colour: string) =>
  strokes.some(edge => edge.w >= 0.04 && contrast(edge.color, colour) > 3) ||
  (!!glow && glow.amt >= 0.5 && contrast(glow.color, colour) > 7)

/** Titles first, then the first author, then the small words. */
function judged(parts: Placed[]) {
  const small = ['subtitle', 'series', 'tagline', 'narrator']
  return [
    ...parts.filter(({ it }) => it.role === 'title'),
    ...parts.filter(({ it }) => it.role === 'author').slice(0, 1),
    ...parts.filter(({ it }) => small.includes(it.role)),
  ]
}

const WORDS = ['title', 'subtitle', 'author', 'series', 'tagline', 'narrator', 'extra']
/** In cover widths: so little of an edge or a flourish isn't missed. */
const SPARE = 0.01

/** Words that a hand moved or made so big that they are cut. Some lines are meant to be wider than the cover. */
export function overEdge({ parts, boxes }: Pick<Built, 'parts' | 'boxes'>, W: number, H: number) {
  const spare = SPARE * W
  const isCut = parts.some(({ it }, n) => {
    const { x0, y0, x1, y1 } = boxes[n]!
    const isMeant = Math.max(it.fitW, it.maxW) > 1
    return WORDS.includes(it.role) && !isMeant && (x0 < -spare || y0 < -spare || x1 > W + spare || y1 > H + spare)
  })
  return isCut ? ['Some words reach over the edge of the cover.'] : []
}

export function check(comp: Composition, parts: Placed[], an: Reading | null | undefined, W: number, H: number): Check {
  const notes: string[] = []
  const scrim: Check['scrim'] = {}
  const capOf = (part: Placed) => ((part.cap || 0.75 * part.h) * num(comp.layer.scale, 1) * 100) / W
  const titles = parts.filter(({ it }) => it.role === 'title')
  const author = parts.find(({ it }) => it.role === 'author')
  if (titles.length && Math.max(...titles.map(capOf)) < 7)
    notes.push('The title is small for a shop’s search page: make it bigger.')
  if (author && capOf(author) < 4.2) notes.push('The author’s name is small for a shop’s search page.')

  for (const { it, cx, cy, w, h } of judged(parts)) {
    const style = st(it.style)
    const colour = seenColour(style.fill)
    if (it.plate || it.badge || standsOut(style, colour)) continue
    const seen = under(an, (cx - w / 2) / W, (cy - h / 2) / H, (cx + w / 2) / W, (cy + h / 2) / H)
    const isLight = lumOf(colour) > 0.3
    const worst = (seen.lum + (isLight ? seen.hi : seen.lo)) / 2
    const title = it.role === 'title'
    const needed = (title ? 3 : 4.5) + 3 * seen.busy
    const reads = contrast(colour, hsl(0, 0, clamp(worst, 0, 1))) >= needed
    // Small print over fine detail can't be read at any contrast.
    if (reads && (title || seen.busy <= 0.2)) continue
    if (isLight) {
      const end = cy < H / 2 ? 'top' : 'bottom'
      const asked = clamp(0.35 + (worst - 0.3) + 0.35 * seen.busy, 0.25, 0.65)
      scrim[end] = Math.max(scrim[end] ?? 0, asked)
    } else notes.push(LOST_IN_DARK)
  }
  return { ok: !notes.length, notes, scrim }
}
