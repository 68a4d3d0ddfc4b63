import { directionOf } from '../../../common/every-script.ts'

/** Arabic script, by letters that only some languages write with. */
const LETTERS: readonly (readonly [RegExp, string])[] = [
  [/\p{Script=Hebrew}/u, 'he'],
  [/[ٹڈڑںےہھ]/, 'ur'],
  [/[پچژگکی]/, 'fa'],
]

/**
 * The language of a title that runs from right to left, '' for any other: taken for English, such a book would be made
 * with its spine on the wrong side.
 */
export const titleLanguage = (title = '') =>
  directionOf(title) === 'rtl' ? (LETTERS.find(([letters]) => letters.test(title))?.[1] ?? 'ar') : ''
