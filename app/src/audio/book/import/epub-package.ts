import { fold } from './text.ts'
import { decodeEntities } from './textform.ts'
import { contentOf, tags, unescapeXml, withoutComments } from './xml.ts'

/** Undoes an address's %-escapes; one whose escapes are not valid stays as written. */
export function safeDecode(address: string) {
  try {
    return decodeURIComponent(address)
  } catch {
    return address
  }
}

/** A path in the archive from an address written in a file of `folder` (empty, or ending in "/"). */
export function pathIn(folder: string, address: string) {
  const parts: string[] = []
  for (const part of (folder + address).split('/')) {
    if (part === '..') parts.pop()
    else if (part && part !== '.') parts.push(part)
  }
  return parts.join('/')
}

export const folderOf = (path: string) => path.slice(0, path.lastIndexOf('/') + 1)

export interface Item {
  id: string
  /** As the package writes it, escapes undone. */
  address: string
  path: string
  type: string
  properties: string
}

/** What the package document says: the book's name, and its files in reading order. */
export function readPackage(source: string, folder: string) {
  const xml = withoutComments(source)
  const manifest = new Map<string, Item>()
  for (const { attributes } of tags(xml, 'item')) {
    const id = attributes.get('id')
    const href = attributes.get('href')
    if (!id || !href) continue
    const address = safeDecode(href)
    const type = attributes.get('media-type') ?? ''
    manifest.set(id, {
      id,
      address,
      path: pathIn(folder, address),
      type,
      properties: attributes.get('properties') ?? '',
    })
  }
  // A file listed twice would be read twice.
  const spine = new Map<string, Item>()
  let unlisted = 0
  for (const { attributes } of tags(xml, 'itemref')) {
    const item = manifest.get(attributes.get('idref') ?? '')
    if (!item) unlisted++
    else if (!spine.has(item.path)) spine.set(item.path, item)
  }
  const name = (element: string) => unescapeXml(contentOf(xml, element) ?? '').trim()
  const items = [...manifest.values()]
  return {
    title: name('dc:title'),
    author: name('dc:creator'),
    spine: [...spine.values()],
    /** How many places in the reading order name no file. */
    unlisted,
    /** The file of the contents list, in the form of EPUB 3 or of EPUB 2. */
    nav: items.find(item => /(?:^|\s)nav(?:\s|$)/.test(item.properties)),
    ncx: items.find(item => item.type === 'application/x-dtbncx+xml'),
  }
}

/** The first title given for a file wins. */
function titlesByPath(found: Iterable<[address: string, title: string]>, folder: string) {
  const titles = new Map<string, string>()
  for (const [address, title] of found) {
    const file = address.split('#')[0]
    const path = pathIn(folder, safeDecode(file))
    if (file && title && !titles.has(path)) titles.set(path, title)
  }
  return titles
}

const label = (markup: string) => fold(decodeEntities(markup.replace(/<br\b[^<>]*>/gi, ' ').replace(/<[^<>]*>/g, '')))

/** The titles in a navigation file, by path; of several lists only the contents count, never the landmarks. */
export function navTitles(source: string, path: string) {
  const html = withoutComments(source)
  const toc = tags(html, 'nav').find(({ attributes }) => /(?:^|\s)toc(?:\s|$)/.test(attributes.get('epub:type') ?? ''))
  const list = toc ? html.slice(toc.end).split(/<\/nav\s*>/i, 1)[0] : html
  const links = tags(list, 'a').map(({ attributes, end: start }, n, all): [string, string] => {
    const next = all[n + 1]?.end ?? list.length
    const close = list.slice(start, next).search(/<\/a\s*>/i)
    return [attributes.get('href') ?? '', close < 0 ? '' : label(list.slice(start, start + close))]
  })
  return titlesByPath(links, folderOf(path))
}

/** The titles in the contents list of EPUB 2, by path. */
export function ncxTitles(source: string, path: string) {
  const points = withoutComments(source)
    .split(/<(?:[\w.-]+:)?navPoint(?=[\s>])/i)
    .slice(1)
    .map((point): [string, string] => {
      const text = /<(?:[\w.-]+:)?text(?:\s[^<>]*)?>([^<]*)/i.exec(point)
      const after = text ? point.slice(text.index) : ''
      return [tags(after, 'content')[0]?.attributes.get('src') ?? '', fold(decodeEntities(text?.[1] ?? ''))]
    })
  return titlesByPath(points, folderOf(path))
}

const FONT_ALGORITHMS = /http:\/\/www\.idpf\.org\/2008\/embedding|http:\/\/ns\.adobe\.com\/pdf\/enc#RC/

/** Whether all that a book encrypts may be fonts, which hinders no reading. */
export const namesFontsOnly = (encryption: string) =>
  !/EncryptedData/.test(encryption) || FONT_ALGORITHMS.test(encryption)

/** The files that a book encrypts by another means than that for fonts. */
export function encryptedPaths(encryption: string) {
  const entries = encryption.split(/<(?:[\w.-]+:)?EncryptedData(?=[\s>])/).slice(1)
  return new Set(
    entries
      .filter(entry => !FONT_ALGORITHMS.test(entry))
      .flatMap(entry => tags(entry, 'CipherReference').map(({ attributes }) => attributes.get('uri') ?? ''))
      .map(address => pathIn('', safeDecode(address))),
  )
}
