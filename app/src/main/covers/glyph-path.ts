import type { Glyph } from 'fontkit'

const LETTERS: Record<string, string> = {
  moveTo: 'M',
  lineTo: 'L',
  quadraticCurveTo: 'Q',
  bezierCurveTo: 'C',
  closePath: 'Z',
}

/** One decimal place, and never -0. */
const tidy = (n: number) => String(Math.round(n * 10) / 10 || 0)

/** A glyph as path data, y downwards, moved by its offsets in font units; empty when it can't be read. */
export function outline(glyph: Glyph, scale: number, xOffset: number, yOffset: number) {
  try {
    return glyph.path.commands
      .map(({ command, args }) => {
        const points = args.map((n, i) => tidy((i % 2 ? -(n + yOffset) : n + xOffset) * scale))
        return LETTERS[command]! + points.join(' ')
      })
      .join('')
  } catch {
    return ''
  }
}
