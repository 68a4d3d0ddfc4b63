import type { BookObject } from '../../../common/book-object.ts'
import { phrasesIn } from '../../../common/book-phrases.ts'
import { type Picture, picture } from '../../../common/picture.ts'
import { pictureSize } from '../../../common/picture-size.ts'
import { withOpening } from './opening.ts'
import { type Block, blocks, oneLine, paragraphs, type Run, type TextChapter } from './text.ts'

/** A book read and measured once for every pass. Sizes in pixels. */
export interface PreparedBook {
  title: string
  subtitle: string
  author: string
  publisher: string
  copyright: string[]
  dedication: string
  chapters: { label: string; blocks: Block[]; art: { picture: Picture; w: number; h: number } | null }[]
  /** What stands over the bio. */
  about: string
  bio: Block[]
}

function artOf(chapter: TextChapter) {
  const found = picture(chapter.art)
  if (!found) return null
  const size = pictureSize(found.bytes)
  if (!size) throw new Error(`The picture of “${chapter.label}” cannot be read`)
  return { picture: found, ...size }
}

const lines = (text?: string | null) => (text ?? '').replace(/\r\n?/g, '\n').trim()

const SIGNS = /^[^\p{L}\p{N}]{1,20}$/u

/** A line of signs that the face lacks, such as ❦, parts two scenes like any other break and must not vanish. */
function withBreaks(all: Block[], clean: (text: string) => string) {
  const out: Block[] = []
  const isShown = ({ runs }: { runs: Run[] }) => {
    const text = runs.length === 1 ? runs[0]!.t : ''
    return !SIGNS.test(text) || !!clean(text).trim()
  }
  for (const block of all) {
    const last = out.at(-1)?.type
    if (block.type === 'p' && isShown(block)) out.push(last === 'break' ? { ...block, first: true } : block)
    else if (last === 'p') out.push({ type: 'break' })
  }
  if (out.at(-1)?.type === 'break') out.pop()
  return out
}

/** A book object as the interior is laid out from it; `clean` leaves of a text what the face can set. */
export const prepare = (book: BookObject, chapters: TextChapter[], clean: (text: string) => string): PreparedBook => ({
  title: oneLine(book.title) || 'Untitled',
  subtitle: oneLine(book.subtitle),
  author: oneLine(book.author),
  publisher: oneLine(book.publisher),
  copyright: paragraphs(book.copyright),
  dedication: lines(book.dedication),
  about: phrasesIn(book.language).about,
  bio: blocks(book.bio),
  chapters: chapters.map(chapter => ({
    label: chapter.label,
    art: artOf(chapter),
    blocks: withOpening(withBreaks(blocks(chapter.text), clean)),
  })),
})
