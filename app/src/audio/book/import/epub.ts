/*
 * Turns an EPUB archive into a title, an author and chapters in reading order. `readEpub` opens
 * the archive in three passes, since each tells which paths the next one needs: the container and
 * encryption lists, the package document, then the contents list and pages. Each page becomes text
 * with "# " before its headings, and is then left out, joined to the chapter before it or split at
 * those headings. Encryption that hides the text ends the work early with `drm` alone.
 */
import { type ChapterText, isHeading, tidyTitle } from '../cleanup/index.ts'
import { unpack } from './archive.ts'
import { openTags, parsePage } from './dom.ts'
import { isMatter, type Page } from './epub-matter.ts'
import {
  encryptedPaths,
  folderOf,
  type Item,
  namesFontsOnly,
  navTitles,
  ncxTitles,
  pathIn,
  readPackage,
} from './epub-package.ts'
import { damaged } from './failures.ts'
import type { ImportOptions } from './result.ts'
import { countWords, decodeMarkup } from './text.ts'
import { chaptersFromMarked, htmlToText, mergeTiny, OPENING, withoutMarks } from './textform.ts'
import { tags } from './xml.ts'

/** How far down a page its own heading may begin. */
const HEADING_WITHIN = 200
/**
 * In words. Shorter text before a second heading is no chapter of its own, unless the page's name
 * begins like a chapter's.
 */
const LEAST_CHAPTER = 40
const NAMES_CHAPTER = /^(?:chapter|prologue|epilogue|interlude)\b/i

/**
 * `drm` is declared on both forms, so that checking it tells them apart.
 */
export type Epub = { drm: true } | { drm?: undefined; title: string; author: string; chapters: ChapterText[] }

/**
 * Null when nothing but heading lines is left. `heading` is the first heading wherever it stands;
 * `chaptersOf` decides whether it is near enough to the top to count.
 */
