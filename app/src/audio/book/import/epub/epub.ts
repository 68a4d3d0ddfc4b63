import { placesThrough } from '../../../../common/language/book-language.ts'
import { plural } from '../../../../common/text.ts'
import { isGreaterPart } from '../../cleanup/chapter-numbers.ts'
import { type ChapterText, chaptersAmong, isHeading, type Part, repeatedTitle, tidyTitle } from '../../cleanup/index.ts'
import { holdsSentences, isImprint } from '../../cleanup/story.ts'
import { keyOf, languageIn } from '../../cleanup/titles.ts'
import { unpack } from '../archive.ts'
import { damaged, limitTags } from '../failures.ts'
import { openTags, parsePage } from '../html/dom.ts'
import { attributeOf, elementsOf, parseXml } from '../html/xml.ts'
import { type Dress, dressIn, withBreaks } from '../marks.ts'
import { type NotKept, nothingLost, notKeptIn } from '../not-kept.ts'
import { decodeMarkup, hasWords } from '../plain/text.ts'
import type { ImportOptions } from '../result.ts'
import { htmlToText, mergeTiny, withoutMarks } from '../textform.ts'
import { chaptersOf } from './chapters.ts'
import { matterIn, type Page } from './matter.ts'
import {
  encryptedPaths,
  folderOf,
  type Item,
  namesFontsOnly,
  navTitles,
  ncxTitles,
  pathIn,
  readPackage,
} from './package.ts'

/**
 * Converted books set a chapter's name as a mere paragraph, and only the contents list tells that it is one: in print it
 * would stand there twice. An audiobook's next step shows it.
 */
function withoutOwnTitle(part: Part): Part {
  const { title, text, aside } = part
  if (aside || !title) return part
  // Its part may stand before it: "Part One — Chapter 1".
  const repeat = repeatedTitle(text, title) ?? repeatedTitle(text, title.split(' — ').at(-1)!)
  if (!repeat || !keyOf(title).includes(keyOf(repeat.lines.join('')))) return part
  const rest = text.slice(repeat.cut)
  // A poem may be called by its first verse: "Shall I compare thee to a summer’s day?"
  const isVerse = /[^\p{L}\p{N}]$/u.test(repeat.lines.at(-1)!.replace(/[*_]+$/, '')) && /^\s*.{1,80}(?:\n|$)/.test(rest)
  return rest.startsWith('\n') && !isVerse ? { title, text: rest.trim() } : part
}

/** The pages are read one by one, so together they may have more tags than any one. */
const MOST_TAGS_IN_ALL = 2_000_000

interface Book {
  drm?: undefined
  title: string
  author: string
  warnings: string[]
  notKept: NotKept
}
type Protected = { drm: true }
export type Epub = Protected | (Book & { chapters: ChapterText[] })

