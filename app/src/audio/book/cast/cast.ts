import { isLeftOpen, type QuotePart, quoteParts } from '../speech/segment.ts'
import { asDescriptor, asName, CAP, type Gender, genderOfName, type NameRecord, personKey } from './cast-names.ts'
import { type Person, pronounVotes, Roster } from './cast-roster.ts'
import { carryTag, headTag, isSomebody, isWordsOnly, type Tag, tailTag } from './cast-tags.ts'
import { joinedNames } from './joined-names.ts'
import { labelBefore, surelyLabels } from './labels.ts'
import { namesIn } from './name-evidence.ts'
import { relationOf } from './relations.ts'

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
  paragraphs: { at: number; quotes: QuotePart[]; isShared: boolean }[]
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

/** The companion of a narrator who doesn't name them: whoever the book has had most to do with. */
function companion(roster: Roster) {
  const weight = (person: Person) => person.lines + person.mentions
  return roster
    .all(person => !person.name.startsWith('The ') && (person.tagged || person.lines > 0))
    .reduce<Person | null>((best, person) => (best && weight(best) >= weight(person) ? best : person), null)
}

/** A play's narrator has the narrator's own voice, whose key nobody else may have. */
const isNarrator = (name: NameRecord) => personKey(name) === 'narrator'

const isSurelyNamed = (roster: Roster, { title, parts }: NameRecord) => title !== '' || roster.names.isName(parts[0])

function speakerFromPhrase(roster: Roster, { phrase = '', doubtful }: Tag, quote: string): Pick | null {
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
  if (name && isNarrator(name)) return { who: 'narrator', sure: true }
  if (!name || (doubtful && !isSurelyNamed(roster, name))) return null
  return { who: roster.mention(name), sure: !roster.isShared(name) }
}

/** The speaker that a tag tells. Reading it counts as naming the person, whether the pick is taken or not. */
function speakerFromTag(roster: Roster, tag: Tag, { not, beat, quote }: TagContext): Pick | null {
  const { phrase, pronoun } = tag
  if (phrase) return speakerFromPhrase(roster, tag, quote)
  const said = pronoun?.toLowerCase()
  if (said === 'i' || said === 'we') return { who: 'narrator', sure: true }
  if (said !== 'he' && said !== 'she') return null
  const gender = said === 'he' ? 'male' : 'female'
  if (beat && (beat.gender ?? (beat.person && roster.gender(beat.person))) === gender)
    return { who: beat.person ?? roster.mention(beat.name, gender), sure: true }
  if (tag.again && not && roster.gender(not) === gender) return { who: not, sure: false }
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
    // Instantly Harlow rose.
    const person = name.parts.length > 1 ? roster.under(name) : roster.known(name)
    if (person || name.title || name.full.startsWith('The '))
      return { name, person, gender: genderOfName(name) ?? genderOf(person) }
  }
  const described = asDescriptor(OPENING_DESCRIPTION.exec(narration)?.[1] ?? '')
  if (!described || described.companion) return null
  const person = roster.under(described)
  return { name: described, person, gender: described.gender ?? genderOf(person) }
}

function nameInTag(roster: Roster, tag: Tag | false | null) {
  const name = tag && tag.phrase ? (asDescriptor(tag.phrase) ?? asName(tag.phrase)) : null
  return !name || name.companion || (tag && tag.doubtful && !isSurelyNamed(roster, name)) ? [] : [name]
}

/** Who is named in the tags beside a paragraph's quotes. */
const namesBeside = (roster: Roster, parts: readonly QuotePart[]) =>
  parts.flatMap((part, n) => {
    if (part.kind === 'quote') return []
    const tags = [n > 0 && tailTag(part, parts[n - 1]), parts[n + 1]?.kind === 'quote' && headTag(part)]
    return tags.flatMap(tag => nameInTag(roster, tag))
  })

/** Marks everyone who is named in a tag anywhere in the book. */
function findTagged(roster: Roster, paragraphs: readonly QuotePart[][]) {
  let before: NameRecord | undefined
  const tagged = paragraphs.flatMap(parts => {
    const beside = namesBeside(roster, parts)
    if (before && beside.length) roster.answer(before, beside[0])
    before = beside.at(-1)
    if (beside.length > 1) roster.beside.set(parts, beside)
    return [...beside, ...nameInTag(roster, carryTag(parts))]
  })
  roster.meet(tagged)
}

/** Whether a paragraph's tags name several speakers. All its quotes are given to one of them. */
const haveSeveralSpeakers = (roster: Roster, parts: readonly QuotePart[]) =>
  new Set(roster.beside.get(parts)?.flatMap(name => (name.descriptor ? [] : roster.find(name)))).size > 1

/** Counts the people that a paragraph's narration names. */
function countNames(roster: Roster, parts: readonly QuotePart[]) {
  for (const { kind, text } of parts) {
    if (kind === 'quote') continue
    for (const [phrase] of text.matchAll(NARRATION_NAME)) {
      const name = asName(phrase)
      if (name && (name.title || roster.under(name))) roster.mention(name).told++
    }
    for (const [word] of text.matchAll(/(?<!\p{L})(?:grand)?pap(?!\p{L})/gu)) {
      const person = roster.mention(asName(word)!, 'male')
      person.tagged = true
      person.told++
    }
  }
}

