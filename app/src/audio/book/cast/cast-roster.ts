import type { QuotePart } from '../speech/segment.ts'
import {
  asWife,
  clsOf,
  firstGender,
  type Gender,
  genderOfClass,
  genderOfName,
  isTitled,
  keyOf,
  type NameRecord,
  personKey,
  type TitleClass,
} from './cast-names.ts'
import { leaning, type Names, namesIn, OFTEN, type Vote } from './name-evidence.ts'

export interface Person {
  key: string
  name: string
  parts: string[]
  /** What the book calls them after their first name: Denham, though it mostly says Ralph. */
  surname?: string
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

const named = (name: NameRecord) => ({
  key: personKey(name),
  name: isTitled(name) ? name.full : name.parts.join(' '),
  parts: name.parts,
})

/** What tells whether two names are one person's. */
type Called = Pick<Person, 'parts' | 'surname' | 'cls' | 'sex'>

/** The people that a book names: who is who, and who was named last. */
export class Roster {
  /** By key, in the order they came in. */
  readonly people = new Map<string, Person>()
  /** Named or speaking last, the latest first. */
  recent: Person[] = []
  /** The keys of the other names that people turned out to have. */
  private readonly alsoCalled = new Map<string, Person>()

  /** Who is meant by each label that surely is a speaker's. */
  labels: ReadonlyMap<string, NameRecord> = new Map()
  /** A paragraph's parts → the names in the tags beside its quotes, where there are several. */
  readonly beside = new Map<readonly QuotePart[], readonly NameRecord[]>()

  /** Two names → how often one of them speaks right after the other. */
  private readonly answers = new Map<string, number>()

  constructor(readonly names: Names = namesIn([])) {}

  all(test: (person: Person) => boolean) {
    return [...this.people.values()].filter(test)
  }

  /** The person who goes by just this name. */
  under(name: NameRecord) {
    const key = personKey(this.meant(name))
    return this.people.get(key) ?? this.alsoCalled.get(key)
  }

  /** Whom a name means already. */
  known(name: NameRecord): Person | undefined {
    return this.under(name) ?? this.meantBy(name)[0]
  }

  /** The person a name refers to, made if new. */
  find(written: NameRecord): Person {
    const name = this.meant(written)
    const known = this.under(name)
    if (known) return known
    const [person] = this.meantBy(name)
    return person ? this.call(person, name) : this.add(name)
  }

  /** Brings in everybody who speaks, by their names in reading order. Who has a surname is known before it is met alone. */
  meet(written: readonly NameRecord[]) {
    const names = [...new Map(written.map(name => [name.full, name])).values()]
    const isWord = ({ title, parts }: NameRecord) => !title && parts.length === 1
    const surnames = new Set(names.map(name => (isWord(name) ? this.surnameAfter(name) : name.parts.at(-1))))
    const rank = (name: NameRecord) => {
      if (!isWord(name)) return name.parts.length > 1 ? 0 : 2
      return surnames.has(name.proper ?? name.parts[0]) && this.called(name).sex !== 'female' ? 3 : 1
    }
    for (const name of names.toSorted((a, b) => rank(a) - rank(b))) this.find(name)
    for (const person of new Set(names.map(name => this.find(name)))) {
      person.tagged = true
      this.people.delete(person.key)
      this.people.set(person.key, person)
    }
  }

  answer(before: NameRecord, after: NameRecord) {
    const both = `${before.full} ${after.full}`
    this.answers.set(both, (this.answers.get(both) ?? 0) + 1)
  }

  private talk(one: string, other: string) {
    return (this.answers.get(`${one} ${other}`) ?? 0) + (this.answers.get(`${other} ${one}`) ?? 0)
  }

  /** Whether a surname may as well mean somebody else: Harlow where there are two brothers. */
  isShared(name: NameRecord) {
    return !name.title && name.parts.length === 1 && !this.people.has(personKey(name)) && this.meantBy(name).length > 1
  }

  /**
   * A name as it is meant: the gentle Harriet is only Harriet, and Mrs. Rawdon Crawley a wife where there is a Mr. Rawdon
   * Crawley.
   */
  private meant(name: NameRecord): NameRecord {
    const { title, parts, proper } = name
    if (proper) {
      const plain = { title: '', parts: [proper], full: proper }
      return this.known(plain) ? plain : name
    }
    return parts.length > 1 && clsOf(title) === 'mrs' && this.names.men.has(personKey(name)) ? asWife(name) : name
  }

  /** What the book calls somebody after the one word that is their name here. */
  private surnameAfter({ descriptor, parts }: NameRecord) {
    return descriptor ? undefined : this.names.surnameOf(parts[0])
  }

  private called(name: NameRecord): Called {
    const { parts } = name
    return {
      parts,
      surname: parts.length > 1 ? parts.at(-1) : undefined,
      cls: isTitled(name) ? clsOf(name.title) : undefined,
      sex:
        name.gender ??
        genderOfClass(clsOf(name.title)) ??
        this.names.sexOf(personKey(name)) ??
        this.names.sexOf(keyOf(parts[0])) ??
        firstGender(parts[0]),
    }
  }

