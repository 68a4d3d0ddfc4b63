// Sets the words of one block in type, on the canvas that they will be drawn on.

import { upperIn } from '../../../common/language/every-script.ts'
import { spells } from '../cover-fonts.ts'
import { languageOf, languageOfName } from '../little-words.ts'
import { narratorLine } from '../narrator.ts'
import { font } from './faces.ts'
import { balancedLines, SPACELESS, stackLines } from './lines.ts'
import type { Block, Cover, SetBlock, SetLine } from './record.ts'
import { systemFaces } from './system-faces.ts'

/** The words as they are set. A line break that the person typed stays. */
export function textOf(cover: Cover, { role, text, upper }: Pick<Block, 'role' | 'text' | 'upper'>) {
  if (role === 'rule') return '—'
  // Only the audiobook names who reads.
  if (role === 'narrator') return cover.size === 'square' ? narratorLine(cover) : ''
  const words = String((role === 'extra' ? text : cover[role]) ?? '')
    .replace(/\r\n?/g, '\n')
    .replace(/[ \t]+/g, ' ')
    .replace(/ ?\n ?/g, '\n')
    .trim()
  if (!upper) return words
  const language = languageOf(cover)
  return upperIn(words, role === 'author' ? languageOfName(words, language) : language)
}

type Face = Pick<Block, 'role' | 'font' | 'weight' | 'italic' | 'whole'>

const GENERIC = { serif: 'serif', sans: 'sans-serif', display: 'sans-serif', script: 'cursive' }

/** Letters that the page has a typeface for: those of the Latin script. */
const IN_FILES = /^[^\p{L}\p{M}]*(?:[\p{Script=Latin}\p{M}][^\p{L}\p{M}]*)*$/u

/** Whether the words stand in one of the computer's own typefaces. */
const inSystemFace = ({ font: family, whole }: Face, text: string) =>
  !!whole && !(IN_FILES.test(text) && spells(family, text))

/** The typeface as a canvas and the page's font loading take it. Letters that it lacks come from the system's own. */
export function faceAt(face: Face, px: number, text = '') {
  const { role, font: family, weight, italic } = face
  const size = `${px.toFixed(2)}px`
  // Beside letters drawn for a cover, the system's look thin in their usual weight, and slanted they fall over.
  if (inSystemFace(face, text))
    return `${role === 'title' || weight > 500 ? 700 : 400} ${size} ${systemFaces(family, text)}`
  return `${italic ? 'italic ' : ''}${weight || 400} ${size} "${family}", ${GENERIC[font(family)?.kind ?? 'sans']}`
}

/** Scripts whose letters join: spacing would tear them apart. */
const JOINED = /[\p{Script=Arabic}\p{Script=Syriac}\p{Script=Devanagari}\p{Script=Bengali}\p{Script=Gurmukhi}]/u
const RIGHT_TO_LEFT = /^[^\p{L}]*[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Syriac}\p{Script=Thaana}]/u

/** Makes the canvas ready to measure or draw a text; answers the letter spacing in pixels. */
export function useFace(ctx: CanvasRenderingContext2D, block: Block, px: number, text: string) {
  const spacing = JOINED.test(text) ? 0 : Number(((block.tracking || 0) * px).toFixed(2))
  // Unhinted: widths grow evenly with the size.
  ctx.textRendering = 'geometricPrecision'
  ctx.font = faceAt(block, px, text)
  ctx.letterSpacing = `${spacing}px`
  ctx.direction = RIGHT_TO_LEFT.test(text) ? 'rtl' : 'ltr'
  return spacing
}

