// Sets the parts of a composition out on a cover of W × H pixels: letter sizes, outlines, bends, and the stacks, shrunk
// until they fit.

import type { GlyphShape, ShapeRequest } from '../../../../main/covers/glyphs.ts'
import { keyOf } from '../design.ts'
import { moveOutline, type Outline, ornamentPath, outlineBox, readPath, strokeOf, writePath } from '../drawing/paths.ts'
import type { Composition, Part, Placed, Words } from '../record.ts'
import { st } from '../style.ts'
import { isKey, MIN_CAP, REF, WARPS } from '../tables.ts'
import { isFine } from './finish.ts'
import { type Lettered, onLines } from './several-lines.ts'
import { liftAuthor, setSlope } from './slope.ts'
import { across, type Laid, MARGIN, setStacks, shrink, turned } from './stacks.ts'
import { textOf } from './title-words.ts'

export type Shapes = ReadonlyMap<string, GlyphShape>

/**
 * Both needs and sizedWords build their keys from this, so a shape is found again only while the
 * two agree. The size is fixed at REF: letter size is no part of the key, and one shape serves
 * covers of any size.
 */
const requestOf = (part: Part, text: string): ShapeRequest => ({
  family: part.font,
  weight: part.weight,
  italic: part.italic,
  text,
  size: REF,
  tracking: part.tracking || 0,
})

/** The lines that have to be shaped, each once. */
export function needs({ items }: Pick<Composition, 'items'>, words: Words) {
  const requests = new Map<string, ShapeRequest & { key: string }>()
  for (const part of items) {
    const text = part.hidden ? '' : textOf(words, part)
    if (!text) continue
    const request = requestOf(part, text)
    const key = keyOf(request)
    requests.set(key, { key, ...request })
  }
  return [...requests.values()]
}

interface Sized {
  it: Part
  shape: Lettered
  px: number
  /** Height of the capitals at letter size 1. */
  cap: number
}

/** Letter sizes by the parts' ids. */
type Sizes = ReadonlyMap<string, number>

/**
 * Letter size in pixels. `natural` is the line's width at letter size 1: a shape 3 × REF wide with
 * maxW 0.9 on a cover of 1000 pixels has room for 300.
 */
function sizeOf(part: Part, shape: GlyphShape, cap: number, W: number, H: number, seen?: Sizes) {
  const natural = Math.max(1, shape.width) / REF
  const { role, was = part } = part
  const room = ((part.maxW || 0.9) * W) / natural
  const smallLine = role === 'title' && was.size < 0.08 && !was.fitW
  const isHeld = (role === 'title' || role === 'author') && !part.free && !smallLine
  const least = isHeld ? (MIN_CAP[role] * W) / cap : 0
  const before = seen?.get(part.id)
  // A changed part scales the size it was seen at: 80 pixels, taken from 0.1 to 0.12, become 96.
  // Shrinking stops at the least size, or at the seen size if that was already smaller.
  if (before) return Math.min(room, Math.max((before * part.size) / was.size, Math.min(before, least)))
  let px = part.size * W
  if (part.spine) px = (H * (role === 'title' ? 0.6 : 0.34)) / Math.max(0.3, cap)
  else if (part.fitW) px = Math.min((part.fitW * W) / natural, (part.maxSize || 0.6) * W)
  // The width has the last word: a line too long for its least size goes below it.
  return Math.min(Math.max(px, least), room)
}

const mayBreak = (part: Part) => isFine(part) && part.role !== 'narrator' && !part.fitW && !part.badge && !part.warp.amt

function sizedWords({ fmt, items }: Composition, words: Words, shapes: Shapes, W: number, H: number, seen?: Sizes) {
  const sized = items.flatMap((it): Sized[] => {
    const text = it.hidden ? '' : textOf(words, it)
    const line = text ? shapes.get(keyOf(requestOf(it, text))) : undefined
    if (!Array.isArray(line?.glyphs)) return []
    // Of a lemon that no typeface has, only its ribbon would show.
    if (!line.glyphs.some(({ d }) => d)) return []
    // Lines are broken before sizing, since sizeOf goes by the width. With maxW 0.8 and size 0.04,
    // 20 × REF fit on a line: one of 30 × REF would shrink to 0.027, but in two halves it keeps
    // 0.04.
    const shape = mayBreak(it) ? onLines(line, it, fmt) : line
    const cap = (shape.cap || 70) / REF
    return [{ it, shape, cap, px: sizeOf(it, shape, cap, W, H, seen) }]
  })
  // Parts with the same `same` take the smallest size among them: 90 and 70 both become 70. The
  // others keep their own.
  const shared = new Map<string, number>()
  for (const { it, px } of sized) if (it.same) shared.set(it.same, Math.min(px, shared.get(it.same) ?? px))
  for (const each of sized) each.px = shared.get(each.it.same ?? '') ?? each.px
  // The keys are the part objects themselves, so place must look them up with the very items it
  // passed in.
  return new Map(sized.map(each => [each.it, each]))
}

/**
 * Puts the middle of the outline's box at 0, 0, so that cx and cy later mean the middle of a part.
 */
