import { type Picture, picture } from '../../../common/files/picture.ts'
import { pictureSize } from '../../../common/files/picture-size.ts'
import { phrasesIn } from '../../../common/language/book-phrases.ts'
import type { BookObject } from '../../../common/records/book-object.ts'
import { type Block, blocks, oneLine, paragraphs, type Run, type TextChapter, withLead } from './text.ts'

interface Art {
  picture: Picture
  w: number
  h: number
}

/** A book read and measured once for every pass. Sizes in pixels. */
export interface PreparedBook {
  title: string
  subtitle: string
  author: string
  publisher: string
  copyright: string[]
  dedication: string
  chapters: { label: string; blocks: Block[]; art: Art | null }[]
  /** Pages of their own, `before` the story or after it. */
  extras: { title: string; art: Art; before: boolean }[]
  /** The last page: the bio and the author's last note, with what stands over them. */
  about: string
  last: Block[]
}

function artOf(label: string, art?: Uint8Array | null): Art | null {
  const found = picture(art)
  if (!found) return null
  const size = pictureSize(found.bytes)
  if (!size) throw new Error(`The picture of “${label}” cannot be read`)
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

function lastPage(book: BookObject): Pick<PreparedBook, 'about' | 'last'> {
  const { about, thanks } = phrasesIn(book.language)
  const [bio, note] = [book.bio, book.reviewAsk].map(text => blocks(text).filter(({ type }) => type === 'p'))
  const last: Block[] = bio.length && note.length ? [...bio, { type: 'break' }, ...note] : [...bio, ...note]
  return { about: bio.length ? about : thanks, last }
}

/** A book object as the interior is laid out from it; `clean` leaves of a text what the face can set. */
export const prepare = (book: BookObject, chapters: TextChapter[], clean: (text: string) => string): PreparedBook => ({
  title: oneLine(book.title) || 'Untitled',
  subtitle: oneLine(book.subtitle),
  author: oneLine(book.author),
  publisher: oneLine(book.publisher),
  copyright: paragraphs(book.copyright),
  dedication: lines(book.dedication),
  ...lastPage(book),
  chapters: chapters.map(chapter => ({
    label: chapter.label,
    art: artOf(chapter.label, chapter.art),
    blocks: withLead(withBreaks(blocks(chapter.text), clean)),
  })),
  extras: (book.extras ?? []).flatMap(extra => {
    const title = oneLine(extra.title)
    const art = artOf(title, extra.art)
    return art ? [{ title, art, before: !!extra.before }] : []
  }),
})
