import { spaceOf, type Type } from './lines.ts'
import type { Page, TextMark } from './sheet.ts'
import type { Run } from './text.ts'

/** How well an interior is set. Spaces are compared with a normal one. */
export interface SettingTally {
  /** Justified lines drawn. */
  lines: number
  /** Lines whose spaces exceed 1.5 and 2 normal ones. */
  loose: number
  veryLoose: number
  /** Over all stretched lines, how far their space is from a normal one. */
  spread: number
  /** Lines left short of the margin. */
  ragged: number
  hyphens: number
  /** Three hyphens down the margin. */
  runs: number
  /** Paragraphs that could not be set as a whole. */
  fallback: number
  /** Words broken across the turn of a page, and those that need the leaf turned. */
  turnHyph: number
  rectoTurnHyph: number
  /** Paragraphs with a single line on their first or last page. */
  alone: number
  /** Scene breaks whose scene begins on a later page. */
  breakAlone: number
}

type StoryMark = TextMark & { story: NonNullable<TextMark['story']> }

export function tally(type: Type, pages: Page[], floor: number, leading: number): SettingTally {
  const out: SettingTally = {
    lines: 0,
    loose: 0,
    veryLoose: 0,
    spread: 0,
    ragged: 0,
    hyphens: 0,
    runs: 0,
    fallback: 0,
    turnHyph: 0,
    rectoTurnHyph: 0,
    alone: 0,
    breakAlone: 0,
  }
  let inARow = 0
  let paragraph: Run[] | null = null
  let breakPage = -1
  /** Lines of the paragraph on each of its pages. */
  let perPage = new Map<number, number>()
  const endParagraph = () => {
    const counts = [...perPage.values()]
    if (counts.length > 1 && (counts[0] === 1 || counts.at(-1) === 1)) out.alone++
    perPage = new Map()
  }

  function justified({ line, gap, sz, y, story }: StoryMark, page: number) {
    const space = spaceOf(type, sz)
    const gaps = line.words.length - 1
    out.lines++
    if (!line.last && gaps > 0) {
      if (gap > 1.5 * space) out.loose++
      if (gap > 2 * space) out.veryLoose++
      out.spread += Math.abs(gap / space - 1)
    }
    const set = line.words.reduce((sum, word) => sum + word.w, 0) + gap * gaps
    if (!line.last && story.width - set > 2 * space) out.ragged++
    inARow = line.hyph ? inARow + 1 : 0
    if (!line.hyph) return
    out.hyphens++
    if (inARow === 3) out.runs++
    if (y - floor >= 2 * leading) return
    out.turnHyph++
    if (page % 2 === 0) out.rectoTurnHyph++
  }

  for (const [page, { marks }] of pages.entries()) {
    for (const mark of marks) {
      if (mark.kind === 'picture') continue
      if (mark.sceneBreak) breakPage = page
      if (!mark.story) continue
      if (breakPage >= 0 && breakPage !== page) out.breakAlone++
      breakPage = -1
      if (!mark.story.justified) continue
      if (mark.story.paragraph !== paragraph) {
        endParagraph()
        paragraph = mark.story.paragraph
        inARow = 0
        if (mark.story.gaveUp) out.fallback++
      }
      perPage.set(page, (perPage.get(page) ?? 0) + 1)
      justified({ ...mark, story: mark.story }, page)
    }
  }
  endParagraph()
  return out
}
