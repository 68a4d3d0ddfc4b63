import { PersonError } from '../../../common/errors.ts'
import {
  type ChapterText,
  splitChapters,
  stripGutenberg,
  stripIllustrations,
  withoutLicence,
} from '../cleanup/index.ts'
import { limitTags, MOST_TAGS, noText } from './failures.ts'
import { baseTitle, type Ending, endingOf } from './kinds.ts'
import { realAuthor, realTitle, textMeta } from './names.ts'
import { AUDIO_STEP, type ImportOptions, type ImportResult } from './result.ts'
import { decodeMarkup, decodeText, withoutMarks } from './text.ts'

/** What a reader finds; an empty title leaves the file's name. */
type Found = { chapters: ChapterText[] } & Partial<
  Pick<ImportResult, 'title' | 'author' | 'warnings' | 'stripped' | 'pictures' | 'pictureSamples'>
>
type Reader = (bytes: Uint8Array, options: ImportOptions) => Found | Promise<Found>

const DRM =
  'This EPUB is copy-protected (DRM), so its text can’t be read. Use a copy without DRM, such as one you wrote or bought DRM-free.'
const PDF_WARNING = `PDFs often break lines and pages in odd places.${AUDIO_STEP}`

/** A file's text; one that is no text at all, whatever its name says, holds none. */
function fileText(bytes: Uint8Array, decode = decodeText) {
  const utf16 = (bytes[0] === 0xff && bytes[1] === 0xfe) || (bytes[0] === 0xfe && bytes[1] === 0xff)
  const head = Buffer.from(bytes.buffer, bytes.byteOffset, Math.min(bytes.length, 65_536))
  const isBinary = /^(?:%PDF-|PK\x03\x04|\xd0\xcf\x11\xe0)/.test(head.toString('latin1', 0, 8))
  if (!utf16 && (isBinary || head.filter(byte => byte === 0).length > head.length / 100)) throw noText()
  return decode(bytes)
}

function markupOf(bytes: Uint8Array) {
  limitTags([bytes], MOST_TAGS)
  return fileText(bytes, decodeMarkup)
}

function plainText(bytes: Uint8Array): Found {
  const text = fileText(bytes)
  const story = stripGutenberg(text.replace(/\r\n?/g, '\n'))
  const { text: plain, removed, samples } = stripIllustrations(story.text)
  return {
    ...textMeta(text),
    chapters: splitChapters(plain),
    stripped: story.removed,
    pictures: removed,
    pictureSamples: samples,
  }
}

const webPage: Reader = async (bytes, options) => (await import('./pages.ts')).readWebPage(markupOf(bytes), options)
const fictionBook: Reader = async (bytes, options) =>
  (await import('./pages.ts')).readFictionBook(markupOf(bytes), options)

const markdown: Reader = async (bytes, options) => {
  const { readMarkdown } = await import('./markdown.ts')
  return readMarkdown(fileText(bytes), options)
}

const word: Reader = async (bytes, options) => {
  const { readWord } = await import('./word.ts')
  return readWord(bytes, options)
}

const pdf: Reader = async bytes => {
  const { text, ...names } = await (await import('./pdf.ts')).readPdf(bytes)
  const chapters = splitChapters(text).map(chapter => ({ ...chapter, text: withoutMarks(chapter.text) }))
  return { ...names, chapters, warnings: [PDF_WARNING] }
}

const rtf: Reader = async bytes => {
  const { rtfToText } = await import('./rtf.ts')
  // Pictures may stand in it as plain bytes.
  const isRtf = Buffer.from(bytes.subarray(0, 5)).equals(Buffer.from('{\\rtf'))
  return { chapters: splitChapters(rtfToText(isRtf ? decodeText(bytes) : fileText(bytes))) }
}

const epub: Reader = async (bytes, options) => {
  const book = await (await import('./epub.ts')).readEpub(bytes, options)
  if (book.drm) throw new PersonError(DRM, { code: 'drm' })
  return { ...book, title: realTitle(book.title), author: realAuthor(book.author) }
}

const READERS: Record<Ending, Reader> = {
  '': plainText,
  '.txt': plainText,
  '.text': plainText,
  '.md': markdown,
  '.markdown': markdown,
  '.html': webPage,
  '.htm': webPage,
  '.xhtml': webPage,
  '.docx': word,
  '.epub': epub,
  '.pdf': pdf,
  '.rtf': rtf,
  '.fb2': fictionBook,
}

/** A book file's contents as an import result; `name` is the file's name with its ending. */
export async function readBook(bytes: Uint8Array, name: string, options: ImportOptions = {}): Promise<ImportResult> {
  const found = await READERS[endingOf(name)](bytes, options)
  const written = withoutLicence(found.chapters)
  if (!written.length) throw noText()
  const title = found.title || baseTitle(name)
  return {
    title,
    author: found.author ?? '',
    chapters: written.map((chapter, n) => ({
      title: chapter.title || (written.length === 1 && title ? title : `Chapter ${n + 1}`),
      text: chapter.text,
    })),
    source: { kind: 'file', name, at: Date.now() },
    warnings: found.warnings ?? [],
    stripped: found.stripped ?? 0,
    pictures: found.pictures ?? 0,
    pictureSamples: found.pictureSamples ?? [],
  }
}
