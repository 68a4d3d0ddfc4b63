import type { QuotePart } from '../speech/segment.ts'
import {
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
import { leaning, type Names, namesIn, type Vote } from './name-evidence.ts'

export interface Person {
  key: string
  name: string
  parts: string[]
  cls?: TitleClass
  /** What their title, their first name or the pronouns after their name tell. */
  sex?: Gender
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

const named = (name: NameRecord) => ({
  key: personKey(name),
  name: isTitled(name) ? name.full : name.parts.join(' '),
  parts: name.parts,
})

/** The people that a book names: who is who, and who was named last. */
export class Roster {
  /** By key, in the order they came in. */
  readonly people = new Map<string, Person>()
  /** Named or speaking last, the latest first. */
  recent: Person[] = []
  /** Names that turned out to be someone known by another one. */
  private readonly joined = new Map<string, Person>()

  /** Who is meant by each label that surely is a speaker's. */
  labels: ReadonlyMap<string, NameRecord> = new Map()
  /** A paragraph's parts → the names in the tags beside its quotes, where there are several. */
  readonly beside = new Map<readonly QuotePart[], readonly NameRecord[]>()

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

  /** Whom a name means already. */
  known(name: NameRecord) {
    return this.under(name) ?? (name.title || name.parts.length > 1 ? undefined : this.byPart(name.parts[0]))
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
    return this.under(name) ?? this.byOtherName(name) ?? this.add(name)
  }

  private sexOf(name: NameRecord) {
    const [first, ...others] = name.parts
    return (
      genderOfName(name) ??
      this.names.sexOf(personKey(name)) ??
      (others.length ? this.names.sexOf(keyOf(first)) : undefined)
    )
  }

  /**
   * Whether a surname, alone or behind a title of this class, may mean the person of a longer name. It is the man's,
   * unless the book calls a woman by it.
   */
  private mayMean(
    cls: TitleClass | undefined,
    sex: Gender | undefined,
    parts: readonly string[],
    theirs: Gender | undefined,
  ) {
    if (cls === 'mrs' || cls === 'f' || this.names.isAnother(parts, cls)) return false
    return !theirs || theirs === (sex ?? 'male') || (cls === 'n' && this.names.isCalled(cls, parts.join(' ')))
  }

  private byOtherName(name: NameRecord) {
    if (isTitled(name)) return this.byTitle(name)
    return name.parts.length > 1 ? this.byLonger(name) : this.byPart(name.parts[0])
  }

  private add(name: NameRecord) {
    const person: Person = {
      ...named(name),
      cls: isTitled(name) ? clsOf(name.title) : undefined,
      sex: this.sexOf(name),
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
    const sex = this.sexOf(name)
    if (cls === 'miss' || cls === 'f' || (cls !== 'n' && firstGender(part))) {
      const person = this.first(each => !each.cls && each.parts[0] === part && each.sex === sex)
      if (person) return person
    }
    const family = this.all(({ cls: title, parts, sex: theirs }) => {
      if (title || parts.at(-1) !== part) return false
      return this.mayMean(cls, sex, parts, theirs ?? (parts.length > 1 ? undefined : 'male'))
    })
    if (family.length !== 1) return undefined
    const [person] = family
    person.cls = cls
    if (person.parts.length > 1) this.joined.set(personKey(name), person)
    else this.rename(person, name)
    return person
  }

  /** Harlow or Mr. Harlow, who turns out to be Rupert Harlow. */
  byShorter(name: NameRecord) {
    const [first, last] = [name.parts[0], name.parts.at(-1)!]
    const sex = this.sexOf(name)
    const [person, ...others] = this.all(({ parts, cls, sex: theirs }) => {
      if (parts.length > 1 || cls === 'mrs' || cls === 'f') return false
      if (parts[0] === last) return this.mayMean(cls, theirs, name.parts, sex)
      // They taught Aunt Hilary Latin.
      return parts[0] === first && (this.names.surnameOf(first) ?? last) === last && (!sex || !theirs || sex === theirs)
    })
    const namesake = (each: Person) =>
      !each.cls && each.parts.length > 1 && each.parts.at(-1) === last && (!sex || each.sex === sex)
    return others.length || (person?.cls && this.first(namesake)) ? undefined : person
  }

  /** The longer name takes the person over. */
  private byLonger(name: NameRecord) {
    const person = this.byShorter(name)
    if (person?.cls || person?.parts[0] === name.parts[0]) this.joined.set(person.key, person)
    return person && this.rename(person, name)
  }

  private rename(person: Person, name: NameRecord) {
    this.people.delete(person.key)
    Object.assign(person, named(name), { sex: this.sexOf(name) ?? person.sex })
    this.people.set(person.key, person)
    return person
  }

  /** Whom a name of one word may mean. */
  private calledBy(part: string) {
    const sex = firstGender(part) ?? this.names.sexOf(keyOf(part))
    return this.all(each => {
      const { parts, cls, sex: theirs } = each
      if (parts.length > 1 && parts[0] === part) return !sex || !theirs || sex === theirs
      if (parts.at(-1) !== part || cls === 'mrs') return false
      return parts.length > 1 ? this.mayMean(undefined, sex, parts, theirs) : (theirs ?? 'male') === (sex ?? 'male')
    })
  }

  /** Harlow after Rupert Harlow. */
  private byPart(part: string) {
    const found = this.calledBy(part)
    return (
      found.find(({ cls }) => cls === 'mr' || cls === 'n') ?? found.find(({ parts }) => parts[0] === part) ?? found[0]
    )
  }

  /** Whether a surname may as well mean somebody else: Harlow where there are two brothers. */
  isShared({ title, parts: [part, ...others] }: NameRecord) {
    if (title || others.length || this.people.has(keyOf(part))) return false
    return this.calledBy(part).filter(({ parts }) => parts.at(-1) === part).length > 1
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
    return leaning(votes) ?? 'neutral'
  }

  /** The person that a he or she most likely means; `not` spoke last. */
  byPronoun(gender: Gender, not?: Person) {
    const alike = this.recent.filter(person => this.gender(person) === gender)
    const others = alike.filter(person => person !== not).slice(0, 3)
    return others.find(person => person.tagged) ?? others[0] ?? alike[0]
  }
}

/** Lets the pronouns after each name vote on the person's gender. */
export function pronounVotes(roster: Roster, votes: readonly Vote[]) {
  for (const { name, gender } of votes) {
    const person = roster.known(name) ?? (name.parts.length > 1 ? roster.byShorter(name) : undefined)
    if (person) person.votes[gender]++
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
