// Word and other programs make items of lists by themselves, too: of what somebody says behind a dash, and of a chapter's
// name behind its number.

import { beginsLarge, endsSentence } from '../../../common/language/every-script.ts'
import { ITEM_SIGN } from './plain/text.ts'

const SIGN = new RegExp(`^${ITEM_SIGN}`, 'gmu')
const SIGN_AND_DASH = new RegExp(`^${ITEM_SIGN}[-–—] `, 'gmu')
const DASHED_ITEM = new RegExp(`^${ITEM_SIGN}[-–—] .*`, 'gmu')
/** Those that stand together. */
const DASHED = new RegExp(String.raw`^${ITEM_SIGN}[-–—] .*(?:\s*\n${ITEM_SIGN}[-–—] .*)*`, 'gmu')

/** Things on a list end no sentence. */
const areSaid = (items: readonly string[]) => items.filter(endsSentence).length * 2 >= items.length

/** Steps and rules have less text between them. */
const LEAST_CHAPTER = 1000

/** Marked text in which speech has its dashes, things on a list have none, and the number over a chapter may be a heading's. */
export function withMeantItems(marked: string) {
  if (!marked.includes(ITEM_SIGN)) return marked
  // Beside much that is said, "– Mañana" is so too, while "– sal" may be on a list.
  const isTold = areSaid(marked.match(DASHED_ITEM) ?? [])
  const said = marked.replace(DASHED, run => {
    const items = run.split(/\s*\n/)
    return run.replace(areSaid(items) || (isTold && items.every(beginsLarge)) ? SIGN : SIGN_AND_DASH, '')
  })
  const pieces = said.split(SIGN)
  const isShort = (text: string) => text.length < LEAST_CHAPTER
  const numbers = pieces.map(text => Number.parseInt(text, 10))
  /** "2. The Storm" under "3. Bake it." */
  const isOther = (n: number) => Math.abs(numbers[n] - numbers[n - 1] - 1) > 0
  /** Right under the one before it, without an empty line, as the last of a list is. */
  const isUnder = (n: number) => n > 1 && isShort(pieces[n - 1]) && !isOther(n) && !/\n[^\S\n]+\n/.test(pieces[n - 1])
  return pieces.map((text, n) => (n && (isShort(text) || isUnder(n)) ? ITEM_SIGN + text : text)).join('')
}
