import {
  asName,
  asWife,
  CAP,
  clsOf,
  firstGender,
  type Gender,
  genderOfClass,
  genderOfName,
  isPreposition,
  isTitled,
  keyOf,
  type NameRecord,
  nameTokens,
  personKey,
  type TitleClass,
} from './cast-names.ts'
import words from './cast-words.json' with { type: 'json' }
import { type Names, namesIn } from './name-evidence.ts'

export interface Person {
  key: string
  name: string
  parts: string[]
  cls?: TitleClass
  /** The class of the title that was written before their full name: Miss Minnie Beebe. */
  styled?: TitleClass
  /** The written forms of the name, in the order met. */
  aliases: Set<string>
  votes: Record<Gender, number>
  /** Quotes given to the person. */
  lines: number
  mentions: number
  /** How often the narration names the person. */
  told: number
  sample: string
  /** Named in a speech tag or a play's label anywhere in the book. */
  tagged: boolean
}

const isDescribed = (person: Person) => person.name.startsWith('The ')

/** The gender that a person's title, first name or votes tell. */
function knownSex(roster: Roster, person: Person) {
  if (person.cls) return genderOfClass(person.cls)
  const sex = firstGender(person.parts[0]) ?? roster.gender(person)
  return sex === 'neutral' ? undefined : sex
}

/** Whether one person can't go by titles of both classes. A doctor or a captain may be a Mr. as well. */
function titlesClash(a: TitleClass | undefined, b: TitleClass | undefined) {
  return a !== undefined && b !== undefined && a !== b && ![a, b].every(cls => cls === 'mr' || cls === 'n')
}

/** Whether the title before a person's full name allows that they are also the one called by this class's title. */
export const mayBeCalled = ({ styled }: Person, cls: TitleClass | undefined) =>
  styled === 'n' || !titlesClash(styled, cls)

/** The people that a book names: who is who, and who was named last. */
export class Roster {
  /** By key, in the order they came in. */
  readonly people = new Map<string, Person>()
  /** Named or speaking last, the latest first. */
  recent: Person[] = []
  /** Titled names that turned out to be someone known by a longer name. */
  private readonly joined = new Map<string, Person>()

  /** Who is meant by each label that surely is a speaker's. */
  labels: ReadonlyMap<string, NameRecord> = new Map()

  constructor(readonly names: Names = namesIn([])) {}

  /** A name as it is meant: Mrs. Rawdon Crawley is a wife where there is a Mr. Rawdon Crawley. */
  private meant(name: NameRecord) {
    return name.parts.length > 1 && clsOf(name.title) === 'mrs' && this.names.men.has(personKey(name))
      ? asWife(name)
      : name
  }

  /** The person under a name's own key. */
  under(name: NameRecord) {
    const key = personKey(this.meant(name))
    return this.people.get(key) ?? this.joined.get(key)
  }

  first(test: (person: Person) => boolean) {
    for (const person of this.people.values()) if (test(person)) return person
    return undefined
  }

  all(test: (person: Person) => boolean) {
    return [...this.people.values()].filter(test)
  }

  /** The person a name refers to, made if new. */
  find(written: NameRecord): Person {
    const known = written.proper && this.people.get(keyOf(written.proper))
    if (known) return known
    const name = this.meant(written)
    const person = this.under(name) ?? this.byOtherName(name) ?? this.add(name)
    if (name.parts.length > 1) person.styled ??= clsOf(name.title)
    return person
  }

  private byOtherName(name: NameRecord) {
    if (isTitled(name)) return this.byTitle(name)
    return name.parts.length > 1 ? this.byLonger(name) : this.byPart(name.parts[0])
  }

  private add(name: NameRecord) {
    const titled = isTitled(name)
    const person: Person = {
      key: personKey(name),
      name: titled ? name.full : name.parts.join(' '),
      parts: name.parts,
      cls: titled ? clsOf(name.title) : undefined,
      aliases: new Set(),
      votes: { male: 0, female: 0 },
      lines: 0,
      mentions: 0,
      told: 0,
      sample: '',
      tagged: false,
    }
    this.people.set(person.key, person)
    return person
  }

  /** Miss Emma after Emma; Mr. Harlow after Rupert Harlow. */
  private byTitle(name: NameRecord) {
    const cls = clsOf(name.title)
    const [part] = name.parts
    const gender = genderOfClass(cls)
    if (cls !== 'n' && (cls === 'miss' || firstGender(part))) {
      const person = this.first(each => {
        if (each.cls || each.parts.length !== 1 || each.parts[0] !== part) return false
        const sex = knownSex(this, each)
        return sex === undefined || sex === gender
      })
      if (person) return person
    }
    if (cls === 'mrs') return undefined
    const family = this.all(
      each =>
        !each.cls &&
        each.parts.length > 1 &&
        each.parts.at(-1) === part &&
        mayBeCalled(each, cls) &&
        !this.names.isAnother(each.key, cls) &&
        (gender ? knownSex(this, each) === gender : each.styled === 'n' || knownSex(this, each) !== 'female'),
    )
    if (family.length !== 1) return undefined
    family[0].cls = cls
    this.joined.set(personKey(name), family[0])
    return family[0]
  }

