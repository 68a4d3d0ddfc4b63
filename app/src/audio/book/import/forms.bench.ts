// Whether books come in with the chapters and titles that their authors would name, from every kind of file authors bring:
// once for the audiobook and once for Publishing. There a paragraph is amiss when it doesn't begin where its author began it,
// or with another sign: two speeches in one, a sentence in two, "- Hola" without its dash.
// Of a novel a dedication may be left out. Where a word of another book's story is, the bench says so, and fails.
//
//   npm run bench -- forms FOLDER          a row for each form; the novels lend their prose
//   npm run bench -- forms FOLDER PDF      only plans or forms with that in their name

import { count, isLong, showCounts, wanted } from '../../../../test/figures.ts'
import { novelsAsked, paragraphsOf } from '../../../../test/novels.ts'
import { CONTENTS, closePaper, FORMS, type Form, type Line } from './forms.fixture.ts'
import novelPlans from './plans/novels.json'
import otherPlans from './plans/other-books.json'
import typedPlans from './plans/typed.json'
import { readBook } from './read-file.ts'
import type { ImportResult } from './result.ts'

interface Plan {
  name: string
  language: string
  /** Only their look tells its headings, so it is never typed. */
  isStyled?: boolean
  /** It is only typed. */
  isTyped?: boolean
  /** What stands at the foot of each page, as "- # -", in mid-sentence too. */
  pages?: string
  /**
   * A number stands for so many letters of prose, and the first line is the book's title. "# " and "## " mark headings of two
   * levels, "#+ " one that begins no new page, "### " a motto in larger type under a heading. "\n" goes on in a new line.
   */
  lines: (string | number)[]
  /** "|" stands between two right names, "=" before one that is right to the letter only, "?" before one that may lack. */
  chapters: string[]
}
type Read = Pick<ImportResult, 'title' | 'author' | 'chapters' | 'leftOut'>

