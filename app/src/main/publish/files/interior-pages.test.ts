/*
 * Lays out whole books with the real typeface and checks the finished pages by the positions of
 * their marks. The typeface is loaded once into the shared `type` before the tests run, and
 * `pagesOf` reads it at each call, so it can't be called while tests are still being declared.
 */
import { beforeAll, expect, test } from 'vitest'
import type { BookObject } from '../../../common/records/book-object.ts'
import { novel } from './books.fixture.ts'
import { loadFace } from './face.ts'
import { hyphenator } from './hyphenate.ts'
import { layOut } from './interior-pages.ts'
import type { Type } from './lines.ts'
import { prepare } from './prepare.ts'
import { geometry, type Page, type Setup } from './sheet.ts'
import { textChapters } from './text.ts'

let type: Type
beforeAll(async () => {
  type = {
    face: await loadFace(),
    hyphenate: hyphenator('en'),
    sparing: false,
    upper: text => text.toUpperCase(),
  }
})

/**
 * In points, 72 to the inch: 432 by 648 is the 6 × 9 page that the last test names.
 */
const SETUP: Setup = {
  w: 432,
  h: 648,
  size: 11,
  large: false,
  young: false,
  recto: false,
  screen: false,
  greedy: false,
  breakRoom: 4,
  onChapter() {},
}
const pagesOf = (book: BookObject, setup: Partial<Setup> = {}) =>
  layOut(
    type,
    prepare(book, textChapters(book), text => type.face.clean('regular', text)),
    { ...SETUP, ...setup },
    0.5,
  )

test('facing pages end together, or a line apart where nothing else is to be had', () => {
  const pages = pagesOf(novel(40_000, 12))
  const { leading } = geometry(SETUP, 0.5)
  const foot = (page: Page) => Math.min(...page.marks.map(mark => mark.y))
  const apart: number[] = []
  // Index 0 is page 1, so pairs start at index 1: pages 2 and 3, then 4 and 5.
  for (let left = 1; left + 2 < pages.length; left += 2) {
    const [page, facing, next] = pages.slice(left, left + 3)
    // With a body page after the pair, neither of the two is the last of its chapter, which may
    // end short.
    if (page!.kind === 'front' || facing!.kind !== 'body' || next!.kind !== 'body') continue
    apart.push(Math.round(Math.abs(foot(page!) - foot(facing!)) / leading))
  }
  // Too few pairs would prove nothing: the maximum of an empty list is -Infinity and would pass.
  expect(apart.length).toBeGreaterThan(20)
  expect(Math.max(...apart)).toBeLessThanOrEqual(1)
  expect(apart.filter(lines => lines === 0).length / apart.length).toBeGreaterThan(0.7)
})

test.each<[string, Partial<Setup>]>([
  ['5 × 8', { w: 360, h: 576, size: 10.5 }],
  ['large print', { size: 16, large: true }],
  ['for a screen', { screen: true }],
])('a chapter’s last page holds three lines at least: %s', (_, setup) => {
  const pages = pagesOf({ ...novel(90_000, 60), bio: '' }, setup)
  // Past the end of the book `kind` is undefined, so a body page that closes the book counts too.
  const last = pages.filter(({ kind }, at) => kind === 'body' && pages[at + 1]?.kind !== 'body')
  expect(last.length).toBeGreaterThan(40)
  expect(Math.min(...last.map(({ marks }) => marks.length))).toBeGreaterThanOrEqual(3)
})

test.each<[string, Partial<Setup>]>([
  ['6 × 9', {}],
  ['a small page in large print', { w: 288, h: 432, size: 16, large: true }],
])('nothing that a record can hold runs off its page: %s', (_, setup) => {
  // `length` counts characters, not words: a text of 700 is cut down to it.
  const words = (length: number) => 'Extraordinary barometers of Carrow '.repeat(20).slice(0, length)
  // 305 characters without a space, far wider than a line, so it has to be broken inside.
  const scream = `A${'a'.repeat(300)}rgh!`
  const pages = pagesOf(
    {
      title: words(200),
      subtitle: words(240),
      author: words(120),
      publisher: words(120),
      copyright: Array.from({ length: 6 }, () => words(200)).join('\n\n'),
      dedication: 'For you\n'.repeat(75),
      bio: scream,
      chapters: [{ title: scream, text: `${scream} said nobody.\n\n“*${scream}*” said somebody.` }],
    },
    setup,
  )
  // Merged as in `pagesOf`, so the limits follow the page in use: on 432 by 648, y stays between
  // 30 and 618.
  const { w, h } = { ...SETUP, ...setup }
  for (const [at, { marks }] of pages.entries()) {
    for (const mark of marks) {
      if (mark.kind !== 'text') continue
      const told = `page ${at + 1}: ${mark.line.words[0]?.pieces[0]?.t}`
      expect(mark.y, told).toBeGreaterThan(30)
      expect(mark.y, told).toBeLessThan(h - 30)
      expect(mark.x, told).toBeGreaterThan(10)
      expect(mark.x + mark.line.w, told).toBeLessThan(w - 10)
    }
  }
  // Heights that never rise from mark to mark show that title, subtitle, author and publisher keep
  // their order down the page.
  const front = pages[0]!.marks.map(mark => mark.y)
  expect(front).toEqual([...front].sort((a, b) => b - a))
})
