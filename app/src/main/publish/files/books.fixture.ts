import sharp from 'sharp'
import type { BookObject } from '../../../common/records/book-object.ts'

/** A plain picture of the given size, for books made in tests. */
export async function drawn(width: number, height: number, type: 'png' | 'jpeg' = 'jpeg') {
  const background = { r: 70, g: 110, b: 140 }
  const image = sharp({ create: { width, height, channels: 3, background } })
  return new Uint8Array(await image[type]().toBuffer())
}

const SENTENCES = [
  'The lamp went out at a quarter past nine, and nobody in the harbour office moved to light it again.',
  'She counted the boats.',
  'There had been eleven of them that morning, low in the water with their nets drawn over the stern, and now there were ten.',
  '“You saw it go,” he said.',
  '“I saw *something* go,” she answered, and turned the key over in her glove.',
  'Wind pushed at the shutters.',
  'Somewhere below the quay a loose chain was knocking against the stones with the unhurried patience of a thing that has all night to finish its work.',
  'He had kept the log since the year of the great flood, in the same careful, old-fashioned hand, and not a single line of it had ever been questioned.',
  'Nothing answered.',
  'It was not the missing boat that frightened her, but the certainty that she had known its name yesterday.',
  'Dr. Hale climbed the stairs to Tier 2 without looking back.',
  'The international commission would arrive on Thursday with its instruments, its photographers and its well-meaning questions.',
  'A gull walked along the sill as though it owned the building.',
  '“Then we begin with the ledger,” he said at last—“and we leave the rest until the tide turns.”',
]

/** A small generator with a seed: the same book on every machine. */
export function dice(seed: number) {
  let state = seed
  return (sides: number) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return Math.floor((state / 2 ** 32) * sides)
  }
}

/** A novel of about `words` words with the mix of long and short paragraphs that novels have. */
export function novel(words: number, chapters = 30): BookObject {
  const roll = dice(7)
  const each = words / chapters
  const chapter = (n: number) => {
    const paragraphs: string[] = []
    for (let count = 0; count < each; ) {
      const sentences = Array.from({ length: 1 + roll(6) }, () => SENTENCES[roll(SENTENCES.length)]!)
      const text = sentences.join(' ')
      count += text.split(' ').length
      paragraphs.push(text)
      if (roll(25) === 0) paragraphs.push('***')
    }
    return { title: n % 3 ? `The ${['Ledger', 'Tide', 'Harbour Lights'][n % 3]}` : '', text: paragraphs.join('\n\n') }
  }
  return {
    title: 'The Keeper of the Eleventh Boat',
    subtitle: 'A Novel of the Northern Harbours',
    author: 'Ada Brook',
    language: 'en-GB',
    publisher: 'Quay & Daughters',
    copyright:
      'The Keeper of the Eleventh Boat\n\nCopyright © 2027 Ada Brook\nAll rights reserved.\n\nISBN 978-0-306-40615-7 (paperback)',
    dedication: 'For everyone who stayed up\nto light the lamp.',
    bio: 'Ada Brook lives by the sea.\n\nShe has written *two* other books.',
    chapters: Array.from({ length: chapters }, (_, n) => chapter(n + 1)),
  }
}

/** The same novel with a real one's number of different words: about one word in seven is a rare one. */
export function wordyNovel(words: number): BookObject {
  const roll = dice(11)
  const syllables = 'har bour ter fin con tion de re ing ly af fect ment pro val ous si lent win dow qua ri'.split(' ')
  const rare = () => Array.from({ length: 2 + roll(3) }, () => syllables[roll(syllables.length)]).join('')
  const book = novel(words)
  const vary = (text: string) => text.replace(/\b[a-z]{5,}\b/g, word => (roll(2) ? word : rare()))
  return { ...book, chapters: book.chapters?.map(one => ({ ...one, text: vary(one.text ?? '') })) }
}
