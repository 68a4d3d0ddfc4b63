// A book's lines as the files that authors bring: typed, from a word processor, as an e-book, and printed in several ways.

import { createRequire } from 'node:module'
import { strToU8, zipSync } from 'fflate'
import type { Page } from 'playwright-core'
import { launchBrowser } from '../../../../test/browser.ts'
import { escapeXml } from '../../../common/text.ts'
import { findChromium } from '../../../desktop/chromium/browser.ts'

export interface Line {
  text: string
  /** 0 is the book's title, 1 a chapter, 2 what stands under it, 3 a motto, and null a paragraph. */
  level: number | null
  /** It begins no new page. */
  follows?: boolean
}

const inOneLine = (text: string) => text.replaceAll('\n', ' ')
const namesIn = (lines: Line[]) => lines.flatMap(({ text, level }) => (level === 1 ? inOneLine(text) : []))
const asText = (lines: Line[], between: string) => strToU8(lines.map(({ text }) => text).join(between))
const inMarkdown = ({ text, level }: Line): Line => {
  const marks = level === null || level > 2 ? '' : `${'#'.repeat(level + 1)} `
  return { text: marks + inOneLine(text), level }
}
const zipped = (files: Record<string, string>) =>
  zipSync(Object.fromEntries(Object.entries(files).map(([name, text]) => [name, strToU8(text)])))

const WORD = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
const STYLES = ['Title', 'heading 1', 'heading 2', 'Normal'].map(
  (name, n) => `<w:style w:type="paragraph" w:styleId="S${n}"><w:name w:val="${name}"/></w:style>`,
)
const list = (n: number, kind: string, sign: string) =>
  `<w:abstractNum w:abstractNumId="${n}"><w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val="${kind}"/><w:lvlText w:val="${sign}"/></w:lvl></w:abstractNum>`
const USES = [1, 2].map(n => `<w:num w:numId="${n}"><w:abstractNumId w:val="${n}"/></w:num>`).join('')
/** The parts that say something; the reader knows where they lie. */
const wordFile = (paragraphs: string[]) =>
  zipped({
    'word/document.xml': `<w:document ${WORD}><w:body>${paragraphs.join('')}</w:body></w:document>`,
    'word/styles.xml': `<w:styles ${WORD}>${STYLES.join('')}</w:styles>`,
    'word/numbering.xml': `<w:numbering ${WORD}>${list(1, 'bullet', '-')}${list(2, 'decimal', '%1.')}${USES}</w:numbering>`,
  })
function inWord(text: string, settings = '') {
  const lines = text.split('\n').map(line => `<w:t xml:space="preserve">${escapeXml(line)}</w:t>`)
  return `<w:p><w:pPr>${settings}</w:pPr><w:r>${lines.join('<w:br/>')}</w:r></w:p>`
}
const withStyles = ({ text, level }: Line) => inWord(text, level === null ? '' : `<w:pStyle w:val="S${level}"/>`)

const DASH = /^[-–—]\s*(?=\S)/
const NUMBER = /^\d+\. (?=\S)/
const MIDDLE = '<w:jc w:val="center"/>'
const INITIAL =
  '<w:keepNext/><w:framePr w:dropCap="drop" w:lines="3" w:wrap="around" w:vAnchor="text" w:hAnchor="text"/>'
/**
 * As Word leaves what is typed by hand: no styles, and names in the middle between empty lines. It makes items of lists of
 * speech that begins with a dash and of names with a number; or each chapter's first letter is let down over three lines.
 */
const byHand = (own?: 'lists' | 'initials') => (lines: Line[]) => {
  const item = (list: number) => `<w:numPr><w:ilvl w:val="0"/><w:numId w:val="${list}"/></w:numPr>`
  const paragraphs = lines.flatMap(({ text, level }, n) => {
    const mark = level === null ? DASH : NUMBER
    const isItem = own === 'lists' && mark.test(text)
    const words = isItem ? text.replace(mark, '') : text
    if (level !== null) return ['<w:p/>', inWord(words, (isItem ? item(2) : '') + MIDDLE), '<w:p/>']
    const isFirst = own === 'initials' && lines[n - 1]?.level === 1 && /^\p{L}\p{Ll}/u.test(text)
    return isFirst ? [inWord(text[0], INITIAL), inWord(text.slice(1))] : inWord(words, isItem ? item(1) : '')
  })
  return wordFile(paragraphs)
}