function readPage(item: Item, bytes: Uint8Array, title: string): Page | null {
  const { body } = parsePage(openTags(decodeMarkup(bytes)))
  const text = htmlToText(body)
  const plain = text.replace(/^# .*$/gm, '').trim()
  return plain ? { item, body, text, plain, title, heading: /^# (.*)$/m.exec(text)?.[1] ?? '' } : null
}

/** The chapters of one page, mostly one. */
function chaptersOf({ text, title, heading }: Page, options: ImportOptions): ChapterText[] {
  const at = text.search(/^# /m)
  const headed = at >= 0 && at < HEADING_WITHIN
  const name = tidyTitle(title || (headed ? heading : ''))
  // Takes the heading out by its length plus 2 for "# ": with "# One\n\nIt rained." the cut ends
  // at 5 and "It rained." stays.
  const rest = headed ? (text.slice(0, at) + text.slice(at + 2 + heading.length)).trim() : text
  const [lead, ...parts] = rest.split(/^# /m)
  // A single further heading splits the page only if both headings begin like a chapter's and both
  // texts have at least 40 words.
  const twoChapters =
    parts.length === 1 &&
    [heading, parts[0]].every(words => NAMES_CHAPTER.test(words)) &&
    [lead, parts[0]].every(words => countWords(words) >= LEAST_CHAPTER)
  // Otherwise it takes two further headings, one of them with text below it, so a mere list of
  // headings stays whole.
  if (twoChapters || (parts.length >= 2 && parts.some(part => /\n\s*\S/.test(part)))) {
    const found = chaptersFromMarked(rest, options)
    if (found.length >= 2 || twoChapters) {
      // What stands before the second heading is the chapter under the first, unless it is only a by-line.
      if (!name || (countWords(lead) < LEAST_CHAPTER && !(lead.trim() && NAMES_CHAPTER.test(name)))) return found
      // The lead may already be the first chapter found; it is dropped there, or it would be read
      // twice.
      const opening = found[0].title === OPENING && found[0].text === lead.trim()
      return [{ title: name, text: lead.trim() }, ...found.slice(opening ? 1 : 0)]
    }
  }
  return [{ title: name, text: withoutMarks(rest) }]
}

/**
 * "text/a_split_009.html" gives "text/a_split_", "009" and ".html".
 */
const SPLIT = /^(.*_split_)(\d+)(\.\w+)$/

/** Whether a converter cut a long chapter here: its files are numbered on, and nothing names the second one. */
function continues(page: Page, before: Item | undefined) {
  // Compared as numbers, so that "010" follows "009".
  const [, stem, number] = SPLIT.exec(page.item.path) ?? []
  const [, stemBefore, numberBefore] = SPLIT.exec(before?.path ?? '') ?? []
  if (stem === undefined || stem !== stemBefore || Number(number) !== Number(numberBefore) + 1) return false
  const first = page.plain.split('\n')[0]
  // A first line without closing punctuation may be an unmarked title, so the page then starts a
  // chapter.
  return !page.title && !page.heading && !isHeading(first) && /[.!?…,;:”’"')—-]$/.test(first)
}

/** An EPUB's chapters without its covers, lists and copyright pages; `drm` alone when it is copy-protected. */
export async function readEpub(archive: Uint8Array, options: ImportOptions = {}): Promise<Epub> {
  const open = (wanted: (name: string) => boolean) => {
    try {
      return unpack(archive, wanted)
    } catch (cause) {
      // The refusal for size keeps its own message; other failures are told as a damaged EPUB.
      throw cause instanceof Error && 'code' in cause && cause.code === 'too_large' ? cause : damaged('EPUB', cause)
    }
  }
  const meta = open(name => name === 'META-INF/encryption.xml' || name === 'META-INF/container.xml')
  const text = (files: Map<string, Uint8Array>, path: string) => {
    const bytes = files.get(path)
    return bytes ? decodeMarkup(bytes) : ''
  }
  const encryption = text(meta, 'META-INF/encryption.xml')
  // A list that names a font method passes here even if it also covers pages; those are checked
  // one by one below.
  if (!namesFontsOnly(encryption)) return { drm: true }

  const container = text(meta, 'META-INF/container.xml')
  const packagePath = tags(container, 'rootfile').find(({ attributes }) => attributes.get('full-path'))
  const path = packagePath?.attributes.get('full-path') ?? ''
  const packageFile = path ? open(name => name === path).get(path) : undefined
  if (!packageFile) throw damaged('EPUB')
  const book = readPackage(decodeMarkup(packageFile), folderOf(path))

  const wanted = new Set([book.nav, book.ncx, ...book.spine].flatMap(item => item?.path ?? []))
  const files = open(name => wanted.has(pathIn('', name)))
  const encrypted = encryptedPaths(encryption)
  // A file listed as encrypted that still shows ordinary tags near its start can be read.
  const hidden = (item: Item) =>
    encrypted.has(item.path) && !/<(?:html|body|div|p)[\s>]/i.test(text(files, item.path).slice(0, 20_000))
  if (encrypted.size && book.spine.some(item => files.has(item.path) && hidden(item))) return { drm: true }

  const titles = book.nav
    ? navTitles(text(files, book.nav.path), book.nav.path)
    : book.ncx
      ? ncxTitles(text(files, book.ncx.path), book.ncx.path)
      : new Map<string, string>()

  const chapters: ChapterText[] = []
  let before: Item | undefined
  for (const item of book.spine) {
    const bytes = files.get(item.path)
    if (!bytes || (item.type && !item.type.includes('html'))) continue
    const page = readPage(item, bytes, titles.get(item.path) ?? '')
    if (!page || isMatter(page)) continue
    const last = chapters.at(-1)
    // Without a contents list a missing title proves nothing, so pages are then not joined.
    if (last && titles.size && continues(page, before)) last.text += `\n\n${page.text}`
    else chapters.push(...chaptersOf(page, options))
    // Set for kept pages only: if part 2 is left out, part 3 follows part 1 in number no more and
    // starts anew.
    before = item
  }
  return { title: book.title, author: book.author, chapters: options.keepShort ? chapters : mergeTiny(chapters) }
}