function readPage(item: Item, bytes: Uint8Array, title: string, dress?: Dress): Page {
  const { body } = parsePage(openTags(decodeMarkup(bytes)))
  const html = htmlToText(body, dress)
  const text = dress ? withBreaks(html) : html
  const plain = text.replace(/^# .*$/gm, '').trim()
  return { item, body, text, plain, title, heading: /^# (.*)$/m.exec(text)?.[1] ?? '' }
}

const SPLIT = /^(.*_split_)(\d+)(\.\w+)$/

/** Whether a converter cut a long chapter here: its files are numbered on, and nothing names the second one. */
function continues(page: Page, before: Item | undefined) {
  const [, stem, number] = SPLIT.exec(page.item.path) ?? []
  const [, stemBefore, numberBefore] = SPLIT.exec(before?.path ?? '') ?? []
  if (stem === undefined || stem !== stemBefore || Number(number) !== Number(numberBefore) + 1) return false
  const first = page.plain.split('\n')[0]
  return !page.title && !page.heading && !isHeading(first) && /[.!?…,;:”’"')—-]$/.test(first)
}

/** What the person is told of the pages that are not in the archive, and of those that are not as they were packed. */
function damageWarnings(missing: number, spoilt: readonly string[]) {
  const advice = 'Check the text, or try another copy of the book.'
  const names = spoilt.filter(Boolean).map(title => `“${title}”`)
  const where = names.length === spoilt.length && names.length <= 3 ? names.join(', ') : plural(spoilt.length, 'part')
  return [
    ...(missing
      ? [`This EPUB is damaged: ${plural(missing, 'part of it is', 'parts of it are')} missing. ${advice}`]
      : []),
    ...(spoilt.length ? [`This EPUB is damaged: words may be wrong or missing in ${where}. ${advice}`] : []),
  ]
}

const LEAST_CHAPTER = 150
const COVER = /cover|title-?page/i

const isOnRights = (text: string) => text.split('\n').some(isImprint)

/**
 * A page between two chapters that only perhaps is none stays in the story, where it holds any. So do a manuscript's thanks
 * at its end, which nobody has to listen to but every printed book has.
 */
function withDoubtful(parts: readonly Part[], doubtful: ReadonlySet<Part>, isManuscript = false): Part[] {
  const isChapter = ({ text, aside }: Part) => !aside && hasWords(text, LEAST_CHAPTER)
  const [first, last] = [parts.findIndex(isChapter), parts.findLastIndex(isChapter)]
  return parts.map((part, n) => {
    const isInside = n > first && (n < last || (isManuscript && !isOnRights(part.text)))
    const stays = doubtful.has(part) && isInside && holdsSentences(part.text)
    return stays ? { title: part.title, text: part.text } : part
  })
}

const FEW_WORDS = 40
const LEAST_PAGES = 3

/** The pages of a picture book, a file each with a line or two and no heading, are no chapters: they go on with the last. */
function withPicturePages(parts: readonly Part[]) {
  const isPage = ({ title, text, aside }: Part) => !aside && !title && !hasWords(text, FEW_WORDS)
  const joined: Part[] = []
  for (let n = 0; n < parts.length; ) {
    let end = n
    while (end < parts.length && isPage(parts[end])) end++
    if (end - n < LEAST_PAGES) {
      joined.push(parts[n++])
      continue
    }
    const text = parts
      .slice(n, end)
      .map(page => page.text)
      .join('\n\n')
    const last = joined.at(-1)
    if (last && !last.aside) joined[joined.length - 1] = { ...last, text: `${last.text}\n\n${text}` }
    else joined.push({ title: '', text })
    n = end
  }
  return joined
}

/** A few words without a title before the first chapter are a dedication. */
function withoutDedication(parts: readonly Part[]): Part[] {
  const first = parts.findIndex(({ title, text, aside }) => !aside && title && hasWords(text, LEAST_CHAPTER))
  return parts.map((part, n) =>
    n < first && !part.title && !holdsSentences(part.text) ? { ...part, aside: true } : part,
  )
}

/** An EPUB in parts, its covers, lists and copyright pages aside; `drm` alone when it is copy-protected. */
export async function readEpubParts(
  archive: Uint8Array,
  options: ImportOptions = {},
): Promise<Protected | (Book & { parts: Part[] })> {
  const spoiltPaths = new Set<string>()
  const open = (wanted: (name: string) => boolean) => {
    try {
      const { files, spoilt } = unpack(archive, name => wanted(pathIn('', name)))
      for (const name of spoilt) spoiltPaths.add(pathIn('', name))
      return new Map([...files].map(([name, bytes]) => [pathIn('', name), bytes]))
    } catch (cause) {
      throw cause instanceof Error && 'code' in cause && cause.code === 'too_large' ? cause : damaged('EPUB', cause)
    }
  }
  const meta = open(name => name === 'META-INF/encryption.xml' || name === 'META-INF/container.xml')
  const text = (files: Map<string, Uint8Array>, path: string) => {
    const bytes = files.get(path)
    return bytes ? decodeMarkup(bytes) : ''
  }
  const encryption = text(meta, 'META-INF/encryption.xml')
  if (!namesFontsOnly(encryption)) return { drm: true }

  const container = text(meta, 'META-INF/container.xml')
  const packagePaths = elementsOf(parseXml(container), 'rootfile').map(root => attributeOf(root, 'full-path'))
  const path = pathIn('', packagePaths.find(Boolean) ?? '')
  const packageFile = path ? open(name => name === path).get(path) : undefined
  if (!packageFile) throw damaged('EPUB')
  const book = readPackage(decodeMarkup(packageFile), folderOf(path))

  const sheets = options.marks ? book.sheets : []
  const wanted = new Set([book.nav, book.ncx, ...book.spine, ...sheets].flatMap(item => item?.path ?? []))
  const files = open(name => wanted.has(name))
  limitTags(files.values(), MOST_TAGS_IN_ALL)
  const encrypted = encryptedPaths(encryption)
  const hidden = (item: Item) =>
    encrypted.has(item.path) && !/<(?:html|body|div|p)[\s>]/i.test(text(files, item.path).slice(0, 20_000))
  if (encrypted.size && book.spine.some(item => files.has(item.path) && hidden(item))) return { drm: true }

  const titles = book.nav
    ? navTitles(text(files, book.nav.path), book.nav.path)
    : book.ncx
      ? ncxTitles(text(files, book.ncx.path), book.ncx.path)
      : new Map<string, string>()

  const pages = book.spine.filter(item => !item.type || item.type.includes('html'))
  const some = placesThrough(pages, 10).map(({ path }) => text(files, path).replace(/<[^<>]*>/g, ' '))
  const language = languageIn(some.join('\n').split('\n'))
  const whole = { ...options, title: book.title, isOnePage: pages.length === 1, language }
  const dress = options.marks ? dressIn(sheets.map(({ path }) => text(files, path)).join('\n')) : undefined
  const parts: Part[] = []
  const doubtful = new Set<Part>()
  const notKept = nothingLost()
  let pictured = 0
  // A spoilt package may have lost pages from its list.
  const spoilt = spoiltPaths.has(path) ? [''] : []
  let before: Item | undefined
  let above = ''
  for (const item of pages) {
    const bytes = files.get(item.path)
    if (!bytes) continue
    const title = titles.get(item.path) ?? ''
    const page = readPage(item, bytes, title, dress)
    if (spoiltPaths.has(item.path)) spoilt.push(title || page.heading.slice(0, 80))
    const matter = page.plain ? matterIn(page) : 'sure'
    if (page.body.querySelector('img, image, svg')) pictured++
    // A publisher's page may have a sign of its own, and links to a shop.
    const isOurs = !page.plain || !matter
    if (isOurs && !COVER.test(`${item.id} ${item.address} ${title}`)) notKeptIn(page.body, notKept)
    // A part's page, whose name may be a mere paragraph.
    const isPartsName = isGreaterPart(page.plain ? title : page.heading)
    if (isPartsName && (!page.plain || (title && keyOf(page.plain) === keyOf(title)))) {
      const headings = [...page.text.matchAll(/^# (.*)$/gm)].map(([, words]) => tidyTitle(words, language)).join(': ')
      const isWhole = isGreaterPart(title) && keyOf(title).includes(keyOf(headings))
      above = [above, isWhole ? tidyTitle(title, language) : headings].filter(Boolean).join(' — ')
      continue
    }
    if (matter) {
      const name = tidyTitle(title || page.heading, language)
      const aside: Part = { title: name, text: withoutMarks(page.text).trim(), aside: true }
      if (aside.text) parts.push(aside)
      if (matter === 'perhaps') doubtful.add(aside)
      continue
    }
    const last = parts.findLast(part => !part.aside)
    if (!above && last && titles.size && continues(page, before)) last.text += `\n\n${withoutMarks(page.text)}`
    else {
      const [first, ...more] = chaptersOf(page, whole)
      parts.push(above ? { ...first, title: [above, first.title].filter(Boolean).join(' — ') } : first, ...more)
    }
    above = ''
    before = item
  }
  if (above) parts.push({ title: above, text: above, aside: true })
  const warnings = damageWarnings(book.unlisted + pages.filter(item => !files.has(item.path)).length, spoilt)
  if (warnings.length && !parts.some(part => !part.aside)) throw damaged('EPUB')
  const story = withoutDedication(withDoubtful(parts, doubtful, options.keepShort))
  // A file each without a picture may be poems.
  const sure = pictured * 2 > pages.length ? withPicturePages(story) : story
  return {
    title: book.title,
    author: book.author,
    parts: options.keepShort ? sure.map(withoutOwnTitle) : mergeTiny(sure),
    warnings,
    notKept,
  }
}

/** An EPUB's chapters alone. */
export async function readEpub(archive: Uint8Array, options?: ImportOptions): Promise<Epub> {
  const book = await readEpubParts(archive, options)
  if (book.drm) return book
  const { parts, ...names } = book
  return { ...names, chapters: chaptersAmong(parts) }
}
