// An AI readily takes two people for one. A merge is refused where the book itself keeps them apart.

import { hasSquareLetters } from '../../../common/language/every-script.ts'
import type { Gender } from '../types.ts'

/** A passer-by: another person in every scene. */
export const GENERIC_RX =
  /^(?:the|an?) (?:(?:old|young|other|first|second|tall|little|big) )?(?:man|woman|gentleman|lady|fellow|boy|girl|voice|stranger|person|someone|somebody|one|men|women)$/i

export const GROUP_RX =
  /\b(?:crowd|people|men|women|voices|others|everyone|everybody|all|soldiers|guards|villagers|children|boys|girls|chorus|audience|mob|group|the two|both|several|students|sailors|servants)\b/i

const HONORIFIC = /^(?:mr|mrs|miss|ms|dr|sir|lady|lord|colonel|captain|mme|madame|herr|frau|fräulein)$/

export interface Person {
  key: string
  name: string
  gender: Gender
  /** How often the narration names them. */
  told?: number
}

export interface Evidence {
  /** In how many chapters a key speaks. */
  chapters(key: string): number
  /** How many of a key's quotes the rules were sure of. */
  sureQuotes(key: string): number
}

export const isNamed = ({ name }: Pick<Person, 'name'>) => !/^(?:the|my|an?) /i.test(name)

function partsOf({ name }: Person) {
  const words =
    name
      .toLowerCase()
      .match(/\S+/g)
      ?.map(word => word.replace(/\.$/, '')) ?? []
  return { title: HONORIFIC.test(words[0] ?? '') ? words[0] : '', words: words.filter(word => !HONORIFIC.test(word)) }
}

/** No blank parts the names of 蘇晚晴, who is called 晚晴. But 老闆娘 is the wife of 老闆, and 張三的母親 the mother of 張三. */
const holds = (long: string, short: string) =>
  long === short || (short.length > 1 && hasSquareLetters(short) && long.endsWith(short) && !/[的の]/.test(long))

/** "Holmes" and "Sherlock Holmes" are one name; "Mrs. Bennet" and "Miss Bennet" are two. */
function haveOneName(one: Person, other: Person) {
  const length = ({ words }: { words: string[] }) => words.join(' ').length
  const [short, long] = [partsOf(one), partsOf(other)].sort(
    (a, b) => a.words.length - b.words.length || length(a) - length(b),
  )
  if (short.title && long.title && short.title !== long.title) return false
  return short.words.length > 0 && short.words.every(word => long.words.some(name => holds(name, word)))
}

/** Whether two people share any word of their names but a title. */
export const haveCommonName = (one: Person, other: Person) =>
  partsOf(one).words.some(word => word !== 'the' && partsOf(other).words.includes(word))

function whyNotTheNarrator({ key, told = 0 }: Person, evidence: Evidence) {
  const tags = evidence.sureQuotes(key)
  if (tags >= 3) return `named in ${tags} speech tags`
  return told >= 6 ? `named ${told} times in the telling` : null
}

/** Why a merge may not go ahead; null when it may. */
export function mergeRefusal(from: Person, into: Person | 'narrator', evidence: Evidence) {
  if (into === 'narrator') return whyNotTheNarrator(from, evidence)
  const both = [from, into]
  if (both.every(isNamed) && !haveOneName(from, into)) return 'two named people'
  if (from.gender !== into.gender && both.every(({ gender }) => gender !== 'neutral')) return 'a man and a woman'
  const passersBy = both.filter(({ name }) => GENERIC_RX.test(name))
  if (!both.some(isNamed) && !passersBy.length && from.name.toLowerCase() !== into.name.toLowerCase())
    return 'two different roles'
  const everywhere = passersBy.find(({ key }) => evidence.chapters(key) > 2)
  return everywhere ? `a different “${everywhere.name}” in many chapters` : null
}
