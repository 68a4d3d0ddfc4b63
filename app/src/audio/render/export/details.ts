import { fileName, namePart } from '../../../common/files/file-name.ts'

/** What the files say of the book. */
export interface BookDetails {
  title: string
  author: string
  /** The narrator credit. */
  narrator: string
  year?: string
  /** A JPEG or PNG file. */
  cover?: string | null
  description?: string
  /** The comment tag. */
  aiNote?: string
  series?: string
  seriesNumber?: string
}

/** The term for sound made by a trained model: the mark by which machines know AI narration. */
export const AI_SOURCE = 'http://cv.iptc.org/newscodes/digitalsourcetype/trainedAlgorithmicMedia'

/** Tag names and values. */
export type Tags = Record<string, string>

export function bookTags(book: BookDetails): Tags {
  const { title, author, narrator, year, description, aiNote, series, seriesNumber } = book
  return {
    title,
    artist: author,
    album_artist: author,
    album: title,
    genre: 'Audiobook',
    composer: narrator,
    comment: aiNote || 'Narrated with AI voices (Quillane Forge).',
    description: description ?? '',
    ...(year && { date: year }),
    ...(series && { grouping: series + (seriesNumber ? ` #${seriesNumber}` : '') }),
  }
}

const aiTags = ({ narrator }: BookDetails): Tags => ({
  DigitalSourceType: AI_SOURCE,
  AI_NARRATION: narrator || 'AI voice',
})

/** The AI mark and the series as MP3 and FLAC files carry them. */
export const markTags = (book: BookDetails): Tags => ({
  ...aiTags(book),
  ...(book.series && { series: book.series, 'series-part': book.seriesNumber ?? '' }),
})

/** The same as an M4B carries them; empty ones are left out when they are written. */
export const mp4Tags = (book: BookDetails): Tags => ({
  ...aiTags(book),
  ...(book.series && { SERIES: book.series, 'SERIES-PART': book.seriesNumber ?? '' }),
})

/** The converter's arguments for tags. A zero would end the argument. */
export const tagArgs = (tags: Tags) =>
  Object.entries(tags).flatMap(([name, value]) => ['-metadata', `${name}=${value}`.replaceAll('\0', '')])

/** A title as part of a file's name. */
export const safeTitle = (title: string) => namePart(title, { sign: '' }) || 'Audiobook'

export const bookFileName = (title: string) => fileName(title, 'Audiobook', { sign: '' })

/** Numbers files from 1, with as many digits as the last one needs and at least two. */
export const numbered = (n: number, count: number, title: string) =>
  `${String(n).padStart(Math.max(2, String(count).length), '0')} - ${safeTitle(title)}`

/** A value in the converter's own metadata file. */
const escaped = (text: string) => text.replaceAll('\0', '').replace(/[=;#\\\n]/g, '\\$&')

/** The book's chapters in the converter's metadata format; a part without length gets no mark. */
export function chapterList({ title, author }: BookDetails, titles: string[], starts: number[], secs: number) {
  const ms = [...starts, secs].map(each => Math.round(each * 1000))
  const marks = titles.flatMap((each, n) =>
    ms[n + 1] > ms[n]
      ? ['[CHAPTER]', 'TIMEBASE=1/1000', `START=${ms[n]}`, `END=${ms[n + 1]}`, `title=${escaped(each)}`, '']
      : [],
  )
  return [';FFMETADATA1', `title=${escaped(title)}`, `artist=${escaped(author)}`, '', ...marks].join('\n')
}
