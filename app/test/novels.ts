// Whole novels for benches, in any form that the suite reads: `npm run bench -- chapters FOLDER`. With -v each bench tells
// every thing that went wrong; another word names what it is to look at alone.

import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { basename, join } from 'node:path'
import { readBook } from '../src/audio/book/import/read-file.ts'
import { messageOf } from '../src/common/errors.ts'
import { bookLanguage } from '../src/common/language/book-language.ts'
import { asked } from './figures.ts'

export interface Novel {
  title: string
  author: string
  language: string
  /** `isCounted`: a heading has a number, or a word such as "Kapitel". */
  sections: { heads: string[]; paragraphs: string[]; isChapter: boolean; isCounted: boolean }[]
}

const BOOK = /\.(?:te?xt|md|markdown|x?html?|docx|epub|pdf|rtf|fb2)$/i
const filesIn = (folder: string) => readdirSync(folder).map(name => join(folder, name))
const given = asked.filter(existsSync).flatMap(path => (statSync(path).isDirectory() ? filesIn(path) : path))
export const files = given.filter(name => BOOK.test(name)).sort()

/** As the suite reads it for Write. */
export async function readNovel(file: string, bytes: Uint8Array = readFileSync(file)) {
  const { title, author, chapters } = await readBook(bytes, basename(file), { keepShort: true, marks: true })
  return { name: basename(file), title, author, chapters: chapters.map(({ title, text }) => ({ title, text })) }
}

const SIGNS: Record<string, string> = { lt: '<', gt: '>', quot: '"', '#x27': "'", amp: '&' }
const signed = (text: string) => text.replace(/&(lt|gt|quot|#x27|amp);/g, (_, name) => SIGNS[name])
const plain = (text: string) => signed(text).replace(/\s+/g, ' ').trim()
const linesIn = (text: string, tag: string) =>
  Array.from(text.matchAll(new RegExp(`<${tag}>(.*?)</${tag}>`, 'gs')), ([, line]) => plain(line)).filter(Boolean)

/**
 * A web page whose sections say which of them are chapters, as <section class="chapter"> or "chapter counted", is taken at its
 * word, with the headings as they were printed. Of other files they are what the suite makes of them.
 */
async function read(file: string): Promise<Novel> {
  const page = /\.html?$/.test(file) ? readFileSync(file, 'utf8') : ''
  if (page.includes('<section class="chapter')) {
    const sections = Array.from(
      page.matchAll(/<section(?: class="([^"]*)")?>(.*?)<\/section>/gs),
      ([, kinds = '', text]) => ({
        ...{ heads: linesIn(text, 'h2'), paragraphs: linesIn(text, 'p') },
        ...{ isChapter: kinds.includes('chapter'), isCounted: kinds.includes('counted') },
      }),
    )
    const [, author = ''] = /name="author" content="([^"]*)"/.exec(page) ?? []
    const [, language = ''] = /lang="(\w+)"/.exec(page) ?? []
    return { title: linesIn(page, 'h1')[0] ?? '', author: plain(author), language, sections }
  }
  const { title, author, chapters } = await readNovel(file)
  const sections = chapters.map(({ title, text }) => {
    const paragraphs = text.split(/\n+/).map(plain).filter(Boolean)
    return { heads: title ? [title] : [], paragraphs, isChapter: true, isCounted: false }
  })
  return { title, author, language: bookLanguage(chapters.map(({ text }) => text)), sections }
}

/** Without any the bench says what it wants, and ends. */
export async function novelsAsked() {
  if (!files.length) {
    console.log('This wants novels, as web pages, texts or e-books: name their folder behind the name of the bench.')
    process.exit()
  }
  const novels: Novel[] = []
  for (const file of files)
    await read(file).then(
      novel => novels.push(novel),
      error => console.log(`(without ${basename(file)}: ${messageOf(error)})`),
    )
  return novels
}

export const paragraphsOf = ({ sections }: Novel) => sections.flatMap(({ paragraphs }) => paragraphs)
