// Whether the book check saves exactly what was accepted, into chapters that their author has written in meanwhile.
//
//   npm run bench -- saves FOLDER        with -v each chapter that went wrong
//   npm run bench -- saves FOLDER de     only German ones
//
// Chapters of real novels get slips and a paragraph that stands twice. Some of what is found in them is accepted, now and then
// in the author's own words; then they write sentences and paragraphs, change words, take something out, and save. A passage
// is lost when no copy is left of what stood twice, or when words that they wrote meanwhile are gone.

import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { below, chance, count, isLong, pick, seed, showCounts, wanted } from '../../../test/figures.ts'
import { novelsAsked, paragraphsOf } from '../../../test/novels.ts'
import { bookCheckForTest } from './book-check.fixture.ts'
import type { BookFinding, ShownFinding } from './types.ts'

type Edit = { from: number; to: number; put: string }

/** How many books; new paragraphs are only written in English ones. */
const LANGUAGES = { en: 16, de: 4, fr: 4 }
const ROUNDS = 3

function chapterOf(novel: string[]) {
  const from = below(novel.length - 20)
  const [twice, ...others] = novel.slice(from, from + 10 + below(10))
  const slips = others.map(text =>
    chance() < 0.4 ? text.replace(/ (\p{Ll}{2,3}) /u, ' $1 $1 ').replace(', ', ' , ') : text,
  )
  const at = below(9)
  slips.splice(at, 0, twice)
  slips.splice(at + below(3), 0, twice)
  return { twice, text: slips.join('\n\n') }
}

/** What the author writes, each in a place of its own. */
function written(text: string, twice: string) {
  const edits: Edit[] = []
  for (let n = below(8); n > 0; n--) {
    const sentence = pick<RegExpExecArray | undefined>([...text.matchAll(/(?<=[.!?] )\p{Lu}[^.!?\n]{10,200}[.!?] /gu)])
    if (!sentence) break
    const from = sentence.index
    const end = text.indexOf('\n', from)
    const copy = text.lastIndexOf(twice)
    const word = `Author${below(1e6)}`
    const edit = pick([
      { from, to: from, put: `${word} wrote this. ` },
      { from, to: from + sentence[0].length, put: '' },
      { from, to: text.indexOf(' ', from), put: word },
      { from: end, to: end, put: `\n\n${word} wrote a new paragraph.` },
      { from: copy, to: copy + twice.length, put: '' },
    ])
    if (edit.from >= 0 && edits.every(({ from, to }) => edit.to < from || edit.from > to)) edits.push(edit)
  }
  return edits
}

function editOf({ kind, at, quote, fix, cut }: BookFinding): Edit {
  const end = at + quote.length
  if (kind === 'grow' && fix.startsWith(quote)) return { from: end, to: end, put: fix.slice(quote.length) }
  return { from: at, to: end, put: cut ? ' ' : fix }
}

/** The text with edits of any order. What stands inside a longer one goes with it. */
function laid(text: string, edits: Edit[]) {
  const isIn = (one: Edit, other: Edit) =>
    other.from <= one.from && one.to <= other.to && other.from < one.to && one.from < other.to
  return edits
    .filter((edit, n) => !edits.some((other, m) => n !== m && isIn(edit, other) && (n > m || !isIn(other, edit))))
    .sort((one, other) => other.from - one.from || other.to - one.to)
    .reduce((now, { from, to, put }) => now.slice(0, from) + put + now.slice(to), text)
}

async function save(language: string, novel: string[]) {
  const chapters = Array.from({ length: 3 }, () => chapterOf(novel))
  const { ok, read, addBook, end, ctx } = bookCheckForTest()
  const { id, book, texts } = addBook(chapters.map(({ text }, n) => [`Chapter ${n + 1}`, text]))
  const findings = async () => (await ok('bookcheck.state', id)).findings as ShownFinding[]
  await ok('bookcheck.run', id)
  await ok('bookcheck.goal', id, 30_000)
  await read(id)
  for (let round = 0; round < ROUNDS; round++) {
    if (round) await ok('bookcheck.run', id)
    for (const { id: one, kind, chapter, quote, fix, cut, title, verdict } of await findings()) {
      // In one of two equal passages a change might as well go into the other.
      const canBeTold = cut || (fix && !chapters[chapter].twice.includes(quote))
      if (title || verdict || !canBeTold || (kind !== 'grow' && chance() < 0.5)) continue
      const own = fix && chance() < 0.5 ? [{ fix: kind === 'grow' ? `Mine. ${fix}` : 'Mine' }] : []
      await ok('bookcheck.decide', id, one, 'yes', ...own)
    }
    const accepted = (await findings()).filter(({ verdict }) => verdict === 'yes')
    const before = texts()
    const edits = before.map((text, n) => written(text, chapters[n].twice))
    for (const [n, text] of before.entries()) book.chapters[n].content = laid(text, edits[n])
    const now = texts()
    const { saved } = await ok('bookcheck.save', id)
    count([language], { saves: 1, 'changes put in': saved, 'chapters not as accepted': 0, 'lost a passage': 0 })
    const folder = join(ctx.USER_DATA, 'book-check')
    const file = readdirSync(folder).find(name => name.endsWith('.json'))!
    const { applied } = JSON.parse(readFileSync(join(folder, file), 'utf8'))
    for (const [n, { twice }] of chapters.entries()) {
      const after = texts()[n]
      const done = accepted.filter(({ id, chapter }) => chapter === n && applied.includes(id))
      const copies = done.filter(({ quote }) => twice.includes(quote) && before[n].split(quote).length > 2)
      // Of two equal passages either may go, and the one that stays may have been written in.
      const isGone = (text: string) => ![text.slice(0, 40), text.slice(-40)].some(end => after.includes(end))
      const kept = [...edits[n].map(({ put }) => put.trim()), ...copies.map(({ quote }) => quote)]
      const lost = kept.find(text => now[n].includes(text) && isGone(text))
      const withoutCopies = (text: string) => copies.reduce((left, { quote }) => left.replaceAll(quote, ''), text)
      const both = [laid(before[n], [...edits[n], ...done.map(editOf)]), after]
      const [want, got] = both.map(text => withoutCopies(text).match(/\S+/g)?.join(' ') ?? '')
      const isWrittenIn = copies.some(({ at, quote }) =>
        edits[n].some(({ from, to }) => from < at + quote.length && at < to),
      )
      const isWrong = !lost && want !== got && !isWrittenIn
      count([language], { 'chapters not as accepted': +isWrong, 'lost a passage': +!!lost })
      const at = Math.max(0, [...want].findIndex((letter, at) => letter !== got[at]) - 50)
      if (isLong && lost) console.log(`lost: ${lost}`)
      if (isLong && isWrong) console.log(`${got.slice(at, at + 150)}\n  for ${want.slice(at, at + 150)}`)
    }
  }
  await end()
}

const novels = await novelsAsked()
for (const [language, books] of Object.entries(LANGUAGES).filter(([name]) => name.startsWith(wanted))) {
  const own = novels.filter(novel => novel.language === language).map(paragraphsOf)
  for (let n = 1; n <= books && own.length; n++) {
    seed(n * 1_000_003 + Number.parseInt(language, 36))
    await save(language, pick(own))
  }
}
showCounts()
