// The stacks of a cover: words one under another at its top, middle and foot, made smaller together until they fit.

import { clamp } from '../../../../common/values.ts'
import { moveOutline, type Outline, outlineBox } from '../drawing/paths.ts'
import { num } from '../numbers.ts'
import type { Composition, Group, Placed, Zone } from '../record.ts'
import { MIN_CAP } from '../tables.ts'
import { isFine } from './finish.ts'
import { leastApart } from './nesting.ts'

/** A part whose outline still changes. */
export type Laid = Omit<Placed, 'd'> & { outline: Outline }

/** Most that the capitals of an author's name may have of the title's height. */
const AUTHOR_SHARE = 0.72

/** Width and height of a part turned by its angle. */
export function turned({ w, h, it }: Pick<Placed, 'w' | 'h' | 'it'>) {
  const angle = (num(it.rotate, 0) * Math.PI) / 180
  const [sin, cos] = [Math.abs(Math.sin(angle)), Math.abs(Math.cos(angle))]
  return { w: w * cos + h * sin, h: w * sin + h * cos }
}

export function shrink(part: Laid, k: number) {
  part.outline = moveOutline(part.outline, (x, y) => [x * k, y * k])
  part.box = outlineBox(part.outline)
  part.w *= k
  part.h *= k
  part.px *= k
  part.stroke *= k
  if (part.cap) part.cap *= k
}

/** The plate of a stack reaches past its title lines, in cover widths; only a badge may hang on its edge. */
function besidePlate({ plate }: Group, { it }: Laid, before: Laid | undefined) {
  const leaves = before && (it.role === 'title') !== (before.it.role === 'title')
  return plate && leaves && !it.badge ? 0.75 * (plate.pad || 0.03) + 0.012 : 0
}

/** At either side of a stack, in cover widths. */
export const MARGIN = 0.03

/** Where a part's middle is. A look sets some lines beside the middle of the cover: a long one steps back until it is whole. */
export function across(part: Laid, W: number) {
  const { it, w } = part
  const cx = it.x * W + { left: w / 2, center: 0, right: -w / 2 }[it.align]
  const reach = Math.max(0, W / 2 - MARGIN * W - turned(part).w / 2)
  return it.group ? clamp(cx, W / 2 - reach, W / 2 + reach) : cx
}

/** Below 0 title lines reach into each other, as far as their letters keep apart; type that shrank reaches less far. */
function gapBetween(before: Laid, part: Laid, W: number) {
  const { gap, role, size } = part.it
  const tall = turned(part).h
  if (gap >= 0 || role !== 'title' || before.it.role !== 'title') return Math.max(-0.4 * tall, gap * W)
  const wanted = gap * Math.min(W, part.px / size)
  return Math.max(wanted, leastApart(before, part, one => across(one, W), W) - (turned(before).h + tall) / 2)
}

/** The stacks that have parts, in the composition's order, with the room each part takes in its stack. */
function stacksOf({ groups }: Composition, placed: Laid[], W: number) {
  return (Object.keys(groups) as Zone[]).flatMap(name => {
    const parts = placed.filter(({ it }) => it.group === name)
    if (!parts.length) return []
    const group = groups[name]!
    const slots = parts.map((part, i) => {
      const tall = turned(part).h
      const plate = part.it.plate ? 2 * (part.it.plate.pad || 0.025) * W : 0
      const badge = part.it.badge ? 0.9 * part.h : 0
      const gap = i ? gapBetween(parts[i - 1]!, part, W) : 0
      return { part, gap: gap + besidePlate(group, part, parts[i - 1]) * W, height: tall + plate + badge }
    })
    const height = slots.reduce((sum, slot) => sum + slot.gap + slot.height, 0)
    return [{ name, group, slots, height }]
  })
}

/** The picture must show around the lettering: this much of the height, half of it when the title gets too small else. */
const MOST = { book: 0.5, square: 0.32 }
const HALF = 0.5

const tallestOf = (placed: Laid[]) =>
  Math.max(0, ...placed.map(({ it, cap = 0 }) => (it.role === 'title' && it.group ? cap : 0)))

