// A surname may begin with small words: de Winter, van der Berg, Ó Faoláin. While a cast is looked for, each is one word
// with a capital, as all rules about names expect.

import { SMALL_WORDS_OF_NAMES } from '../speech/short-titles.ts'
import { keyOf, TITLES } from './cast-names.ts'

const SURNAME = String.raw`(?:(?:${SMALL_WORDS_OF_NAMES}|Ó|Ní|Nic|Uí)[\s-]){1,3}\p{Lu}[\p{L}\p{M}]+`
const SAID = 'said|asked|replied|answered|cried|whispered|murmured|muttered|added'
/** Only a title or a speech tag tells for sure that the small word belongs to a name. */
const TELLING = new RegExp(
  String.raw`(?<!\p{L})(?:(?:${TITLES.join('|')})\.?|${SAID})\s(?:\p{Lu}[\p{L}\p{M}]+\s){0,2}(${SURNAME})(?!\p{L})`,
  'gu',
)

/** A small letter that no book writes today: de Vil must not become a devil. */
const JOINT = 'ƿ'

const asWord = (name: string) =>
  name
    .toLowerCase()
    .replace(/[\s-]/g, JOINT)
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
  for (const paragraph of paragraphs)
    for (const [, name] of paragraph.matchAll(TELLING)) written.set(asWord(name), name)
  if (!written.size) return null
  const either = (name: string) => `[${name[0]}${name[0].toUpperCase()}]${name.slice(1)}`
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