/** Measures in one size of type; the canvas adds spacing after the last letter too. */
function ruler(ctx: CanvasRenderingContext2D, block: Block, px: number, text: string) {
  const spacing = useFace(ctx, block, px, text)
  // Beside a line of Arabic, one of Latin letters is drawn in another typeface, and spaced.
  const mayDiffer = inSystemFace(block, text)
  const widthOf = (part: string) => {
    const own = mayDiffer ? useFace(ctx, block, px, part) : spacing
    return Math.max(0, ctx.measureText(part).width - (part ? own : 0))
  }
  const known = new Map<string, number>()
  return (part: string) => {
    const width = known.get(part) ?? widthOf(part)
    known.set(part, width)
    return width
  }
}

function metrics(ctx: CanvasRenderingContext2D, px: number) {
  const { fontBoundingBoxAscent: ascent, fontBoundingBoxDescent: descent } = ctx.measureText('Hg')
  return { ascent: ascent || 0.8 * px, descent: descent || 0.2 * px }
}

/** Where a line's letters stand in its height. */
export const baselineIn = ({ height, ascent, descent }: Omit<SetLine, 'text'>) => (height - descent + ascent) / 2

/** Between the letters of two lines, in letter sizes. */
const GAP = 0.08

const inkOf = (ctx: CanvasRenderingContext2D, block: Block, { px, text }: Pick<SetLine, 'px' | 'text'>) => {
  useFace(ctx, block, px, text)
  return ctx.measureText(text)
}

/** How far the first line's letters reach above the block, and the last one's below it. */
function overhang(ctx: CanvasRenderingContext2D, block: Block, lines: SetLine[]) {
  const [first, last] = [lines[0], lines[lines.length - 1]]
  return {
    above: Math.max(0, (inkOf(ctx, block, first).actualBoundingBoxAscent || 0) - baselineIn(first)),
    below: Math.max(0, (inkOf(ctx, block, last).actualBoundingBoxDescent || 0) + baselineIn(last) - last.height),
  }
}

const sum = (numbers: number[]) => numbers.reduce((all, n) => all + n, 0)

function setRule({ w, size, ornament }: Block, W: number, T: number): SetBlock {
  const px = size * T
  return { lines: [], width: w * W, height: Math.max(1, px) * (ornament ? 5 : 1), px, above: 0, below: 0 }
}

/** Taller lines where letters would meet those of the line above: half of what one gains lies on either side of them. */
function keptApart(ctx: CanvasRenderingContext2D, block: Block, lines: SetLine[]): SetLine[] {
  const inks = lines.map(line => inkOf(ctx, block, line))
  const more = lines.map(() => 0)
  for (let i = 1; i < lines.length; i++) {
    const [above, line] = [lines[i - 1], lines[i]]
    const step = above.height - baselineIn(above) + baselineIn(line)
    const reach = inks[i - 1].actualBoundingBoxDescent + inks[i].actualBoundingBoxAscent + GAP * line.px
    for (const at of [i - 1, i]) more[at] = Math.max(more[at], reach - step)
  }
  return lines.map((line, i) => ({ ...line, height: line.height + more[i] }))
}

/** Every line as wide as the block. */
function setStacked(ctx: CanvasRenderingContext2D, text: string, block: Block, maxW: number, T: number): SetBlock {
  const leading = block.leading || 1.1
  const cap = (block.maxSize || 0.42) * T
  const limit = block.role === 'title' ? 0.78 * T : Infinity
  const set = (line: string, px: number): SetLine => {
    const width = ruler(ctx, block, px, line)(line)
    return { text: line, px, width, height: px * leading, ...metrics(ctx, px) }
  }
  const apart = (lines: SetLine[]) => (inSystemFace(block, text) ? keptApart(ctx, block, lines) : lines)
  let lines = apart(
    stackLines(text, block.maxLines || 4).map(line =>
      set(line, Math.min(cap, (maxW / (ruler(ctx, block, 100, line)(line) || 1)) * 100)),
    ),
  )
  const total = sum(lines.map(line => line.height))
  if (total > limit) lines = apart(lines.map(line => set(line.text, (line.px * limit) / total)))
  return {
    lines,
    width: Math.max(...lines.map(line => line.width)),
    height: sum(lines.map(line => line.height)),
    px: block.size * T,
    ...overhang(ctx, block, lines),
  }
}