const HEADS = ['h1', 'h2', 'h3', 'p class="motto"']
function tagged(lines: Line[], tags = HEADS) {
  const markup = lines.map(({ text, level, follows }) => {
    const tag = tags[level ?? tags.length] ?? 'p'
    const words = escapeXml(text).replaceAll('\n', '<br/>')
    return `<${tag}${follows ? ' style="break-before: auto"' : ''}>${words}</${tag.split(' ')[0]}>`
  })
  return markup.join('\n')
}

const chaptersIn = (lines: Line[]) => lines.flatMap(({ level }, n) => (level === 1 ? n : []))
/** With a list of contents, and a file for its title page and each chapter. */
function asBook(lines: Line[], language: string, starts = [0, ...chaptersIn(lines)]) {
  const first = starts[1] ? 'titlepage' : 'book'
  const pages = starts.map((start, n) => {
    const own = lines.slice(start, starts[n + 1])
    return { name: `${n || first}.xhtml`, title: escapeXml(inOneLine(own[0].text)), body: tagged(own) }
  })
  const item = (name: string, more = '') =>
    `<item id="i${name}" href="${name}" media-type="application/xhtml+xml"${more}/>`
  const sheet = (title: string, body: string) =>
    `<html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops"><head><title>${title}</title></head><body>${body}</body></html>`
  const links = pages.map(({ name, title }) => `<li><a href="${name}">${title}</a></li>`).join('')
  const about = `<dc:title>${pages[0].title}</dc:title><dc:language>${language}</dc:language>`
  return zipped({
    'META-INF/container.xml': '<container><rootfiles><rootfile full-path="book.opf"/></rootfiles></container>',
    'book.opf': `<package xmlns="http://www.idpf.org/2007/opf" version="3.0"><metadata xmlns:dc="http://purl.org/dc/elements/1.1/">${about}</metadata>
      <manifest>${item('nav.xhtml', ' properties="nav"')}${pages.map(({ name }) => item(name)).join('')}</manifest>
      <spine>${pages.map(({ name }) => `<itemref idref="i${name}"/>`).join('')}</spine></package>`,
    'nav.xhtml': sheet(pages[0].title, `<nav epub:type="toc"><ol>${links}</ol></nav>`),
    ...Object.fromEntries(pages.map(({ name, title, body }) => [name, sheet(title, body)])),
  })
}

const LOOK = `body { font: 10.5pt/1.3 serif } p { margin: 0; text-indent: 1.5em } h1, h2, h3, .chapter { text-align: center }
  h2, .chapter { break-before: page } .chapter, .scene { margin: 3em 0 2em; text-indent: 0 } .motto { font-size: 13pt }
  .row { display: flex; width: 4.1in; justify-content: space-between; align-items: end; text-indent: 0 }`
const asPage = (lines: Line[], language: string, more = '', tags?: string[]) =>
  `<!DOCTYPE html><html lang="${language}"><head><meta charset="utf-8"><title>${escapeXml(lines[0].text)}</title><style>${LOOK}${more}</style></head><body>${tagged(lines, tags)}`

let paper: Promise<Page> | undefined
const openPaper = async () => (await launchBrowser({ executablePath: findChromium() })).newPage()
export const closePaper = async () => (await paper)?.context().browser()?.close()

let last: Promise<unknown> = Promise.resolve()
/** In their turn, while those before are read. Without a look the page says itself how it is set. */
function printed(markup: string, look: object = { preferCSSPageSize: true }) {
  const made = last.then(async () => {
    const page = await (paper ??= openPaper())
    await page.setContent(markup)
    return new Uint8Array(await page.pdf(look))
  })
  last = made
  return made
}
const SIZE = { width: '5.5in', height: '8.5in', margin: { top: '.8in', bottom: '.8in', left: '.7in', right: '.7in' } }
const FOOT = '<p style="font-size:8px;width:100%;text-align:center"><span class="pageNumber"></span></p>'
const asPrint = (markup: string) =>
  printed(markup, { ...SIZE, displayHeaderFooter: true, headerTemplate: '<i></i>', footerTemplate: FOOT })