function labelled(roster: Roster, label: NameRecord) {
  const person = roster.mention(label)
  // The Cook may be Cook elsewhere: a label that is none of their names would be read aloud.
  person.aliases.add(label.full)
  return person
}

/** The speaker that the labels and tags beside a paragraph's quotes tell; the first sure one ends the search. */
function speakerBeside(roster: Roster, parts: readonly QuotePart[], context: Omit<TagContext, 'quote'>) {
  let pick: Pick | null = null
  const take = (found: Pick | null) => {
    if (found && (!pick || found.sure)) pick = found
  }
  const sure = () => pick?.sure === true
  for (const [n, part] of parts.entries()) {
    if (part.kind === 'quote') continue
    const before = parts[n - 1]
    const after = parts[n + 1]
    const label = roster.labels.get(labelBefore(part, after) ?? '')
    if (label) take({ who: isNarrator(label) ? 'narrator' : labelled(roster, label), sure: true })
    const tail = !sure() && before && tailTag(part, before)
    if (tail) take(speakerFromTag(roster, tail, { ...context, quote: before.text }))
    const head = !sure() && after && headTag(part)
    if (head) take(speakerFromTag(roster, head, { ...context, quote: after.text }))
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

/** Who most likely says an untagged quote; `exchange` are the last two speakers, the latest first. */
function answerer(roster: Roster, parts: readonly QuotePart[], [last, before]: readonly Speaker[]): Pick | null {
  if (parts.some((part, n) => n > 0 && part.kind === 'narration' && isSomebody(part.text))) return null
  if (before) return { who: before, sure: false }
  if (!last || last === 'narrator' || parts[0].kind !== 'quote') return null
  // The one that the first speaker talks to was named last.
  const who = roster.recent.find(each => each !== last && each.tagged && each.key !== 'narrator')
  return who ? { who, sure: false } : null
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
    for (const { at, quotes, isShared } of said) {
      const keys = quotes.map(quote => `${at}:${quote.q}`)
      if (!pick?.sure || isShared) for (const key of keys) unsure.push(key)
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
    const quotes = parts.filter((part, n) => part.kind === 'quote' && !isWordsOnly(parts, n))
    if (!quotes.length) return

    const beat = beatOf(roster, parts)
    const not = exchange[0] === 'narrator' ? undefined : exchange[0]
    let pick = speakerBeside(roster, parts, { not, beat })
    if (speech && namesAnother(roster, speech.pick, pick)) {
      giveOut(speech)
      speech = null
    }
    if (speech) pick = pick?.sure ? pick : (speech.pick ?? pick)
    if (!pick?.sure && carried && parts[0].kind === 'quote')
      pick = speakerFromTag(roster, carried.tag, { not, beat: carried.beat, quote: parts[0].text }) ?? pick
    if (!pick && beat?.person) pick = { who: roster.mention(beat.name, beat.gender), sure: false }
    if (!pick && /^\s*(?:I|We)\s+[a-z]/.test(narrationOf(parts))) pick = { who: 'narrator', sure: false }
    if (!pick && !speech && at - lastQuoted <= 2) pick = answerer(roster, parts, exchange)
    lastQuoted = at

    speech ??= { pick, paragraphs: [] }
    speech.pick = pick
    speech.paragraphs.push({ at, quotes, isShared: haveSeveralSpeakers(roster, parts) })
    if (reopens(parts, paragraphs[at + 1] ?? [])) return
    giveOut(speech)
    speech = null
  })
  return { speakers, unsure }
}

interface ChapterText {
  id: string
  paragraphs: readonly string[]
}

/** Finds a book's speakers and who says each quote, by rules alone. Chapters are given in reading order. */
export function scanCast(chapters: readonly ChapterText[]): CastScan {
  const names = joinedNames(chapters.flatMap(({ paragraphs }) => paragraphs))
  if (!names) return scan(chapters)
  const { part, partKey } = names
  const found = scan(chapters.map(({ id, paragraphs }) => ({ id, paragraphs: paragraphs.map(names.join) })))
  const speakers = (quotes: Record<string, string>) =>
    Object.fromEntries(Object.entries(quotes).map(([quote, key]) => [quote, partKey(key)]))
  return {
    ...found,
    cast: found.cast.map(member => ({
      ...member,
      key: partKey(member.key),
      name: part(member.name),
      aliases: member.aliases.map(part),
      sample: part(member.sample),
    })),
    attribution: Object.fromEntries(Object.entries(found.attribution).map(([id, quotes]) => [id, speakers(quotes)])),
  }
}

function scan(chapters: readonly ChapterText[]): CastScan {
  const roster = new Roster(namesIn(chapters.flatMap(chapter => chapter.paragraphs)))
  const book = chapters.map(({ id, paragraphs }) => ({ id, parts: paragraphs.map(quoteParts) }))
  const paragraphs = book.flatMap(({ parts }) => parts)
  findTagged(roster, paragraphs)
  roster.labels = surelyLabels(paragraphs, name => roster.under(name)?.tagged === true, roster.names.isName)
  for (const name of roster.labels.values()) roster.find(name).tagged = true
  pronounVotes(roster, roster.names.votes)
  const told = book.map(({ id, parts }) => ({ id, ...attribute(roster, parts) }))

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
        Object.fromEntries(Array.from(speakers, ([key, person]) => [key, person.key])),
      ]),
    ),
    unsure: Object.fromEntries(told.map(({ id, unsure }) => [id, unsure])),
  }
}