/** How far a part may shrink: small words and the author's name have to stay readable while a long title gives way. */
function leastShare({ it, px, cap }: Laid, W: number) {
  if (isFine(it)) return Math.min(1, (0.03 * W) / px)
  return it.role === 'author' && cap && !it.big ? Math.min(1, (MIN_CAP.author * W) / cap) : 0
}

function fitStacks(comp: Composition, placed: Laid[], W: number, H: number) {
  for (let pass = 0; pass < 6; pass++) {
    const stacks = stacksOf(comp, placed, W)
    const find = (name: Zone) => stacks.find(stack => stack.name === name)
    const [top, middle, bottom] = [find('top'), find('middle'), find('bottom')]
    const used =
      (top ? top.group.y * H + top.height : 0) +
      (bottom ? (1 - bottom.group.y) * H + bottom.height : 0) +
      (middle?.height ?? 0)
    const room = H * (top && bottom ? 0.97 : 0.95) - (middle ? 0.06 * H : 0)
    const tallest = Math.max(0, ...stacks.map(stack => stack.height))
    const readable = Math.min((MIN_CAP.title * W) / Math.max(1, tallestOf(placed)), (HALF * H) / Math.max(1, tallest))
    const fits = Math.min(room / used, Math.max(readable, (MOST[comp.fmt] * H) / Math.max(1, tallest)))
    if (fits >= 1) return
    const k = Math.max(0.55, fits)
    for (const part of placed) if (part.it.group) shrink(part, Math.max(k, leastShare(part, W)))
  }
}

/** An author's name stays under the title, unless it is known well enough to be as big. */
function authorUnderTitle(placed: Laid[]) {
  const tallest = Math.max(0, ...placed.map(({ it, cap = 0 }) => (it.role === 'title' ? cap : 0)))
  for (const part of placed) {
    const share = part.it.role === 'author' && !part.it.big && part.cap ? (AUTHOR_SHARE * tallest) / part.cap : 1
    if (tallest && share < 1) shrink(part, share)
  }
}

/** Between two stacks, in cover widths. */
const APART = 0.03

type Stack = ReturnType<typeof stacksOf>[number]

/** How far a stack reaches past its words: the plate behind a title has an edge of its own. */
const overEdge = ({ group: { plate } }: Stack, W: number) => (plate ? 0.75 * (plate.pad || 0.03) * W : 0)

const topOf = ({ group, height }: Stack, H: number) =>
  group.y * H - { top: 0, middle: height / 2, bottom: height }[group.anchor]

/** Where the stack in the middle begins and how much room it lacks: long words above it push it down, and the other way. */
function middleOf(stacks: Stack[], middle: Stack, W: number, H: number) {
  const other = (name: Zone) => stacks.find(stack => stack.name === name)
  const [above, below] = [other('top'), other('bottom')]
  const air = APART * W + overEdge(middle, W)
  const least = above ? topOf(above, H) + above.height + air : 0
  const most = (below ? topOf(below, H) - air : H) - middle.height
  return { top: least > most ? (least + most) / 2 : clamp(topOf(middle, H), least, most), lacks: least - most }
}

/** Makes all type smaller until the stack in the middle stands clear of its neighbours. */
function keepApart(comp: Composition, placed: Laid[], W: number, H: number) {
  for (let pass = 0; pass < 8; pass++) {
    const stacks = stacksOf(comp, placed, W)
    const middle = stacks.find(({ name }) => name === 'middle')
    if (!middle || middleOf(stacks, middle, W, H).lacks <= 0) return
    for (const part of placed) if (part.it.group) shrink(part, Math.max(0.95, leastShare(part, W)))
  }
}

/** Gives every part of a stack its height on the cover. */
export function setStacks(comp: Composition, placed: Laid[], W: number, H: number) {
  authorUnderTitle(placed)
  fitStacks(comp, placed, W, H)
  // The title may have given way more than the name.
  authorUnderTitle(placed)
  keepApart(comp, placed, W, H)
  const stacks = stacksOf(comp, placed, W)
  for (const stack of stacks) {
    const { name, slots } = stack
    let y = name === 'middle' ? middleOf(stacks, stack, W, H).top : topOf(stack, H)
    for (const slot of slots) {
      y += slot.gap
      slot.part.cy = y + slot.height / 2
      y += slot.height
    }
  }
}
