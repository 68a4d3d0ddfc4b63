// What the printed cover is drawn from: the record's words, the cover's front and the cover's own lettering.

import { isEnglish } from '../../../common/language/book-phrases.ts'
import { QFLetters } from '../../covers/letters.ts'
import { QFTitleArt } from '../../covers/title-art/index.ts'
import { QF } from '../../lib.ts'
import { QF_WRAP } from '../../mockups/wrap.ts'
import { DOTS, frontArea, isHard, spineRoom, type WrapGeometry, type WrapSpec } from '../../mockups/wrap-sheet.ts'
import type { CoverCanvas } from '../../pages/covers/services.ts'
import { QF_PUB } from '../../pub-rules/lib.ts'
import type { BookRecord } from '../desk.ts'
import { takesOwnBarcode } from './barcode-note.ts'
import { keepWordsInside } from './safe-front.ts'

/** What the group takes from the section that it stands in. */
export interface PrintedBook {
  geo(): WrapGeometry
  /** 0 unless the title is a comic whose pages are known. */
  comicPages: number
  /** '' without a cover. */
  coverId: string
  alive(): boolean
  /** Whether its pages are set here, from the manuscript, which may still be read. */
  isSet(): Promise<boolean>
  /** Its page count is another. */
  changed(): void
  /** It opens from the other side now. */
  turned(): void
}

const FACES = [
  '400 16px Newsreader',
  'italic 500 16px Newsreader',
  '600 16px Newsreader',
  '400 16px Geist',
  '500 16px Geist',
]

const typedIsbn = ({ ids, print }: BookRecord) => (print.binding === 'hardcover' ? ids.isbnHard : ids.isbnPrint)

/** The 13 digits of the chosen binding's ISBN, or ''; also '' where the printer wants no barcode but its own. */
export const isbnOf = (rec: BookRecord) => (takesOwnBarcode(rec) ? QF_WRAP.isbn13(typedIsbn(rec)) : '')

/** Other languages quote in ways of their own. */
const dress = ({ front, language }: BookRecord, text: string) =>
  front.curly !== false && isEnglish(language) ? QF_PUB.curl(text) : text

/** In dots at the scale `k`. */
export function frontSize(geo: WrapGeometry, k: number) {
  const { w, h } = frontArea(geo)
  return { w: Math.round(w * DOTS * k), h: Math.round(h * DOTS * k) }
}

/** Null without a cover, and when it can't be drawn. */
export async function frontFor(coverId: string, geo: WrapGeometry, k: number) {
  if (!coverId) return null
  const front = await QF.coverCanvas(coverId, { as: 'print', ...frontSize(geo, k) }).catch(() => null)
  if (front) keepWordsInside(front, (isHard(geo) ? geo.safe : geo.bleed + geo.safe) * DOTS * k, !isHard(geo))
  return front
}

/** Title art goes on around the book: on the spine, and in the tagline's face and colour. */
async function lettered(rec: BookRecord, geo: WrapGeometry, k: number, { doc }: CoverCanvas) {
  if (doc.design?.kind !== 'art') return null
  const { knobs, pal } = QFTitleArt.spineComp(doc.design, doc)
  const [length, width] = [geo.spineBox.h * DOTS * k, spineRoom(geo) * DOTS * k]
  const spine =
    geo.spineText && rec.wrap.spine && width > 4
      ? await QFLetters.spineImage(doc, doc.design, Math.round(length), Math.round(width)).catch(() => null)
      : null
  return {
    taglineFont: knobs.authorFont,
    taglineInk: rec.wrap.bg === 'colour' ? undefined : pal.light,
    spineArt: spine?.img,
  }
}

/** Ready to be drawn: the faces that it names are loaded, as far as they can be. */
export async function specOf(
  rec: BookRecord,
  geo: WrapGeometry,
  k: number,
  front: CoverCanvas | null,
): Promise<WrapSpec> {
  const { title, author, publisher, wrap } = rec
  const words = {
    tagline: dress(rec, rec.tagline),
    back: dress(rec, wrap.back || rec.blurb),
    bio: dress(rec, rec.bio),
    price: wrap.price,
    title,
    author,
    publisher,
  }
  const lettering = front && (await lettered(rec, geo, k, front).catch(() => null))
  const faces = lettering ? [...FACES, `600 16px "${lettering.taglineFont}"`] : FACES
  // A face comes in parts, one for each script: the words say which are needed.
  const letters = ['A', ...Object.values(words)].join('')
  await Promise.allSettled(faces.map(face => document.fonts.load(face, letters)))
  return {
    ...words,
    ...lettering,
    geo,
    k,
    front,
    art: front?.art,
    bg: wrap.bg,
    colour: wrap.colour,
    ink: wrap.ink,
    barcode: wrap.barcode,
    bioOn: wrap.bio,
    spineOn: wrap.spine,
    isbn: wrap.barcode ? isbnOf(rec) : '',
    isbnShown: typedIsbn(rec),
  }
}
