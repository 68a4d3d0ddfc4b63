// The back of a printed cover: tagline, words and bio at the largest size that fits, and the foot under them.

import { apart, wordsOf } from './mockup-paint.ts'
import { drawBarcode } from './wrap-barcode.ts'
import { DOTS, inDots, isHard, type Sheet } from './wrap-sheet.ts'

/** In points. */
const LARGEST = 11.5
const SMALLEST = 8.5
const STEP = 0.25

/** Each paragraph as its words, with the space that follows each. Marks of emphasis are not printed. */
const paragraphsOf = (text = '') =>
  text
    .replace(/\*{1,2}([^*\r\n]+)\*{1,2}/g, '$1')
    .split(/\n\s*\n/)
    .map(wordsOf)
    .filter(words => words.length)

/** Where the words may stand, in dots. */
function columnOf({ geo, spec, inch }: Sheet) {
  const panel = inDots(geo.back, inch)
  const box = inDots(geo.barcode, inch)
  const margin = (geo.safe + (isHard(geo) ? 0.35 : 0.3)) * inch
  const width = panel.w - 2 * margin
  const boxed = spec.barcode !== false
  const bio = spec.bioOn === false ? [] : paragraphsOf(spec.bio)
  const narrow = Math.max(1.2 * inch, width - (panel.x + panel.w - box.x) - 0.15 * inch)
  return {
    left: panel.x + margin,
    top: panel.y + margin + 0.1 * inch,
    width,
    /** The lowest baseline. A bio runs on beside the box. */
    limit: boxed && !bio.length ? box.y - 0.22 * inch : panel.y + panel.h - margin,
    widthAt: (baseline: number, size: number) =>
      boxed && baseline + 0.25 * size > box.y - 0.08 * inch ? narrow : width,
    tagline: paragraphsOf(spec.tagline),
    words: paragraphsOf(spec.back),
    bio,
  }
}

type Column = ReturnType<typeof columnOf>

/** Lays the back out at a body size in dots, on paper only when `draws`, and answers its last baseline. */
function lay({ pen, spec, inch, ink, serif, sans }: Sheet, column: Column, body: number, draws: boolean) {
  let y = column.top

  /** Fills lines word by word, and moves down by `step` for each. */
  function setLines([first, ...rest]: string[], x: number, step: number, widthAt: (baseline: number) => number) {
    let line = first
    const set = () => {
      y += step
      if (draws) pen.fillText(line.trimEnd(), x, y)
    }
    for (const word of rest) {
      const goesOn = pen.measureText((line + word).trimEnd()).width <= widthAt(y + step)
      if (!goesOn) set()
      line = goesOn ? line + word : word
    }
    set()
  }

  function flow(paragraphs: string[][], family: string, size: number, leading: number) {
    Object.assign(pen, { font: `400 ${size}px ${family}`, fillStyle: ink, textAlign: 'left' })
    for (const [at, words] of paragraphs.entries()) {
      if (at) y += 0.8 * size
      setLines(words, column.left, size * leading, baseline => column.widthAt(baseline, size))
    }
  }

  if (column.tagline.length) {
    const size = (spec.taglineFont ? 1.45 : 1.55) * body
    const font = spec.taglineFont ? `600 ${size}px "${spec.taglineFont}", ${serif}` : `italic 500 ${size}px ${serif}`
    Object.assign(pen, { font, fillStyle: spec.taglineInk || ink, textAlign: 'center' })
    for (const [at, words] of column.tagline.entries()) {
      if (at) y += 1.22 * size
      setLines(words, column.left + column.width / 2, 1.22 * size, () => column.width)
    }
    y += 1.5 * body
  }

  flow(column.words, serif, body, 1.42)

  if (column.bio.length) {
    const size = 0.9 * body
    y += 2.1 * body
    if (draws) {
      apart(pen, () => {
        Object.assign(pen, { fillStyle: ink, globalAlpha: 0.5 })
        pen.fillRect(column.left, y - 1.5 * size, 0.6 * inch, Math.max(1 / (spec.k ?? 1), 0.006 * inch))
      })
    }
    flow(column.bio, sans, size, 1.45)
  }
  return y
}

function drawFoot({ pen, spec, geo, inch, ink, sans }: Sheet, left: number) {
  const write = (words: string, x: number, y: number, points: number, style: Partial<CanvasRenderingContext2D>) =>
    apart(pen, () => {
      Object.assign(pen, { font: `500 ${(points / 72) * inch}px ${sans}`, fillStyle: ink }, style)
      pen.fillText(words, x, y)
    })

  const foot = (geo.back.y + geo.back.h - geo.safe - 0.08) * inch
  if (spec.publisher) write(spec.publisher, left, foot, 8, { textAlign: 'left', globalAlpha: 0.85 })
  if (spec.barcode === false) return

  const { x, y, w, h } = inDots(geo.barcode, inch)
  drawBarcode(pen, x, y, w, h, spec.isbn, spec.isbnShown)
  if (!spec.isbn && spec.guides) {
    const style = { fillStyle: '#8a8a86', textAlign: 'center', textBaseline: 'middle' } as const
    write('The printer puts the barcode here', x + w / 2, y + h / 2, 0.11 * 72, style)
  }
  if (spec.price) write(spec.price, x - 0.12 * inch, y + h - 0.04 * inch, 9, { textAlign: 'right' })
}

/**
 * Words that fit at no size are drawn at the smallest all the same. They are set in dots of print at every scale: small
 * type measures differently, and the preview would break its lines elsewhere than the file.
 */
export function drawBack(sheet: Sheet) {
  const { pen } = sheet
  const k = sheet.inch / DOTS
  const inPrint = { ...sheet, inch: DOTS }
  const column = columnOf(inPrint)
  const layAt = (points: number, draws: boolean) => lay(inPrint, column, (points / 72) * DOTS, draws)
  let points = LARGEST
  while (points > SMALLEST && layAt(points, false) > column.limit) points -= STEP
  pen.save()
  pen.scale(k, k)
  const fits = layAt(points, true) <= column.limit + 1
  pen.restore()
  drawFoot(sheet, column.left * k)
  return { fits, pt: Math.round(points * 10) / 10 }
}