/** From one baseline to the next, so that no letter meets one of the line above: Arabic and Thai reach far up and down. */
function reachOf(ctx: CanvasRenderingContext2D, block: Block, px: number, lines: string[]) {
  const inks = lines.map(text => inkOf(ctx, block, { px, text }))
  const reaches = inks.slice(1).map((ink, i) => inks[i].actualBoundingBoxDescent + ink.actualBoundingBoxAscent)
  return Math.max(0, ...reaches) + GAP * px
}

/** Smaller until the words fit their width, their lines and, for a title, its share of the height. */
function setFlowing(ctx: CanvasRenderingContext2D, text: string, block: Block, maxW: number, T: number): SetBlock {
  const leading = block.leading || 1.1
  const limit = block.role === 'title' ? 0.62 * T : Infinity
  // Smaller type can't take back lines that the person broke.
  const most = Math.max(block.maxLines || 4, text.split('\n').length)
  let px = block.size * T
  let lines: string[] = []
  const widest = (measure: (line: string) => number) => Math.max(...lines.map(measure))
  for (let attempt = 1; attempt <= 16; attempt++) {
    const measure = ruler(ctx, block, px, text)
    lines = balancedLines(text, maxW, measure, block.whole)
    const width = widest(measure)
    if (attempt === 1 && block.grow && lines.length === 1 && width < 0.86 * maxW) {
      const room = (0.9 * maxW) / Math.max(1, width)
      px = Math.max(px, Math.min(px * room, (block.maxSize || 1.7 * block.size) * T))
      continue
    }
    const low = lines.length * px * leading <= limit || attempt === 16
    if (width <= maxW + 0.5 && lines.length <= most && low) break
    px *= 0.93
  }

  // A word longer than the line is left.
  let measure = ruler(ctx, block, px, text)
  if (widest(measure) > maxW + 0.5) {
    px *= maxW / widest(measure)
    measure = ruler(ctx, block, px, text)
    lines = balancedLines(text, maxW, measure, block.whole)
    if (widest(measure) > maxW + 0.5) {
      px *= maxW / widest(measure)
      measure = ruler(ctx, block, px, text)
    }
  }
  const height = Math.max(px * leading, inSystemFace(block, text) ? reachOf(ctx, block, px, lines) : 0)
  const line = { px, height, ...metrics(ctx, px) }
  const set = lines.map(text => ({ text, width: measure(text), ...line }))
  return {
    lines: set,
    width: Math.max(1, widest(measure)),
    height: lines.length * height,
    px,
    ...overhang(ctx, block, set),
    ltr: !text.includes('\n') && !RIGHT_TO_LEFT.test(text),
  }
}

/** Type is set for a cover this many pixels wide and scaled: a preview breaks its lines where the finished file does. */
const FULL = 1600

const scaled = <Sizes extends object>(sizes: Sizes, by: number) =>
  Object.fromEntries(
    Object.entries(sizes).map(([key, value]) => [key, typeof value === 'number' ? value * by : value]),
  ) as Sizes

/** Null for a block without words. `k` scales the type and leaves the widths; `W` is the cover's width in pixels. */
export function setBlock(
  ctx: CanvasRenderingContext2D,
  cover: Cover,
  block: Block,
  W: number,
  k: number,
): SetBlock | null {
  if (block.role === 'rule') return setRule(block, W, W * k)
  const text = textOf(cover, block)
  if (!text) return null
  const setWords = block.justify && !SPACELESS.test(text) ? setStacked : setFlowing
  const set = setWords(ctx, text, block, block.w * FULL, FULL * k)
  const by = W / FULL
  return { ...scaled(set, by), lines: set.lines.map(line => scaled(line, by)) }
}
