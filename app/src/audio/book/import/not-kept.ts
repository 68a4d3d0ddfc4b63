// What a manuscript's file holds beside its words and can't bring along: the person is told, and adds it at the desk.

import { classesWhere } from './html/css-classes.ts'

/** The addresses of its pictures, an ornament that stands often only once; how many links lead out of it; its tables. */
export interface NotKept {
  pictures: Set<string>
  links: number
  tables: number
  /** Words are struck through in it, and in the book they are not. */
  struck: boolean
}

export const nothingLost = (): NotKept => ({ pictures: new Set(), links: 0, tables: 0, struck: false })

export const allNotKept = (found: readonly NotKept[]): NotKept => ({
  pictures: new Set(found.flatMap(({ pictures }) => [...pictures])),
  links: found.reduce((sum, { links }) => sum + links, 0),
  tables: found.reduce((sum, { tables }) => sum + tables, 0),
  struck: found.some(({ struck }) => struck),
})

/** Fewer cells only set words apart. */
const LEAST_CELLS = 6

/** Of a web page with its style sheets, or a page of an e-book. A link whose words are its address loses nothing. */
export function notKeptIn(body: Element, sheets = '') {
  const found = nothingLost()
  for (const picture of body.querySelectorAll('img, image'))
    found.pictures.add(
      ['src', 'href', 'xlink:href'].map(name => picture.getAttribute(name)).find(Boolean) ?? `${found.pictures.size}`,
    )
  for (const link of body.querySelectorAll('a[href]')) {
    const words = link.textContent?.trim() ?? ''
    if (words && /^https?:/i.test(link.getAttribute('href') ?? '') && !isAddress(words)) found.links++
  }
  for (const table of body.querySelectorAll('table'))
    if (!table.querySelector('table') && table.querySelectorAll('td, th').length >= LEAST_CELLS) found.tables++
  const classes = [...classesWhere(sheets, /line-through/)].map(name => `[class~="${name}"]`)
  const struck = body.querySelectorAll(['s, strike, del, [style*="line-through"]', ...classes].join())
  found.struck = [...struck].some(({ textContent }) => /\S/.test(textContent ?? ''))
  return found
}

const isAddress = (words: string) => /^(?:https?:|www\.)\S+$|^\S+\.[a-z]{2,}(?:\/\S*)?$/i.test(words)

const LINK = /<w:hyperlink\b[^<>]*r:id="[^<>]*>(.{0,4000}?)<\/w:hyperlink>/gs

/** Words, not a paragraph's end, which has its settings elsewhere. What is deleted stands in other tags. */
const STRUCK =
  /<w:r(?: [^<>]*)?>\s*<w:rPr>(?:(?!<\/w:rPr>|<w:rPrChange).){0,2000}?<w:d?strike\b(?! w:val="(?:0|false|off)")(?:(?!<\/w:r>).){0,4000}?<w:t(?: [^<>]*)?>\s*[^<\s]/s

/** Of a Word file's document. */
export function notKeptInWord(document: string): NotKept {
  const pictures = [...document.matchAll(/<(?:a:blip|v:imagedata)\b[^<>]*r:(?:embed|link|id)="([^"]*)"/g)]
  const links = [...document.matchAll(LINK)].map(([, link]) => link.replace(/<[^<>]*>/g, '').trim())
  return {
    pictures: new Set(pictures.map(([, id]) => id)),
    links: links.filter(words => words && !isAddress(words)).length,
    // Of one inside another only the inner is looked at.
    tables: document
      .split(/<w:tbl>/)
      .slice(1)
      .filter(table => (table.split('</w:tbl>', 1)[0].match(/<\/w:tc>/g)?.length ?? 0) >= LEAST_CELLS).length,
    struck: /<w:d?strike\b/.test(document) && STRUCK.test(document),
  }
}

/** Each stands in it once more for old readers, and those of lists are bullets. */
const PICTURE_IN_RTF = /(?<!\\(?:nonshppict|listpicture)\s?\{)\\pict(?![a-z])/g
/** Long enough to tell one picture's bytes from another's. */
const MOST_BYTES = 20_000

/** Of an RTF text: its pictures. */
export function notKeptInRtf(rtf: string): NotKept {
  const bytesAt = (at: number) => /[\da-f]{64}[\da-f\s]*/i.exec(rtf.slice(at, at + MOST_BYTES))?.[0] ?? `${at}`
  return { ...nothingLost(), pictures: new Set([...rtf.matchAll(PICTURE_IN_RTF)].map(({ index }) => bytesAt(index))) }
}

/** Of a Markdown text. */
export function notKeptInMarkdown(text: string): NotKept {
  const pictures = [...text.matchAll(/!\[[^[\]\n]*\][([]([^()[\]\s]+)/g)]
  const links = [...text.matchAll(/(?<!!)\[([^[\]\n]+)\]\(https?:/g)]
  return {
    pictures: new Set(pictures.map(([, address]) => address)),
    links: links.filter(([, words]) => !isAddress(words)).length,
    tables: 0,
    struck: /~~[^~\s](?:[^~\n]*[^~\s])?~~/.test(text),
  }
}

export function notKeptWarnings({ pictures: { size }, links, tables, struck }: NotKept) {
  return [
    ...(size === 1 ? ['The picture in it is not taken over: add it in Pictures.'] : []),
    ...(size > 1
      ? [`The ${size.toLocaleString('en-GB')} pictures in it are not taken over: add them in Pictures.`]
      : []),
    ...(tables
      ? [`Its ${tables === 1 ? 'table becomes' : 'tables become'} lines of text, with a bar between the columns.`]
      : []),
    ...(links ? ['Its links keep their words, but not the addresses behind them.'] : []),
    ...(struck ? ['Words struck through in it stay in the book: delete in the file what nobody should read.'] : []),
  ]
}
