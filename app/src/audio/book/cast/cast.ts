import { isLeftOpen, LABEL_RX, type QuotePart, quoteParts } from '../speech/segment.ts'
import { asDescriptor, asName, CAP, type Gender, genderOfClass, genderOfName, type NameRecord } from './cast-names.ts'
import { mayBeCalled, type Person, pronounVotes, Roster, relationOf, titledMen } from './cast-roster.ts'
import { carryTag, headTag, type Tag, tailTag } from './cast-tags.ts'

export { asDescriptor, asName, genderOfName, keyOf } from './cast-names.ts'
export { QUOTE_HEAD, QUOTE_TAIL } from './cast-tags.ts'

export interface ScannedMember {
  key: string
  name: string
  gender: Gender | 'neutral'
  aliases: string[]
  /** The quotes given to them. */
  lines: number
  minor: boolean
  sample: string
  /** How often the narration names them. */
  told: number
}

export interface CastScan {
  cast: ScannedMember[]
  /** Chapter id → quote key → cast key; the narrator's quotes have none. */
  attribution: Record<string, Record<string, string>>
  /** Chapter id → the quotes whose speaker is a guess, or not found. */
  unsure: Record<string, string[]>
}

type Speaker = Person | 'narrator'

interface Pick {
  who: Speaker
  sure: boolean
}

/** The person that a paragraph's narration opens with. */
interface Beat {
  name: NameRecord
  person?: Person
  gender?: Gender | 'neutral'
}

/** What one person says at a stretch: a paragraph's quotes, and those of the next ones while the last is left open. */
interface Speech {
  pick: Pick | null
  paragraphs: { at: number; quotes: QuotePart[] }[]
}

interface TagContext {
  /** Who spoke last. */
  not?: Person
  beat?: Beat | null
  quote: string
}

const TITLE = String.raw`(?:(?:Mr|Mrs|Ms|Miss|Dr|Lady|Lord|Sir|Captain)\.?\s+)?`
const NARRATION_NAME = new RegExp(String.raw`(?<![^\s(])${TITLE}${CAP}(?:\s+${CAP}){0,2}`, 'gu')
const OPENING_NAME = new RegExp(String.raw`^\s*(${TITLE}${CAP}(?:\s+${CAP}){0,2})\s+[a-z]`, 'u')
const OPENING_DESCRIPTION =
  /^\s*((?:The|Our|My|His|Her)\s+(?:[a-z]+\s+){0,2}(?:[a-z]{3,}|\p{Lu}\p{Ll}{2,}(?:\s+\p{Lu}\p{Ll}+){0,2}))\s+[a-z]/u

const narrationOf = (parts: readonly QuotePart[]) =>
  parts
    .filter(part => part.kind === 'narration')
    .map(part => part.text)
    .join(' ')

const labelOf = (part: QuotePart) => (LABEL_RX.test(part.text) ? part.text.slice(0, -1) : null)

/** The companion of a narrator who doesn't name them: whoever the book has had most to do with. */
function companion(roster: Roster) {
  const weight = (person: Person) => person.lines + person.mentions
  return roster
    .all(person => !person.name.startsWith('The ') && (person.tagged || person.lines > 0))
    .reduce<Person | null>((best, person) => (best && weight(best) >= weight(person) ? best : person), null)
}

function speakerFromPhrase(roster: Roster, phrase: string, quote: string): Pick | null {
  const related = relationOf(roster, phrase, quote)
  if (related) {
    roster.toFront(related)
    return { who: related, sure: false }
  }
  const described = asDescriptor(phrase)
  if (described?.companion) {
    const friend = companion(roster)
    if (friend) {
      roster.toFront(friend)
      return { who: friend, sure: false }
    }
  } else if (described) return { who: roster.mention(described, described.gender), sure: true }
  const name = asName(phrase)
  return name && { who: roster.mention(name), sure: true }
}

/** The speaker that a tag tells. Reading it counts as naming the person, whether the pick is taken or not. */
function speakerFromTag(roster: Roster, { phrase, pronoun }: Tag, { not, beat, quote }: TagContext): Pick | null {
  if (phrase) return speakerFromPhrase(roster, phrase, quote)
  const said = pronoun?.toLowerCase()
  if (said === 'i' || said === 'we') return { who: 'narrator', sure: true }
  if (said !== 'he' && said !== 'she') return null
  const gender = said === 'he' ? 'male' : 'female'
  if (beat && (beat.gender ?? (beat.person && roster.gender(beat.person))) === gender)
    return { who: beat.person ?? roster.mention(beat.name, gender), sure: true }
  const recent = roster.byPronoun(gender, not)
  if (recent) return { who: recent, sure: false }
  const unknown = roster.recent.find(person => person !== not && roster.gender(person) === 'neutral')
  if (!unknown) return null
  unknown.votes[gender]++
  return { who: unknown, sure: false }
}

