import { fitLines } from './fit-lines.ts'
import { gapOf, headLines, type Line, linesOf, plainRun } from './lines.ts'
import type { PreparedBook } from './prepare.ts'
import type { Sheet } from './sheet.ts'
import type { Block, Run } from './text.ts'

/** The fewest lines a chapter's last page may hold. */
const LAST_PAGE = 3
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

/** A place in a chapter: a line of a block, with the block's lines once they are set. */
interface Place {
  block: number
  line: number
  set?: { lines: Line[]; gaveUp: boolean }
}

/** Sets chapters and the author's page onto a sheet. */
export function storyPages(sheet: Sheet) {
  const { type, setup, pages, put, blockLeft, centre, centred, top, floor, leading, width, firstLine } = sheet
  const { size, large, young, screen, h } = setup
  const justified = !large && !young
  let y = 0
  /** How many lines early a page ends, for the sake of the pages beside and after it. */
  const held = new Map<number, number>()
  /** Where in its chapter each page begins; null for a chapter's first. */
  const begins = new Map<number, Place | null>()

  const newPage = (kind: 'opening' | 'body') => {
    sheet.newPage(kind)
    y = firstLine
  }
  const room = () => Math.max(0, Math.floor((y - floor) / leading + 1e-6) - (held.get(pages.length - 1) ?? 0))
  const indentOf = (first: boolean) => (first ? 0 : 1.5 * size)

  const broken = new Map<Run[], { lines: Line[]; cost: number; gaveUp: boolean }>()

  /** A paragraph's lines wherever it stands: a chapter is placed several times, its paragraphs are broken once. */
  function linesOnce(runs: Run[], indent: number) {
    let found = broken.get(runs)
    if (!found) {
      const fitted = justified && !setup.greedy ? fitLines(type, runs, size, width, indent) : null
      const lines = fitted?.lines ?? linesOf(type, runs, size, width, indent)
      const gaveUp = !fitted && justified && !setup.greedy && lines.length > 1
      found = { lines, cost: fitted?.cost ?? 0, gaveUp }
      broken.set(runs, found)
    }
    return found
  }

  /** A paragraph's lines here, with no word broken across the turn of the page where that costs no looser line. */
  function linesFor(runs: Run[], indent: number) {
    const { lines, cost, gaveUp } = linesOnce(runs, indent)
    const left = room()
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
  function turnsPage(at: number, count: number) {
    const space = room()
    const wholeOnly = at === 0 && count >= 2 && count <= 3 && space < count
    const alone = count >= 4 && space === 1 && (at === 0 || at === count - 2)
    return space < 1 || wholeOnly || alone
  }

  /**
   * Sets blocks from a place on, until page `limit` would begin; gives the place where that page begins, or null when
   * the blocks are at their end. `loose` paragraphs have no indent and some room between them.
   */
  function fill(blocks: Block[], from: Place, limit: number, loose = false): Place | null {
    let { block: n, line: at, set } = from
    const turn = (place: Place) => {
      if (pages.length >= limit) return true
      newPage('body')
      begins.set(pages.length - 1, place)
      return false
    }
    const fresh = () => !pages.at(-1)!.marks.length
    for (; n < blocks.length; n++, at = 0, set = undefined) {
      const block = blocks[n]!
      if (block.type === 'break') {
        const place = { block: n, line: 0 }
        if (!fresh() && room() < breakNeeds(blocks[n + 1]) && turn(place)) return place
        y -= leading / 2
        centre(breakLine, size, y, { sceneBreak: true })
        y -= 1.5 * leading
        continue
      }
      const indent = loose ? 0 : indentOf(block.first)
      set ??= linesFor(block.runs, indent)
      const { lines, gaveUp } = set
      for (; at < lines.length; at++) {
        const place = { block: n, line: at, set }
        if (!fresh() && turnsPage(at, lines.length) && turn(place)) return place
        const line = lines[at]!
        const shift = at === 0 ? indent : 0
        const gap = gapOf(type, line, width - shift, size, justified)
        const story = { paragraph: block.runs, justified, width: width - shift, gaveUp }
        put({ kind: 'text', line, x: blockLeft() + shift, y, sz: size, gap, story })
        y -= leading
      }
      if (loose) y -= 0.6 * leading
    }
    return null
  }

  /** The text of an opening page stands on the same lines as that of every other page. */
  const onGrid = (at: number) => firstLine - Math.round((firstLine - at) / leading) * leading

  /** A chapter's first page down to where its text begins. */
  function opening({ label, art }: PreparedBook['chapters'][number]) {
    newPage('opening')
    const sz = (large ? 1.35 : 1.6) * size
    let at = top - (large ? 0.1 : 0.16) * h
    if (art) {
      const scale = Math.min(width / art.w, (0.34 * h) / art.h)
      const [w, tall] = [art.w * scale, art.h * scale]
      const bottomEdge = top - 6 - tall
      put({ kind: 'picture', picture: art.picture, x: blockLeft() + (width - w) / 2, y: bottomEdge, w, h: tall })
      at = bottomEdge - 2.4 * size
    }
    for (const line of headLines(type, plainRun(label), sz, 0.9 * width)) {
      if (at < floor) {
        newPage('body')
        at = top - sz
      }
      centre(line, sz, at)
      at -= 1.25 * sz
    }
    y = onGrid(at - 1.8 * leading)
  }

  /** How many lines apart a left-hand page and the page beside it end. */
  function apart(page: number) {
    const foot = (at: number) => pages[at]!.marks.reduce((low, mark) => Math.min(low, mark.y), h)
    return Math.round(Math.abs(foot(page + 1) - foot(page)) / leading)
  }

  /** Sets a chapter, two facing pages at a time, so that both end on the same line where that can be had. */
  function chapter(one: PreparedBook['chapters'][number]) {
    const start = pages.length
    const go = (from: Place | null, limit: number) => {
      if (from) newPage('body')
      else opening(one)
      return fill(one.blocks, from ?? { block: 0, line: 0 }, limit)
    }
    for (let from: Place | null = null; ; ) {
      const page = pages.length
      const facing = !screen && page % 2 === 1
      const here: Place | null = from
      const set = ([left, right]: readonly [number, number]): Place | null => {
        pages.length = page
        held.set(page, left).set(page + 1, right)
        return go(here, page + (facing ? 2 : 1))
      }
      begins.set(page, here)
      let best: readonly [number, number] = [0, 0]
      let next = set(best)
      let least = facing && next ? apart(page) : 0
      for (const shorter of least ? SHORTER : []) {
        next = set(shorter)
        if (apart(page) >= least) continue
        least = apart(page)
        best = shorter
        if (!least) break
      }
      if (least) next = set(best)
      if (!next) break
      from = next
    }
    const before = pages.length - 2
    const lines = pages.at(-1)!.marks.length
    if (lines >= LAST_PAGE || before < start || !begins.has(before)) return
    held.set(before, (held.get(before) ?? 0) + LAST_PAGE - lines)
    pages.length = before
    go(begins.get(before) ?? null, Number.POSITIVE_INFINITY)
  }

  function aboutPage(bio: Block[]) {
    if (!bio.length) return
    newPage('opening')
    const sz = (large ? 1.35 : 1.6) * size
    const at = top - 0.16 * h
    centred(headLines(type, plainRun('About the author'), sz, width), sz, at, 1.25 * sz)
    y = at - 1.25 * sz - 1.8 * leading
    const words = bio.filter(block => block.type === 'p')
    fill(words, { block: 0, line: 0 }, Number.POSITIVE_INFINITY, true)
  }

  return { chapter, aboutPage }
}
