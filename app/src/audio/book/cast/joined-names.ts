// A surname may begin with small words: de Winter, van der Berg, d’Arcy, St. Clair. While a cast is looked for, each is
// one word with a capital, as all rules about names expect.

import { escapePattern } from '../../../common/text.ts'
import { SMALL_WORDS_OF_NAMES } from '../speech/short-titles.ts'
import { keyOf, TITLES } from './cast-names.ts'

/** Many write the first of them large where no other name stands before it: Van der Berg, De Winter, De La Cruz. */
const FIRST_LARGE = String.raw`De(?:[\s-]L(?:a|as|os))?|(?:Van|Von|De|Du|Di|Da)(?=[\s-](?:${SMALL_WORDS_OF_NAMES})[\s-])`
const BEGINS = String.raw`(?:(?:${SMALL_WORDS_OF_NAMES}|${FIRST_LARGE}|Ó|Ní|Uí)[\s-]|d[’']){1,3}`
const CAPITAL = String.raw`\p{Lu}[\p{L}\p{M}]+`
const SAID = 'said|asked|replied|answered|cried|whispered|murmured|muttered|added'
/**
 * Only a title or a speech tag tells for sure that the small word belongs to a name. Without a title, St. Francis may be a
 * saint, whom the book calls Francis as well.
 */
const TELLING = [
  String.raw`(?<!\p{L})(?:${TITLES.join('|')})\.?\s(?:${CAPITAL}\s){0,2}?((?:${BEGINS}|St\.\s)${CAPITAL})(?!\p{L})`,
  String.raw`(?<!\p{L})(?:${SAID})\s(?:${CAPITAL}\s){0,2}?(${BEGINS}${CAPITAL})(?!\p{L})`,
  String.raw`(?<![\p{L}\p{M}])(${BEGINS}${CAPITAL})\s(?:${SAID})(?!\p{L})`,
].map(telling => new RegExp(telling, 'gu'))
/** Most paragraphs have no such name at all, which takes a tenth of the time to see. */
const ANY = new RegExp(String.raw`(?:${BEGINS}|St\.\s)\p{Lu}`, 'u')

/** A small letter that no book writes today: de Vil must not become a devil. */
const JOINT = 'ƿ'

const asWord = (name: string) =>
  name
    .toLowerCase()
    .replace(/\.?[\s’'-]/g, JOINT)
    .replace(/^./u, first => first.toUpperCase())

interface JoinedNames {
  join(text: string): string
  /** The names as the book writes them again. */
  part(text: string): string
  partKey(key: string): string
}

/** Null for a book without such names. */
export function joinedNames(paragraphs: readonly string[]): JoinedNames | null {
  const written = new Map<string, string>()
  for (const paragraph of paragraphs.filter(paragraph => ANY.test(paragraph)))
    for (const telling of TELLING) for (const [, name] of paragraph.matchAll(telling)) written.set(asWord(name), name)
  if (!written.size) return null
  const either = ([first, ...rest]: string) =>
    `[${first.toLowerCase()}${first.toUpperCase()}]${escapePattern(rest.join(''))}`
  const names = new RegExp(
    String.raw`(?<![\p{L}\p{M}])(?:${[...written.values()].map(either).join('|')})(?!\p{L})`,
    'gu',
  )
  const words = new RegExp([...written.keys()].join('|'), 'gu')
  const keys = new Map(Array.from(written, ([word, name]) => [keyOf(word), keyOf(name)]))
  const inKeys = new RegExp([...keys.keys()].join('|'), 'gu')
  return {
    join: text => text.replace(names, asWord),
    part: text => text.replace(words, word => written.get(word) ?? word),
    partKey: key => key.replace(inKeys, word => keys.get(word) ?? word),
  }
}