  /** Rupert Harlow after Harlow or Mr. Harlow: the longer name takes the person over. */
  private byLonger(name: NameRecord) {
    const [first, last] = [name.parts[0], name.parts.at(-1)!]
    const cls = clsOf(name.title)
    const gender = genderOfName(name)
    const candidates = this.all(each => {
      if (each.parts.length !== 1 || (each.parts[0] !== last && each.parts[0] !== first)) return false
      if (each.cls === 'mrs' || each.cls === 'f') return false
      // A surname alone is no lady's.
      if (!each.cls && each.parts[0] === last && genderOfClass(cls) === 'female') return false
      if (cls !== 'n' && titlesClash(cls, each.cls)) return false
      if (each.cls && this.names.isAnother(personKey(name), each.cls)) return false
      const sex = gender && knownSex(this, each)
      return !sex || sex === gender
    })
    if (candidates.length !== 1) return undefined
    const [person] = candidates
    const namesake = (each: Person) =>
      !each.cls &&
      each.parts.length > 1 &&
      each.parts.at(-1) === last &&
      (!gender || firstGender(each.parts[0]) === gender)
    if (person.cls && this.first(namesake)) return undefined
    this.people.delete(person.key)
    if (person.cls) this.joined.set(person.key, person)
    person.key = personKey(name)
    person.parts = name.parts
    person.name = name.parts.join(' ')
    this.people.set(person.key, person)
    return person
  }

  /** Harlow after Rupert Harlow. */
  private byPart(part: string) {
    const found = this.all(({ parts }) => parts[0] === part || (parts.length > 1 && parts.at(-1) === part))
    return (
      found.find(each => !each.cls && each.parts.length === 1) ??
      found.find(each => each.cls === 'mr' || each.cls === 'n') ??
      found.find(each => each.parts[0] === part) ??
      found.find(each => each.parts.length > 1 && knownSex(this, each) === 'male') ??
      (found.length === 1 ? found[0] : undefined)
    )
  }

  /** Counts a name where it is written; a title tells more of the gender than a first name does. */
  mention(name: NameRecord, gender: Gender | 'neutral' | undefined = genderOfName(name)) {
    const person = this.find(name)
    // The gentle Harriet is only Harriet.
    if (!name.proper || person.key !== keyOf(name.proper)) person.aliases.add(name.full)
    person.mentions++
    if (gender && gender !== 'neutral') person.votes[gender] += name.title ? 5 : 2
    this.toFront(person)
    return person
  }

  toFront(person: Person) {
    this.recent = [person, ...this.recent.filter(each => each !== person)].slice(0, 8)
  }

  gender({ votes }: Person) {
    if (!votes.male && !votes.female) return 'neutral'
    return votes.male >= votes.female ? 'male' : 'female'
  }

  /** The person that a he or she most likely means; `not` spoke last. */
  byPronoun(gender: Gender, not?: Person) {
    const alike = this.recent.filter(person => this.gender(person) === gender)
    const others = alike.filter(person => person !== not).slice(0, 3)
    return others.find(person => person.tagged) ?? others[0] ?? alike[0]
  }
}

const NAME_AND_WINDOW = new RegExp(
  String.raw`(?<![\p{L}\p{N}_])((?:(?:Mr|Mrs|Ms|Miss|Dr|Lady|Lord|Sir)\.?\s+)?${CAP}(?:\s+${CAP}){0,2})` +
    String.raw`(?<=[\p{L}\p{N}_])(?![\p{L}\p{N}_])([^.!?“”"]{0,80})`,
  'gu',
)
const NEXT_PRONOUN = /^[.!?”"’]+\s+(?:He|His|She|Her)\b/
const PRONOUN = /\b(?:he|him|his|himself|she|her|hers|herself)\b/gi
const AFTER_PREPOSITION = new RegExp(String.raw`\b(?:${words.prepBefore.join('|')})\s+$`, 'i')

/** How the pronouns in a stretch of a paragraph speak for a man (above 0) or a woman (below). */
function pronounBalance(paragraph: string, from: number, to: number) {
  let balance = 0
  for (const { 0: word, index } of paragraph.slice(from, to).matchAll(PRONOUN)) {
    if (AFTER_PREPOSITION.test(paragraph.slice(Math.max(0, from + index - 12), from + index))) continue
    const weight = /^s?he$/i.test(word) ? 2 : 1
    balance += /^h(?:e|im|is|imself)$/i.test(word) ? weight : -weight
  }
  return balance
}

/** Lets the pronouns after each name in a paragraph vote on the person's gender. */
export function pronounVotes(roster: Roster, paragraph: string) {
  for (const { 0: whole, 1: phrase, index } of paragraph.matchAll(NAME_AND_WINDOW)) {
    if (phrase.includes(' ')) roster.names.noteFullName(phrase)
    const end = index + whole.length
    const next = NEXT_PRONOUN.exec(paragraph.slice(end, end + 20))?.[0].length ?? 0
    const balance = pronounBalance(paragraph, index + phrase.length, end + next)
    const name = balance ? asName(phrase) : null
    if (!name) continue
    const last = name.parts.at(-1)!
    const person = roster.under(name) ?? (name.title ? undefined : roster.first(each => each.parts.includes(last)))
    if (person) person.votes[balance > 0 ? 'male' : 'female']++
  }
}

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
  const isFirstName = owner && !owner.cls && owner.parts.length === 1
  const surname = spokenTo ?? ((isFirstName && roster.names.surnameOf(owner.parts[0])) || owner?.parts.at(-1))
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
