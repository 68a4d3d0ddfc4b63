import { createRequire } from 'node:module'

/** Marks where a word of letters may be broken by putting `mark` there. */
export type Hyphenate = (word: string, mark: string) => string

const OWN = new Set(['es', 'fr', 'de', 'it', 'pt', 'nl', 'sv', 'pl', 'ru', 'da', 'fi', 'cs', 'ca'])
const NAMED = new Map([
  ['en', 'en-us'],
  ['en-us', 'en-us'],
  ['en-ca', 'en-us'],
  ['nb', 'nb'],
  ['no', 'nb'],
  ['nn', 'nb'],
])
const loaded = new Map<string, Hyphenate | null>()

/** The pattern set that running text is broken by; a region keeps its language's, and English outside North America is British. */
export function patternsFor(language?: string | null) {
  const tag = (language || 'en').trim().toLowerCase().replaceAll('_', '-')
  const [first = ''] = tag.split('-')
  return NAMED.get(tag) ?? (first === 'en' ? 'en-gb' : (NAMED.get(first) ?? (OWN.has(first) ? first : '')))
}

/** The English patterns give "lo-g-book" and "gra-ph-er": no break beside a part that nobody could say. */
const sayable = (broken: string, mark: string) =>
  broken.split(mark).reduce((out, part, at, all) => {
    const spoken = [all[at - 1], part].every(one => /[aeiouy]/i.test(one ?? ''))
    return out + (spoken ? mark : '') + part
  })

function load(set: string): Hyphenate | null {
  try {
    const { hyphenateSync } = createRequire(import.meta.url)(`hyphen/${set}/index.js`)
    const plain: Hyphenate = (word, mark) => hyphenateSync(word, { hyphenChar: mark })
    return set.startsWith('en') ? (word, mark) => sayable(plain(word, mark), mark) : plain
  } catch {
    return null
  }
}

/** The hyphenation of a language, also of those whose running text is never broken; null where there is none. */
export function hyphenator(language?: string | null) {
  const set = patternsFor(language) || /^[a-z]{2,3}(?![a-z])/i.exec(language ?? '')?.[0].toLowerCase()
  if (!set) return null
  if (!loaded.has(set)) loaded.set(set, load(set))
  return loaded.get(set) ?? null
}