function beatOf(roster: Roster, parts: readonly QuotePart[]): Beat | null {
  const narration = narrationOf(parts)
  const genderOf = (person?: Person) => person && roster.gender(person)
  const name = asName(OPENING_NAME.exec(narration)?.[1] ?? '')
  if (name) {
    const [part] = name.parts
    const person =
      roster.under(name) ??
      (name.title || name.parts.length > 1
        ? undefined
        : roster.first(each => each.parts.length > 1 && each.parts.includes(part)))
    if (person || name.title || name.full.startsWith('The '))
      return { name, person, gender: genderOfName(name) ?? genderOf(person) }
  }
  const described = asDescriptor(OPENING_DESCRIPTION.exec(narration)?.[1] ?? '')
  if (!described || described.companion) return null
  const person = roster.under(described)
  return { name: described, person, gender: described.gender ?? genderOf(person) }
}

/** Marks everyone who is named in a tag or a label anywhere in the book. */
function findTagged(roster: Roster, parts: readonly QuotePart[]) {
  parts.forEach((part, n) => {
    if (part.kind === 'quote') return
    const next = parts[n + 1]?.kind === 'quote'
    const phrases = [
      n > 0 ? tailTag(part.text)?.phrase : null,
      next ? headTag(part.text)?.phrase : null,
      n === parts.length - 1 ? carryTag(parts)?.phrase : null,
      next ? labelOf(part) : null,
    ]
    for (const phrase of phrases) {
      const name = phrase && (asDescriptor(phrase) ?? asName(phrase))
      if (name && !name.companion) roster.find(name).tagged = true
    }
  })
}

/** Counts the people that a paragraph's narration names. */
function countNames(roster: Roster, parts: readonly QuotePart[]) {
  for (const { kind, text } of parts) {
    if (kind === 'quote') continue
    for (const [phrase] of text.matchAll(NARRATION_NAME)) {
      const name = asName(phrase)
      if (name && (name.title || roster.under(name))) roster.mention(name).told++
    }
    for (const [word] of text.matchAll(/\b(?:pap|grandpap)\b/g)) {
      const person = roster.mention(asName(word)!, 'male')
      person.tagged = true
      person.told++
    }
  }
}

/** The speaker that the labels and tags beside a paragraph's quotes tell; the first sure one ends the search. */
function speakerBeside(roster: Roster, parts: readonly QuotePart[], not: Person | undefined, beat: Beat | null) {
  let pick: Pick | null = null
  const take = (found: Pick | null) => {
    if (found && (!pick || found.sure)) pick = found
  }
  const sure = () => pick?.sure === true
  for (const [n, part] of parts.entries()) {
    if (part.kind === 'quote') continue
    const before = parts[n - 1]
    const after = parts[n + 1]
    const label = after && asName(labelOf(part) ?? '')
    if (label) take({ who: roster.mention(label), sure: true })
    const tail = !sure() && before && tailTag(part.text)
    if (tail) take(speakerFromTag(roster, tail, { not, beat, quote: before.text }))
    const head = !sure() && after && headTag(part.text)
    if (head) take(speakerFromTag(roster, head, { not, beat, quote: after.text }))
    if (sure()) break
  }
  return pick as Pick | null
}

/** Whether a paragraph opens the quote again that the one before it left open. */
function reopens(before: readonly QuotePart[], [first]: readonly QuotePart[]) {
  const last = before.at(-1)
  return last !== undefined && isLeftOpen(last) && first?.kind === 'quote' && first.text[0] === last.text[0]
}

/** Whether a paragraph's own tags show that the quote before it only lost its closing mark. */
function namesAnother(roster: Roster, speaking: Pick | null, tagged: Pick | null) {
  if (!speaking?.sure || !tagged || speaking.who === tagged.who) return false
  if (tagged.sure) return true
  const genders = [speaking, tagged].map(({ who }) => who !== 'narrator' && roster.gender(who))
  return genders.includes('male') && genders.includes('female')
}

