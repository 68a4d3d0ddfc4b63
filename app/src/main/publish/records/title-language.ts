import { directionOf } from '../../../common/language/every-script.ts'

/** Arabic script, by letters that only some languages write with. */
const LETTERS: readonly (readonly [RegExp, string])[] = [
  [/\p{Script=Hebrew}/u, 'he'],
  [/[ٹڈڑںےہھ]/, 'ur'],
  [/[پچژگکی]/, 'fa'],
]

/** Letters that one language alone writes with. */
const OWN: readonly (readonly [RegExp, string])[] = [
  [/[\p{Script=Hiragana}\p{Script=Katakana}]/u, 'ja'],
  [/\p{Script=Hangul}/u, 'ko'],
]

/**
 * The language of a title that runs from right to left, or whose letters say it; '' for any other. Taken for English, such
 * a book would be made with its spine on the wrong side, or a comic be told to stores as an English one.
 */
export const titleLanguage = (title = '') =>
  directionOf(title) === 'rtl'
    ? (LETTERS.find(([letters]) => letters.test(title))?.[1] ?? 'ar')
    : (OWN.find(([letters]) => letters.test(title) && !/\p{Script=Latin}/u.test(title))?.[1] ?? '')