function centred(outline: Outline) {
  const { x0, y0, x1, y1 } = outlineBox(outline)
  const [mx, my] = [(x0 + x1) / 2, (y0 + y1) / 2]
  return moveOutline(outline, (x, y) => [x - mx, y - my])
}

function outlineOf({ it, shape, px }: Sized) {
  const scale = px / REF
  // Only letters that onLines has broken into lines carry a y; the others stay on one baseline.
  const letters = shape.glyphs.map(glyph =>
    moveOutline(readPath(glyph.d), (x, y) => [(x + glyph.x) * scale, (y + (glyph.y ?? 0)) * scale]),
  )
  const straight = centred({
    commands: letters.flatMap(letter => letter.commands),
    numbers: letters.flatMap(letter => letter.numbers),
  })
  const { kind, amt } = it.warp
  if (!isKey(WARPS, kind) || kind === 'none' || !amt) return straight
  const { x0, y0, x1, y1 } = outlineBox(straight)
  const [hw, hh] = [Math.max(1, (x1 - x0) / 2), Math.max(1, (y1 - y0) / 2)]
  // A bend can move the middle of the box, so it is centred once more.
  return centred(moveOutline(straight, (x, y) => WARPS[kind](x, y, amt, hw, hh)))
}

function laidWords(sized: Sized): Laid {
  const { it, px, cap } = sized
  const outline = outlineOf(sized)
  const box = outlineBox(outline)
  const { strokes, extrude } = st(it.style)
  // So that stacked lines don't run into each other's edges.
  const edge = strokes.reduce((sum, { w }) => sum + w, 0) * px
  // `w` and `h` take in the edges on both sides and the extrusion, while `box` holds the bare
  // letters. At 100 pixels, strokes of 0.05 in all add 10 to each, and a depth of 0.1 adds 5.5 to
  // the width and 10 to the height.
  const depth = (extrude?.depth ?? 0) * px
  return {
    it,
    outline,
    w: box.x1 - box.x0 + 2 * edge + 0.55 * depth,
    h: box.y1 - box.y0 + 2 * edge + depth,
    px,
    box,
    cap: cap * px,
    stroke: strokeOf(outline),
    cx: 0,
    cy: 0,
  }
}

function laidOrnament(it: Part, W: number): Laid {
  // An ornament's size is the thickness of its line, not a letter size, and never falls below one
  // pixel.
  const t = Math.max(1, (it.size || 0.004) * W)
  const outline = readPath(ornamentPath(it.ornament || 'rule', (it.maxW || 0.3) * W, t))
  const box = outlineBox(outline)
  return {
    it,
    outline,
    w: box.x1 - box.x0,
    h: Math.max(2 * t, box.y1 - box.y0),
    px: 12 * t,
    box,
    stroke: t,
    cx: 0,
    cy: 0,
  }
}

/** They reach past the width that a line is sized by. One that was made wider than the cover is meant to be cut. */
function keepFlourishes(part: Laid, W: number) {
  const { group, fitW, maxW } = part.it
  const { w } = turned(part)
  // Shrinking starts once less than one MARGIN is left for both sides together, and then leaves
  // two.
  if (group && Math.max(fitW, maxW) <= 1 && w > (1 - MARGIN) * W) shrink(part, ((1 - 2 * MARGIN) * W) / w)
}

/** The letter sizes that a cover had before any of its words were made bigger or smaller. */
function sizesSeen(comp: Composition, words: Words, shapes: Shapes, W: number, H: number): Sizes | undefined {
  if (!comp.items.some(({ was }) => was)) return
  // With the old values put back and `was` taken out, the inner call of place finds nothing
  // changed and goes no deeper.
  const items = comp.items.map(({ was, ...part }) => ({ ...part, ...was }))
  return new Map(place({ ...comp, items }, words, shapes, W, H).map(({ it, px }) => [it.id, px]))
}

/** In composition order; parts that are hidden, without words or not shaped yet are left out. */
export function place(comp: Composition, words: Words, shapes: Shapes, W: number, H: number): Placed[] {
  const sized = sizedWords(comp, words, shapes, W, H, sizesSeen(comp, words, shapes, W, H))
  const placed = comp.items.flatMap(it => {
    if (it.role === 'ornament') return it.hidden ? [] : [laidOrnament(it, W)]
    const each = sized.get(it)
    return each ? [laidWords(each)] : []
  })
  for (const part of placed) keepFlourishes(part, W)
  // The order matters: flourishes are shrunk before the stacks are measured, and the lift and the
  // slope need every part's position.
  for (const part of placed) part.cy = part.it.y * H
  setStacks(comp, placed, W, H)
  for (const part of placed) part.cx = across(part, W)
  liftAuthor(placed, W, H)
  setSlope(placed, W, H)
  // Shifts come last, so that moving one part pushes no neighbour. They are shares of the cover: a
  // dx of 0.1 on 600 pixels is 60.
  for (const part of placed) {
    part.cx += (part.it.dx ?? 0) * W
    part.cy += (part.it.dy ?? 0) * H
  }
  return placed.map(({ outline, ...part }) => ({ ...part, d: writePath(outline) }))
}
