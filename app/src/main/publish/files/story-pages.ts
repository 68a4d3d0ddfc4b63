// The story's pages: its chapters and the page about the author. A page is set by itself and handed back, so that it can
// be set again, to end with the one beside it or to leave lines for the next.

import { fitLines } from './fit-lines.ts'
import { kept, remembering } from './kept.ts'
import { gapOf, headLines, type Line, linesOf, plainRun, spaceOf } from './lines.ts'
import type { PreparedBook } from './prepare.ts'
import type { Page, Sheet, TextMark } from './sheet.ts'
import type { Block, Run } from './text.ts'

/** The fewest lines a chapter's last page may hold. */
const LAST_PAGE = 3
/** It may have ended so many lines early already, for a paragraph that would have left a line alone. */
const MOST_EARLY = 6
/** How many lines early two facing pages may end so that they end together, best first. */
const SHORTER = [
  [1, 0],
  [0, 1],
  [1, 1],
  [2, 0],
  [0, 2],
  [2, 1],
  [1, 2],
  [2, 2],
  [3, 0],
  [0, 3],
  [3, 1],
  [1, 3],
] as const

type Chapter = PreparedBook['chapters'][number]

/** A place in a chapter: a line of a block, with the block's lines once they are set. */
interface Place {
  block: number
  line: number
  set?: { lines: Line[]; gaveUp: boolean }
}

const START: Place = { block: 0, line: 0 }

/** A page while it is filled. */
interface Open extends Page {
  /** Its text block's left edge. */
  left: number
  /** The next baseline. */
  y: number
  /** How many lines before its foot it ends, for the sake of the pages beside and after it. */
  early: number
}

interface SetPage {
  /** One, unless a chapter's title is longer than a page. */
  pages: Page[]
  /** Where in the chapter it begins, null for its start; and where the next page does, null at its end. */
  from: Place | null
  next: Place | null
  /** Of the first page, in the file, from 0. */
  number: number
  early: number
}