  /** Everybody whom a name may mean, the likeliest first. Only a surname alone is somebody's where several have it. */
  private meantBy(name: NameRecord): Person[] {
    const called = this.called(this.meant(name))
    const { parts, cls, sex = 'male' } = called
    const found = this.all(person => this.isShort(called, person) || this.isShort(person, called))
    if (found.length < 2) return found
    const isFirstName = (each: Person) => each.parts[0] === parts[0] && each.parts.length !== parts.length
    if (cls || parts.length > 1) return found.filter(isFirstName).slice(0, 1)
    const rank = (each: Person) => (each.cls ? 0 : isFirstName(each) ? 1 : 2)
    // Harlow is neither Rupert nor Edwin where the book calls both so.
    const isCalledSo = (each: Person) => !!each.cls || each.parts.length > 1 || each.parts[0] === parts[0]
    return found.filter(each => (each.sex ?? 'male') === sex && isCalledSo(each)).sort((a, b) => rank(a) - rank(b))
  }

  /** Miss Emma and Uncle Tom, but no Dr. Tom; Sir Percival where there is a Sir Percival Glyde. */
  private standsBeforeFirstName(cls: TitleClass, word: string) {
    const { names } = this
    if (cls === 'miss' || cls === 'f' || (cls !== 'n' && firstGender(word))) return true
    return names.isCalled(cls, `${word} ${names.surnameOf(word)}`)
  }

  /**
   * Whether a word, perhaps behind a title, is short for another name: Mr. Harlow for Harlow; Rupert, Harlow or
   * Mr. Harlow for Rupert Harlow.
   */
  private isShort({ parts: [word, ...more], cls, sex }: Called, long: Called) {
    const { names } = this
    const { parts, surname } = long
    const [first] = parts
    const isFull = parts.length > 1
    if (more.length || (cls && long.cls) || (sex && long.sex && sex !== long.sex)) return false
    if (first === word) {
      // A wife is called by the surname alone only where the book says so.
      if (!isFull) return !!cls && !long.cls && (cls !== 'mrs' || long.sex === 'female')
      // They taught Aunt Hilary Latin.
      return (!cls || this.standsBeforeFirstName(cls, word)) && (names.surnameOf(word) ?? surname) === surname
    }
    if (surname !== word || cls === 'mrs' || cls === 'f' || names.isAnother([first, word], cls)) return false
    // Professor Brandt is Ilse where the book writes Professor Ilse Brandt.
    if (cls === 'n' && names.isCalled(cls, `${first} ${word}`)) return true
    // Ralph is Mr. Denham where the book writes Ralph Denham. But Miss Vane, whose sister is Miss Emma, is not Emma.
    if (!isFull && cls) return (cls === 'mr' || cls === 'miss') && sex === long.sex && !this.isToldApart(cls, long)
    // So is a bare Denham where it does so again and again, unless the two talk to each other, or he is Denham Fry.
    if (!isFull && (!names.isFullName(first, word) || names.isFullName(word) || this.talk(first, word) >= OFTEN))
      return false
    return long.sex !== 'female' || sex === 'female'
  }

  /**
   * Whether the book tells somebody from Miss Vane as Miss Emma. Where her sisters are told apart so, Miss Vane may be
   * Miss Emma once in a while.
   */
  private isToldApart(cls: TitleClass, { parts: [first], surname }: Called) {
    const { names } = this
    const isSister = (each: Person) => each.surname === surname && names.isOften(cls, each.parts[0])
    return cls === 'miss' && this.all(isSister).length ? names.isOften(cls, first) : names.isCalled(cls, first)
  }

  private add(name: NameRecord) {
    const called = this.called(name)
    const person: Person = {
      ...named(name),
      ...called,
      surname: called.surname ?? (called.cls ? undefined : this.surnameAfter(name)),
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

  /** Gives a person another name. They go by it from now on where it tells more: Rupert Harlow after Harlow. */
  private call(person: Person, name: NameRecord) {
    const { parts, surname, cls, sex } = this.called(name)
    const [word] = parts
    const isSurname = cls && !this.standsBeforeFirstName(cls, word)
    person.sex ??= sex
    if (isSurname) person.cls ??= cls
    const tellsMore = parts.length > person.parts.length || (isSurname && person.parts[0] === word)
    this.alsoCalled.set(tellsMore ? person.key : personKey(name), person)
    if (tellsMore) {
      this.people.delete(person.key)
      Object.assign(person, named(name), { surname })
      this.people.set(person.key, person)
    } else if (!person.parts.includes(word)) {
      person.parts = [...person.parts, word]
      this.alsoCalled.set(keyOf(person.parts.join(' ')), person)
    }
    return person
  }

  /** Counts a name where it is written; a title tells more of the gender than a first name does. */
  mention(written: NameRecord, gender: Gender | 'neutral' | undefined = genderOfName(written)) {
    const name = this.meant(written)
    const person = this.find(name)
    person.aliases.add(name.full)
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
  const known = new Map<string, Person | undefined>()
  for (const { name, gender } of votes) {
    if (!known.has(name.full)) known.set(name.full, roster.known(name))
    const person = known.get(name.full)
    if (person) person.votes[gender]++
  }
}
