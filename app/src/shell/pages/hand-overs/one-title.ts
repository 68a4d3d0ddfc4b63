// Whether a cover and a book name the same title.

import { hasSquareLetters } from '../../../common/language/every-script.ts'

/** Small letters without their marks, one blank between words. */
const plain = (title: string) =>
  title
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[\p{M}'’]/gu, '')
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()

/** One may say more than the other, in whole words: a subtitle, or the volume. */
export function areOneTitle(cover: string, book: string) {
  const [one, other] = [plain(cover), plain(book)]
  if (!one || !other || other === 'untitled') return true
  if (one.replaceAll(' ', '') === other.replaceAll(' ', '')) return true
  const edge = hasSquareLetters(one.normalize('NFC')) ? '' : ' '
  const [first, second] = [one, other].map(title => edge + title + edge)
  return first.includes(second) || second.includes(first)
}
