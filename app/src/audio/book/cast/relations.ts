// Whom a tag means that names nobody: said his wife.

import { CAP, clsOf, genderOfClass, isPreposition, keyOf, nameTokens } from './cast-names.ts'
import type { Person, Roster } from './cast-roster.ts'

const isDescribed = (person: Person) => person.name.startsWith('The ')

const RELATION = /^(his|her|their)\s+(wife|lady|husband|mother|father|ladyship|lordship)$/i
const SPOKEN_TO = new RegExp(
  String.raw`^[^a-zA-Z\d_]*(?:(?:[Mm]y|[Oo]h|[Dd]ear)\s+)*(Mr|Mrs|Miss|Sir|Lady|Lord)\.?\s+(${CAP})`,
  'u',
)
const most = (people: Person[], weight: (person: Person) => number) =>
  people.reduce<Person | undefined>((best, each) => (best && weight(best) >= weight(each) ? best : each), undefined)

/** The person a relation means: said his wife. `quote` is what was said with it. */
export function relationOf(roster: Roster, phrase: string, quote: string): Person | undefined {
  const tokens = nameTokens(phrase.trim())
  const cut = tokens.findIndex((word, n) => n > 1 && (isPreposition(word) || /^[a-z]{3,}ly$/.test(word)))
  const [, whose, what] = RELATION.exec((cut < 0 ? tokens : tokens.slice(0, cut)).join(' ')) ?? []
  if (!what) return undefined
  const relation = what.toLowerCase()

  if (/ship$/.test(relation)) {
    const word = relation === 'ladyship' ? /^Lady\b/ : /^Lord\b/
    const called = (person: Person) => [...person.aliases].some(alias => word.test(alias))
    return roster.recent.find(called) ?? most(roster.all(called), person => person.mentions)
  }

  const gender = { his: 'male', her: 'female' }[whose.toLowerCase()]
  const cls = /^(?:husband|father)$/.test(relation) ? 'mr' : 'mrs'
  const [, title, name] = SPOKEN_TO.exec(quote) ?? []
  const spokenTo = name && (!gender || genderOfClass(clsOf(title)) === gender) ? name : undefined
  const owner = spokenTo
    ? undefined
    : roster.recent.find(person => !isDescribed(person) && (!gender || roster.gender(person) === gender))
  const surname = spokenTo ?? owner?.surname ?? owner?.parts.at(-1)
  if (!surname) return undefined
  const known = roster.people.get(keyOf(`${cls} ${surname}`))
  if (known) return known
  if (spokenTo) {
    const written = cls === 'mr' ? 'Mr' : 'Mrs'
    return roster.mention({ title: written, parts: [surname], full: `${written}. ${surname}` })
  }
  if (!owner || owner.cls || owner.parts.length > 1 || !/^(?:mother|father)$/.test(relation)) return undefined
  return (
    roster.recent.find(person => person !== owner && person.cls === cls) ??
    most(
      roster.all(person => person.cls === cls),
      person => person.lines + person.mentions,
    )
  )
}