/** Sets chapters and the author's page onto a sheet. */
export function storyPages(sheet: Sheet) {
  const { type, setup, pages, left, top, floor, leading, width, firstLine } = sheet
  const { size, large, young, screen, h } = setup
  const justified = !large && !young
  const headSize = (large ? 1.35 : 1.6) * size

  const openPage = (kind: Page['kind'], number: number): Open => ({
    ...{ kind, marks: [], left: left(number) },
    ...{ y: firstLine, early: 0 },
  })
  const room = ({ y, early }: Open) => Math.max(0, Math.floor((y - floor) / leading + 1e-6) - early)
  const indentOf = (first: boolean) => (first ? 0 : 1.5 * size)

  function centre(page: Open, line: Line, sz: number, y: number, more: Partial<TextMark> = {}) {
    const x = page.left + (width - line.w) / 2
    page.marks.push({ kind: 'text', line, x, y, sz, gap: spaceOf(type, sz), ...more })
  }

  const broken = new Map<Run[], { lines: Line[]; cost: number; gaveUp: boolean }>()

  /** A paragraph's lines wherever it stands: a page is set several times, its paragraphs are broken once. */
  const linesOnce = (runs: Run[], indent: number) =>
    kept(broken, runs, () => {
      const fitted = justified && !setup.greedy ? fitLines(type, runs, size, width, indent) : null
      const lines = fitted?.lines ?? linesOf(type, runs, size, width, indent)
      const gaveUp = !fitted && justified && !setup.greedy && lines.length > 1
      return { lines, cost: fitted?.cost ?? 0, gaveUp }
    })

  /** A paragraph's lines here, with no word broken across the turn of the page where that costs no looser line. */
  function linesFor(page: Open, runs: Run[], indent: number) {
    const { lines, cost, gaveUp } = linesOnce(runs, indent)
    const left = room(page)
    const foot = lines.length === left + 1 ? left - 2 : left - 1
    if (!justified || setup.greedy || lines.length <= left || foot < 1 || !lines[foot]?.hyph) return { lines, gaveUp }
    const turned = fitLines(type, runs, size, width, indent, { foot, cost })
    return turned?.lines.length === lines.length ? { lines: turned.lines, gaveUp } : { lines, gaveUp }
  }

  const breakLine = linesOf(type, plainRun('*\u00a0\u00a0\u00a0*\u00a0\u00a0\u00a0*'), size, width)[0]!

  /** The room a break needs to stay on the page of the scene it opens. */
  function breakNeeds(next?: Block) {
    const lines = next?.type === 'p' ? linesOnce(next.runs, 0).lines.length : 0
    return Math.max(setup.breakRoom, 2 + (lines <= 3 ? lines : 2))
  }

  /** Whether line `at` of `count` must go to the next page, so that none of them stands alone. */
  function turnsPage(page: Open, at: number, count: number) {
    const space = room(page)
    const wholeOnly = at === 0 && count >= 2 && count <= 3 && space < count
    const alone = count >= 4 && space === 1 && (at === 0 || at === count - 2)
    return space < 1 || wholeOnly || alone
  }

  /**
   * Fills a page with blocks from a place on; gives the place where the next page begins, or null when the blocks are at
   * their end. `loose` paragraphs have no indent and some room between them.
   */
  function fill(page: Open, blocks: Block[], from: Place, loose = false): Place | null {
    let { block: n, line: at, set } = from
    for (; n < blocks.length; n++, at = 0, set = undefined) {
      const block = blocks[n]!
      if (block.type === 'break') {
        if (page.marks.length && room(page) < breakNeeds(blocks[n + 1])) return { block: n, line: 0 }
        page.y -= leading / 2
        centre(page, breakLine, size, page.y, { sceneBreak: true })
        page.y -= 1.5 * leading
        continue
      }
      if (block.apart && at === 0 && page.marks.length) page.y -= leading
      const indent = loose ? 0 : indentOf(block.first)
      set ??= linesFor(page, block.runs, indent)
      const { lines, gaveUp } = set
      const story = { paragraph: block.runs, justified, width, gaveUp }
      for (; at < lines.length; at++) {
        if (page.marks.length && turnsPage(page, at, lines.length)) return { block: n, line: at, set }
        const line = lines[at]!
        const shift = at === 0 ? indent : 0
        const gap = gapOf(type, line, width - shift, size, justified)
        const own = shift ? { ...story, width: width - shift } : story
        page.marks.push({ kind: 'text', line, x: page.left + shift, y: page.y, sz: size, gap, story: own })
        page.y -= leading
      }
      if (loose) page.y -= 0.6 * leading
    }
    return null
  }

  /** The text of an opening page stands on the same lines as that of every other page. */
  const onGrid = (at: number) => firstLine - Math.round((firstLine - at) / leading) * leading

  /** A chapter's first page down to where its text begins. */
  function opening({ label, art }: Chapter, number: number) {
    const opened = [openPage('opening', number)]
    let at = top - (large ? 0.1 : 0.16) * h
    if (art) {
      const scale = Math.min(width / art.w, (0.34 * h) / art.h)
      const [w, tall] = [art.w * scale, art.h * scale]
      const bottomEdge = top - 6 - tall
      const x = opened[0]!.left + (width - w) / 2
      opened[0]!.marks.push({ kind: 'picture', picture: art.picture, x, y: bottomEdge, w, h: tall })
      at = bottomEdge - 2.4 * size
    }
    for (const line of headLines(type, plainRun(label), headSize, 0.9 * width, width)) {
      if (at < floor) {
        opened.push(openPage('body', number + opened.length))
        at = top - headSize
      }
      centre(opened.at(-1)!, line, headSize, at)
      at -= 1.25 * headSize
    }
    opened.at(-1)!.y = onGrid(at - 1.8 * leading)
    return opened
  }

  /** One page of a chapter. */
  function setPage(chapter: Chapter, from: Place | null, number: number, early = 0): SetPage {
    const opened = from ? [openPage('body', number)] : opening(chapter, number)
    const page = opened.at(-1)!
    page.early = early
    const next = fill(page, chapter.blocks, from ?? START)
    return { pages: opened.map(({ kind, marks }) => ({ kind, marks })), from, next, number, early }
  }

  /** How many lines apart a left-hand page and the page beside it end. */
  function apart(facing: readonly SetPage[]) {
    const [one, other] = facing.map(({ pages }) => pages.at(-1)!.marks.reduce((low, mark) => Math.min(low, mark.y), h))
    return Math.round(Math.abs(other! - one!) / leading)
  }

  /** Two facing pages, ended on the same line where that can be had. */
  function facingPages(chapter: Chapter, from: Place | null, number: number) {
    const leftPage = remembering((early: number) => setPage(chapter, from, number, early))
    function set([early, earlyBeside]: readonly [number, number]) {
      const one = leftPage(early)
      return one.next ? [one, setPage(chapter, one.next, number + one.pages.length, earlyBeside)] : [one]
    }
    let best = set([0, 0])
    if (!best[1]?.next) return best
    let least = apart(best)
    for (const shorter of least ? SHORTER : []) {
      const other = set(shorter)
      if (apart(other) >= least) continue
      best = other
      least = apart(other)
      if (!least) break
    }
    return best
  }

  /** The last two pages of a chapter, the first of them ended early, line by line, until enough stand on the last. */
  function withFullLastPage(chapter: Chapter, before: SetPage, last: SetPage) {
    const isShort = ({ pages }: SetPage) => pages.at(-1)!.marks.length < LAST_PAGE
    let best = [before, last]
    for (let early = 1; early <= MOST_EARLY && isShort(best[1]!); early++) {
      const shorter = setPage(chapter, before.from, before.number, before.early + early)
      const rest = shorter.next && setPage(chapter, shorter.next, last.number)
      if (!rest || rest.next) break
      best = [shorter, rest]
    }
    return best
  }

  function chapter(one: Chapter) {
    const set: SetPage[] = []
    let number = pages.length
    for (let from: Place | null = null; !set.length || from; from = set.at(-1)!.next) {
      set.push(...(!screen && number % 2 === 1 ? facingPages(one, from, number) : [setPage(one, from, number)]))
      const last = set.at(-1)!
      number = last.number + last.pages.length
    }
    if (set.length > 1) set.push(...withFullLastPage(one, ...(set.splice(-2) as [SetPage, SetPage])))
    for (const { pages: more } of set) pages.push(...more)
  }

  /** A picture as large as the page allows, under its name. */
  function extraPage({ title, art, before }: PreparedBook['extras'][number]) {
    const page = openPage(before ? 'front' : 'opening', pages.length)
    const head = title ? headLines(type, plainRun(title), headSize, width) : []
    for (const [n, line] of head.entries()) centre(page, line, headSize, top - headSize - n * 1.25 * headSize)
    const under = head.length ? top - headSize - head.length * 1.25 * headSize : top
    const scale = Math.min(width / art.w, (under - floor) / art.h)
    const [w, tall] = [art.w * scale, art.h * scale]
    const [x, y] = [page.left + (width - w) / 2, floor + (under - floor - tall) / 2]
    page.marks.push({ kind: 'picture', picture: art.picture, x, y, w, h: tall })
    pages.push({ kind: page.kind, marks: page.marks })
  }

  function lastPage({ about, last }: PreparedBook) {
    if (!last.length) return
    let page = openPage('opening', pages.length)
    const at = top - 0.16 * h
    const head = headLines(type, plainRun(about), headSize, width)
    for (const [n, line] of head.entries()) centre(page, line, headSize, at - n * 1.25 * headSize)
    page.y = at - 1.25 * headSize - 1.8 * leading
    for (let next = fill(page, last, START, true); ; next = fill(page, last, next, true)) {
      pages.push({ kind: page.kind, marks: page.marks })
      if (!next) return
      page = openPage('body', pages.length)
    }
  }

  return { chapter, extraPage, lastPage }
}
