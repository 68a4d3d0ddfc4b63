import type { Picture } from '../../../common/files/picture.ts'
import { type Line, spaceOf, type Type } from './lines.ts'
import type { Run } from './text.ts'

export interface TextMark {
  kind: 'text'
  line: Line
  x: number
  y: number
  sz: number
  /** Between words. */
  gap: number
  /** Set on lines of the story's paragraphs: whose line it is, and how it was set. */
  story?: { paragraph: Run[]; justified: boolean; width: number; gaveUp: boolean }
  sceneBreak?: boolean
}
export interface PictureMark {
  kind: 'picture'
  picture: Picture
  x: number
  y: number
  w: number
  h: number
}
export interface Page {
  kind: 'front' | 'blank' | 'opening' | 'body'
  marks: (TextMark | PictureMark)[]
}

/** How a make is set. Lengths in points. */
export interface Setup {
  w: number
  h: number
  size: number
  large: boolean
  young: boolean
  recto: boolean
  screen: boolean
  greedy: boolean
  /** Leadings of room that a scene break needs. */
  breakRoom: number
  onChapter(done: number, total: number): void
}

const IN = 72

/** The inside margin a book of so many pages needs, in inches. */
export const gutterFor = (pages: number) =>
  pages <= 150 ? 0.375 : pages <= 300 ? 0.5 : pages <= 500 ? 0.625 : pages <= 700 ? 0.75 : 0.875

/** Inside and outside margins, and what follows from them. */
export function geometry({ w, h, size, large, young, screen }: Setup, gutter: number) {
  const outside = (screen ? 0.66 : large ? 0.6 : 0.5) * IN
  const inside = screen ? outside : (gutter + (large ? 0.25 : 0.2)) * IN
  const bottom = 0.78 * IN
  const leading = size * (large || young ? 1.5 : 1.36)
  const top = h - 0.8 * IN
  return {
    top,
    bottom,
    floor: bottom + (large ? 4 : 2),
    leading,
    width: w - inside - outside,
    /** The text block's left edge on a page of the file, counted from 0: the first is a right-hand page. */
    left: (page: number) => (page % 2 === 0 ? inside : outside),
    firstLine: top - leading,
  }
}

/** The pages of one layout, and where things stand on them. */
export function openSheet(type: Type, setup: Setup, gutter: number) {
  const space = geometry(setup, gutter)
  const { left, width } = space
  const pages: Page[] = []
  const put = (mark: TextMark | PictureMark) => pages.at(-1)!.marks.push(mark)
  const blockLeft = () => left(pages.length - 1)

  function centre(line: Line, sz: number, y: number, more: Partial<TextMark> = {}) {
    const x = blockLeft() + (width - line.w) / 2
    put({ kind: 'text', line, x, y, sz, gap: spaceOf(type, sz), ...more })
  }

  /** Centred lines from a baseline down; gives the last line's baseline. */
  function centred(lines: Line[], sz: number, from: number, step: number) {
    for (const [at, line] of lines.entries()) centre(line, sz, from - at * step)
    return from - (lines.length - 1) * step
  }

  const newPage = (kind: Page['kind']) => {
    pages.push({ kind, marks: [] })
  }
  return { ...space, type, setup, pages, newPage, put, blockLeft, centred }
}

export type Sheet = ReturnType<typeof openSheet>