/** Gives each quote of a chapter its speaker. All quotes of one speech are one person's. */
function attribute(roster: Roster, paragraphs: readonly QuotePart[][]) {
  const speakers = new Map<string, Person>()
  const unsure: string[] = []
  /** The last two speakers, the latest first. */
  let exchange: Speaker[] = []
  let lastQuoted = Number.NEGATIVE_INFINITY
  let left: { tag: Tag; beat: Beat | null } | null = null
  /** Not given out before its end, where its only tag may stand. */
  let speech: Speech | null = null

  function giveOut({ pick, paragraphs: said }: Speech) {
    for (const { at, quotes } of said) {
      const keys = quotes.map(quote => `${at}:${quote.q}`)
      if (!pick?.sure) for (const key of keys) unsure.push(key)
      if (!pick || pick.who === 'narrator') continue
      const { who } = pick
      for (const key of keys) speakers.set(key, who)
      who.lines += quotes.length
      if (who.sample.length < 40)
        who.sample = quotes
          .map(quote => quote.text)
          .join(' ')
          .slice(0, 240)
    }
    if (pick && exchange[0] !== pick.who) exchange = [pick.who, ...exchange].slice(0, 2)
  }

  paragraphs.forEach((parts, at) => {
    const carried = left
    const carry = carryTag(parts)
    left = carry && { tag: carry, beat: beatOf(roster, parts) }
    countNames(roster, parts)
    const quotes = parts.filter(part => part.kind === 'quote')
    if (!quotes.length) return

    const beat = beatOf(roster, parts)
    const not = exchange[0] === 'narrator' ? undefined : exchange[0]
    let pick = speakerBeside(roster, parts, not, beat)
    if (speech && namesAnother(roster, speech.pick, pick)) {
      giveOut(speech)
      speech = null
    }
    if (speech) pick = pick?.sure ? pick : (speech.pick ?? pick)
    if (!pick?.sure && carried && parts[0].kind === 'quote')
      pick = speakerFromTag(roster, carried.tag, { not, beat: carried.beat, quote: parts[0].text }) ?? pick
    if (!pick && beat?.person) pick = { who: roster.mention(beat.name, beat.gender), sure: false }
    if (!pick && /^\s*(?:I|We)\s+[a-z]/.test(narrationOf(parts))) pick = { who: 'narrator', sure: false }
    if (!pick && !speech && exchange.length === 2 && at - lastQuoted <= 2) pick = { who: exchange[1], sure: false }
    lastQuoted = at

    speech ??= { pick, paragraphs: [] }
    speech.pick = pick
    speech.paragraphs.push({ at, quotes })
    if (reopens(parts, paragraphs[at + 1] ?? [])) return
    giveOut(speech)
    speech = null
  })
  return { speakers, unsure }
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
    const last = parts.at(-1)
    const sex = roster.gender(person)
    const titled = others.filter(
      ({ cls, parts }) =>
        (cls === 'mr' || cls === 'miss') && parts.length === 1 && parts[0] === last && genderOfClass(cls) === sex,
    )
    const namesake =
      long &&
      others.some(
        each => !each.cls && each.parts.length > 1 && each.parts.at(-1) === last && roster.gender(each) === sex,
      )
    if (titled.length === 1 && !namesake && mayBeCalled(person, titled[0].cls)) merges.set(person, titled[0])
  }
  return merges
}

function merge(roster: Roster) {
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

/** Finds a book's speakers and who says each quote, by rules alone. Chapters are given in reading order. */
export function scanCast(chapters: readonly { id: string; paragraphs: readonly string[] }[]): CastScan {
  const roster = new Roster(titledMen(chapters.flatMap(chapter => chapter.paragraphs)))
  const book = chapters.map(({ id, paragraphs }) => ({ id, paragraphs, parts: paragraphs.map(quoteParts) }))
  for (const { parts } of book) for (const paragraph of parts) findTagged(roster, paragraph)
  for (const { paragraphs } of book) for (const paragraph of paragraphs) pronounVotes(roster, paragraph)
  const told = book.map(({ id, parts }) => ({ id, ...attribute(roster, parts) }))
  const goal = merge(roster)

  const cast = roster
    .all(person => person.lines > 0)
    .sort((a, b) => b.lines - a.lines)
    .map(
      (person): ScannedMember => ({
        key: person.key,
        name: person.name,
        gender: roster.gender(person),
        aliases: [...person.aliases].filter(alias => alias !== person.name).slice(0, 6),
        lines: person.lines,
        minor: person.lines < 3,
        sample: person.sample,
        told: person.told,
      }),
    )
  return {
    cast,
    attribution: Object.fromEntries(
      told.map(({ id, speakers }) => [
        id,
        Object.fromEntries(Array.from(speakers, ([key, person]) => [key, goal(person).key])),
      ]),
    ),
    unsure: Object.fromEntries(told.map(({ id, unsure }) => [id, unsure])),
  }
}