export const CONTENTS: Record<string, string> = {
  ...{ de: 'Inhalt', en: 'Contents', es: 'Índice', fr: 'Table des matières' },
  ...{ it: 'Indice', ja: '目次', pl: 'Spis treści', sv: 'Innehåll' },
}
/** With a list of contents before the first chapter, as a word processor sets it: its pages stand behind dots or a gap. */
const listed = (dot: string) => (lines: Line[], language: string) => {
  const rows = namesIn(lines).map(
    (name, n) => `<p class="row"><span>${escapeXml(name)}${dot && ' <i></i>'}</span><span>${5 + 17 * n}</span></p>`,
  )
  const fill = `for (const dots of document.querySelectorAll('i')) {
    const row = dots.closest('p'), height = row.offsetHeight
    while (row.offsetHeight === height) dots.append('${dot}')
    dots.lastChild.remove()
  }`
  const list = `<h2>${CONTENTS[language]}</h2>${rows.join('')}<script>${fill}</script>`
  return asPrint(asPage(lines, language).replace('<h2', `${list}<h2`))
}

const SHEET = 'size: 5.5in 8.5in; margin: .8in .7in; @bottom-center { content: counter(page) }'
const need = createRequire(import.meta.url)
/** As a printer sets a book: words cut at the lines' ends, and the page's number in the text's own layer. */
function asSet(lines: Line[], language: string) {
  const { hyphenateSync } = language === 'ja' ? { hyphenateSync: String } : need(`hyphen/${language}`)
  const cut = (text: string) => text.replace(/\p{L}{6,}/gu, word => hyphenateSync(word))
  const set = lines.map(({ text, level }) => ({ text: level === null ? cut(text) : text, level }))
  const look = `@page { ${SHEET} } p { text-align: justify; hyphens: manual; hyphenate-character: "-" }`
  return printed(asPage(set, language, look))
}

/** As a word processor prints it: each chapter's name over its pages, and space between paragraphs in place of an indent. */
function asRunning(lines: Line[], language: string) {
  const head = (name: string) => `@top-center { content: ${JSON.stringify(name)}; font: 10.5pt serif }`
  const look = namesIn(lines).map((name, n) => `@page c${n} { ${SHEET} ${head(name)} } .c${n} { page: c${n} }`)
  const more = `${look.join('\n')} p { text-indent: 0; margin: 0 0 8pt } h2 { break-before: auto }`
  const [start, ...chapters] = asPage(lines, language, more).split(/(?=<h2)/)
  const own = chapters.map((chapter, n) => `<section class="c${n}" style="break-before: page">${chapter}</section>`)
  return printed(start + own.join(''))
}

type Make = (lines: Line[], language: string) => Uint8Array | Promise<Uint8Array>
/** By their files' endings. Where nothing is styled, only its words tell a heading. */
export type Form = [ending: string, isStyled: boolean, make: Make]
const PLAIN = ['p', 'p class="chapter"', 'p class="scene"']
export const FORMS: Record<string, Form> = {
  'text with blank lines': ['txt', false, lines => asText(lines, '\n\n')],
  'pasted text': ['txt', false, lines => asText(lines, '\n')],
  Markdown: ['md', true, lines => asText(lines.map(inMarkdown), '\n\n')],
  'web page': ['html', true, (lines, language) => strToU8(asPage(lines, language))],
  'Word with styles': ['docx', true, lines => wordFile(lines.map(withStyles))],
  'Word, typed': ['docx', false, lines => wordFile(lines.map(({ text }) => inWord(text)))],
  'e-book': ['epub', true, asBook],
  'e-book in one file': ['epub', true, (lines, language) => asBook(lines, language, [0])],
  'PDF with larger headings': ['pdf', true, (lines, language) => asPrint(asPage(lines, language))],
  'PDF in one size': ['pdf', false, (lines, language) => asPrint(asPage(lines, language, '', PLAIN))],
  'PDF with contents and dots': ['pdf', true, listed('.')],
  'PDF with contents and a gap': ['pdf', true, listed('')],
  'PDF as a printer sets it': ['pdf', true, asSet],
  'Word by hand': ['docx', true, byHand()],
  'Word by hand with its own lists': ['docx', true, byHand('lists')],
  'Word by hand with initials': ['docx', true, byHand('initials')],
  'PDF with running titles': ['pdf', true, asRunning],
}