const novels = await novelsAsked()
const proseIn = new Map<string, string[]>()
/** Without a novel in its language a plan borrows the first one's words. */
function proseOf(language: string) {
  const prose =
    proseIn.get(language) ??
    paragraphsOf(novels.find(novel => novel.language === language) ?? novels[0])
      .filter(text => text.length > 60 && /^[^\p{Ll}].*[.!?…”»"。」]$/u.test(text))
      .slice(30)
  proseIn.set(language, prose)
  return prose
}

const PAGE = 1800
function withPages(lines: Line[], foot: string) {
  let [page, letters] = [1, 0]
  return lines.flatMap((line): Line[] => {
    letters += line.text.length
    if (letters < PAGE) return [line]
    const cut = Math.max(0, line.text.indexOf(' ', Math.max(0, line.text.length - (letters - PAGE))))
    letters = 0
    const texts = [line.text.slice(0, cut), foot.replace('#', `${page++}`), line.text.slice(cut).trimStart()]
    return texts.filter(Boolean).map(text => ({ text, level: null }))
  })
}

function written({ language, lines, pages }: Plan) {
  const prose = proseOf(language)
  let next = 5
  const all = lines.flatMap((line, n): Line[] => {
    if (typeof line === 'string') {
      const [, marks, plus, text] = /^(#*)(\+?) ?(.*)$/s.exec(line)!
      return [{ text, level: marks.length || (n ? null : 0), follows: !!plus }]
    }
    const told: Line[] = []
    for (let letters = 0; letters < line; letters += told.at(-1)!.text.length)
      told.push({ text: prose[next++ % prose.length], level: null })
    return told
  })
  return pages ? withPages(all, pages) : all
}

/** Chromium prints some Japanese letters as signs that only look the same. */
const sameSigns = (text: string) => text.normalize('NFKC')
const plain = (text: string) => (sameSigns(text.toLowerCase()).match(/[\p{L}\p{N}]+/gu) ?? []).join(' ')
/** "1. The Ferry" may go by its name alone. */
const isNamed = (title: string, wanted: string) =>
  wanted.split('|').some(name => {
    if (name.startsWith('=')) return title === name.slice(1)
    return [plain(name), plain(name).replace(/^(?:\d+|[ivx]+) (?=.)/, '')].includes(plain(title))
  })
function areNamed(titles: string[], [first, ...others]: string[]): boolean {
  if (first === undefined) return !titles.length
  const isThere = titles.length > 0 && isNamed(titles[0], first.replace(/^\?/, ''))
  return (isThere && areNamed(titles.slice(1), others)) || (first.startsWith('?') && areNamed(titles, others))
}

/** Japanese has no blanks between words, so each of its letters counts, but not the signs that may be printed as others. */
const wordsIn = (text: string) => plain(text).match(/[\p{sc=Hira}\p{sc=Kana}]|(?:(?!\p{sc=Han})[\p{L}\p{N}])+/gu) ?? []
function wordsLost(lines: Line[], book: Read, isPublishing: boolean) {
  const there = new Map<string, number>()
  const parts = [...book.chapters, ...(book.leftOut ?? [])].map(({ title, text }) => `${title}\n${text}`)
  for (const word of wordsIn([book.title, book.author, ...parts].join('\n')))
    there.set(word, (there.get(word) ?? 0) + 1)
  // For the audiobook the halves of cut words are joined later, before its author sees them.
  const isInHalves = (word: string) => new RegExp([...word].join('(?:-\\s+)?'), 'iu').test(parts.join('\n'))
  return wordsIn(lines.map(({ text }) => text).join('\n')).filter(word => {
    const left = there.get(word) ?? 0
    if (left) there.set(word, left - 1)
    return !left && !/^(?:\d+|[ivx]+)$/.test(word) && (isPublishing || !isInHalves(word))
  })
}

/**
 * The words of a story that no chapter has. It stands behind its title page, and ends where a text may lack: "?About the Poet",
 * whose words are none of its own.
 */
function wordsLeftOut(lines: Line[], { chapters }: Plan, book: Read, isWhole: boolean) {
  const mayLack = (name: string) => chapters.includes(`?${name}`)
  const end = lines.findIndex(({ text, level }) => level === 1 && mayLack(text))
  const story = lines.slice(2, end < 0 ? lines.length : end)
  const read = book.chapters.filter(({ title }) => !mayLack(title))
  return wordsLost(story, { title: '', author: '', chapters: read }, isWhole)
}

const startOf = (text: string) =>
  sameSigns(text)
    .replace(/(?<=[-–—])[-–—]+|[\s*_]+/g, '')
    .replace(/[–—]/g, '-')
    .slice(0, 24)
/** Paragraphs that don't begin where their author began them, or with another sign, and what begins elsewhere. */
function paragraphsAmiss(lines: Line[], { chapters }: Read, isPrinted: boolean) {
  // Within a paragraph a PDF goes on in new lines.
  const end = isPrinted ? /\n\s*\n/ : /\n+/
  // The title page and a typed list of contents are read otherwise.
  const first = lines.findIndex(({ level }) => level === 1)
  const told = lines.filter(({ level, text }, n) => n >= Math.max(2, first) && level === null && /\p{L}{3}/u.test(text))
  const given = new Set(told.map(({ text }) => startOf(text)))
  const read = new Set(chapters.flatMap(({ text }) => text.split(end).map(startOf)))
  const named = new Set(lines.flatMap(({ text }) => text.split('\n').map(startOf)))
  const isElsewhere = (start: string) => /\p{L}/u.test(start) && !given.has(start) && !named.has(start)
  return [...[...given].filter(start => !read.has(start)), ...[...read].filter(isElsewhere)]
}

const canBeListed = ({ lines, language }: Plan) =>
  !lines.includes(CONTENTS[language]) && lines.some(line => /^# /.test(`${line}`))
function plansFor(name: string, isStyled: boolean, plans: Plan[]) {
  const fit = plans.filter(plan => !plan[isStyled ? 'isTyped' : 'isStyled'])
  // There is but one way to set a name in the middle.
  if (name.includes('by hand')) return fit.filter(({ lines }) => !lines.some(line => /^##/.test(`${line}`)))
  if (!name.includes('contents')) return fit
  // By turns, as printing takes the time.
  return fit.filter((plan, n) => canBeListed(plan) && name.includes(n % 2 ? 'gap' : 'dots'))
}

const WAYS = { Audio: {}, Publishing: { keepShort: true, marks: true } }
const unread = (error: unknown): Read => ({ title: '', author: '', chapters: [{ title: String(error), text: '' }] })
async function tryForm(kind: string, name: string, [ending, isStyled, make]: Form, plans: Plan[]) {
  const files = plansFor(name, isStyled, plans)
    .filter(plan => `${kind}, ${name}, ${plan.name}`.includes(wanted))
    .map(plan => ({ plan, lines: written(plan) }))
    .map(file => ({ ...file, made: make(file.lines, file.plan.language) }))
  for (const { plan, lines, made } of files)
    for (const [way, options] of Object.entries(WAYS)) {
      const book: Read = await readBook((await made).slice(), `book.${ending}`, options).catch(unread)
      const titles = book.chapters.map(({ title }) => title)
      const right = +areNamed(titles, plan.chapters)
      const lost = wordsLost(lines, book, way === 'Publishing')
      const amiss = way === 'Publishing' ? paragraphsAmiss(lines, book, ending === 'pdf') : []
      // Only print cuts words in halves.
      const isWhole = way === 'Publishing' || ending !== 'pdf'
      const leftOut = kind === 'other books' ? wordsLeftOut(lines, plan, book, isWhole) : []
      const counts = { files: 1, right, 'words lost': lost.length, 'left out': leftOut.length }
      count([kind, `${kind}, ${name}`], { ...counts, 'paragraphs amiss': amiss.length })
      if (leftOut.length) {
        process.exitCode = 1
        console.log(`${plan.name} (${name}, ${way}) is without: ${leftOut.slice(0, 20).join(' ')}`)
      }
      if (!isLong || (right && !lost.length && !amiss.length)) continue
      console.log(`${plan.language} ${plan.name} (${name}, ${way}): ${titles.join(' | ')}`)
      console.log(`   lost: ${lost.join(' ')}\n   amiss: ${amiss.join(' / ')}`)
    }
}

const KINDS: Record<string, Plan[]> = { novels: novelPlans, 'other books': otherPlans, typed: typedPlans }
for (const [kind, plans] of Object.entries(KINDS))
  for (const [name, form] of Object.entries(FORMS))
    if (kind !== 'typed' || form[0] === 'txt') await tryForm(kind, name, form, plans)
await closePaper()
showCounts()
