// Two names of one person, found once the whole book is read.

import { genderOfClass } from './cast-names.ts'
import type { Person, Roster } from './cast-roster.ts'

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
    !roster.names.isAnother([self.parts[0], surname], cls)
  return isSelf ? self : undefined
}

/** Finds who turned out to be one person under two names: each person that goes, and the one they go into. */
function findMerges(roster: Roster) {
  const merges = new Map<Person, Person>()
  const untitled = roster.all(({ cls, name }) => !cls && !/^(?:The|My) /.test(name))
  for (const person of untitled) {
    const short = untitled.find(({ parts }) => parts.length === 1 && parts[0] === person.parts[0])
    if (short && short !== person) merges.set(person, short)
  }
  for (const person of roster.all(
    ({ cls, parts, lines }) => (cls === 'mr' || cls === 'miss') && parts.length === 1 && lines > 0,
  )) {
    const self = firstNameOf(roster, person, merges)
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
