// Two names of one person, found once the whole book is read.

import { genderOfClass, keyOf } from './cast-names.ts'
import { mayBeCalled, type Person, type Roster } from './cast-roster.ts'

/** The one Mr., Miss or Captain of a surname who can be the person of this name, when nobody else can. */
function titledSelf(roster: Roster, self: Person, sex: string) {
  const last = self.parts.at(-1)
  const titled = roster.all(
    person =>
      (person.cls === 'mr' || person.cls === 'miss') &&
      person.parts.length === 1 &&
      person.parts[0] === last &&
      genderOfClass(person.cls) === sex,
  )
  const isOther = roster.names.isAnother(self.key, titled[0]?.cls) || !mayBeCalled(self, titled[0]?.cls)
  if (titled.length || self.parts.length > 1) return titled.length === 1 && !isOther ? titled[0] : undefined
  const ranked = roster.all(person => person.cls === 'n' && person.parts.length === 1 && person.parts[0] === last)
  return ranked.length === 1 && [sex, 'neutral'].includes(roster.gender(ranked[0])) ? ranked[0] : undefined
}

/**
 * Ralph for Mr. Denham, where the book writes Ralph Denham and no other man's first name before Denham. A Miss Vane
 * whose sister goes by Miss Emma is the sister of Emma.
 */
function firstNameOf(roster: Roster, { cls, parts: [surname] }: Person, merges: ReadonlyMap<Person, Person>) {
  const sex = genderOfClass(cls)
  const family = roster.all(
    person =>
      !person.cls &&
      !person.name.startsWith('The ') &&
      !merges.has(person) &&
      roster.names.surnameOf(person.parts[0]) === surname,
  )
  const alike = family.filter(person => roster.gender(person) !== (sex === 'male' ? 'female' : 'male'))
  const [self] = alike
  const isSelf =
    alike.length === 1 &&
    self.parts.length === 1 &&
    roster.gender(self) === sex &&
    !roster.names.isCalled(cls, self.parts[0]) &&
    !roster.names.isAnother(keyOf(`${self.parts[0]} ${surname}`), cls)
  return isSelf ? self : undefined
}

/** Finds who turned out to be one person under two names: each person that goes, and the one they go into. */
function findMerges(roster: Roster) {
  const merges = new Map<Person, Person>()
  const people = [...roster.people.values()]
  for (const person of people) {
    if (person.cls || /^(?:The|My) /.test(person.name)) continue
    const { parts } = person
    const long = parts.length > 1
    const others = people.filter(each => each !== person)
    const short = long && others.find(each => !each.cls && each.parts.length === 1 && each.parts[0] === parts[0])
    if (short) {
      merges.set(person, short)
      continue
    }
    const sex = roster.gender(person)
    const namesake =
      long &&
      others.some(
        each => !each.cls && each.parts.length > 1 && each.parts.at(-1) === parts.at(-1) && roster.gender(each) === sex,
      )
    const titled = namesake ? undefined : titledSelf(roster, person, sex)
    if (titled) merges.set(person, titled)
  }
  const targets = new Set(merges.values())
  for (const person of people) {
    if ((person.cls !== 'mr' && person.cls !== 'miss') || person.parts.length > 1 || targets.has(person)) continue
    const self = person.lines ? firstNameOf(roster, person, merges) : undefined
    if (self && !merges.has(self)) merges.set(person, self)
  }
  return merges
}

/** Makes one person of each two who turned out to be one; gives whom anybody met so far is now. */
export function mergeNames(roster: Roster) {
  const merges = findMerges(roster)
  const goal = (person: Person) => {
    let end = person
    for (let step = 0; step < 5 && merges.has(end); step++) end = merges.get(end)!
    return end
  }
  for (const a of merges.keys()) {
    const b = goal(a)
    if (a.parts.length > 1 && a.lines >= b.lines) b.name = a.name
    b.lines += a.lines
    b.mentions += a.mentions
    b.told += a.told
    b.votes.male += a.votes.male
    b.votes.female += a.votes.female
    for (const alias of [a.name, ...a.aliases]) b.aliases.add(alias)
    b.sample ||= a.sample
    b.tagged ||= a.tagged
    roster.people.delete(a.key)
  }
  return goal
}
