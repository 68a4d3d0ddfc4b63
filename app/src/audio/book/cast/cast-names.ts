import { inCapitals } from '../../../common/language/every-script.ts'
import words from './cast-words.json' with { type: 'json' }

export type Gender = 'male' | 'female'
export type TitleClass = 'mr' | 'mrs' | 'miss' | 'f' | 'n'

/** A written name or description, read. */
export interface NameRecord {
  /** Without its full stop; '' for none. */
  title: string
  /** A description or a bare title is one part that holds a space: The Sailor. */
  parts: string[]
  full: string
  gender?: Gender
  descriptor?: boolean
  /** The narrator's companion: my friend. */
  companion?: boolean
  /** What a description calls by a capital: the Manxman, but also the gentle Harriet, who has a name. */
  proper?: string
}

/** A capitalised word, as a pattern's source. */
export const CAP = String.raw`\p{Lu}[\p{L}\p{M}’'-]+`

const STOP = new Set(words.stop)
const FIRST_M = new Set(words.firstM)
const FIRST_F = new Set(words.firstF)
const DESC_M = new Set(words.descM)
const DESC_F = new Set(words.descF)
const PREPS = new Set(words.preps)
const LY_NOUNS = new Set(words.lyNouns)
const NEVER_NOUN = new Set(words.neverNoun)
const ED_NOUNS = new Set(['accused', 'beloved', 'betrothed', 'condemned', 'deceased', 'intended', 'wounded'])
const ADVERBS = new Set(words.adverbs)
const ING_NOUNS = new Set(['king', 'being', 'darling', 'viking', 'foundling', 'underling', 'hireling', 'weakling'])
/** Titles only with their full stop and before a name: Col and Sen are names as well. */
const STOPPED_TITLES = {
  mr: ['Col', 'Insp', 'Sgt', 'Fr', 'Messrs', 'Msgr'],
  miss: ['Mlle', 'Mdlle'],
  n: ['Maj', 'Det', 'Sen', 'Gov', 'Cmdr', 'Cdr', 'Adm', 'Supt', 'Cpl', 'Pvt', 'Lieut', 'Brig', 'Pres', 'Hon'],
}
const CLASSES = new Map(
  [words.titles, STOPPED_TITLES].flatMap(table =>
    Object.entries(table).flatMap(([cls, titles]) => titles.map(title => [title, cls as TitleClass] as const)),
  ),
)
export const TITLES = [...CLASSES.keys()]
const NEEDS_STOP = new Set(Object.values(STOPPED_TITLES).flat())
const SHORT_TITLES = new Set(['Mr', 'Mrs', 'Ms', 'Dr', 'St', 'Capt', 'Lt', 'Gen', 'Rev', 'Prof', ...NEEDS_STOP])
const FAMILY = new Set('pap pa mammy granny grandpap dad daddy granddad grandpa mom mum mommy grandma'.split(' '))
const COMPANIONS = new Set(['friend', 'companion', 'colleague', 'partner'])
/** Titles that are a person on their own, with the gender they tell. */
const BARE_TITLES = new Map<string, Gender | undefined>([
  ...['King', 'Prince', 'Duke', 'Count', 'Baron', 'Colonel', 'Inspector'].map(title => [title, 'male'] as const),
  ...['Queen', 'Princess', 'Duchess', 'Countess', 'Baroness'].map(title => [title, 'female'] as const),
  ...['Captain', 'Professor', 'Doctor', 'Judge', 'General', 'Major'].map(title => [title, undefined] as const),
])
/** These begin a clause about the person described: the man who came. */
const CLAUSE = new Set(
  'and but or who whom whose that which when while then so because although though until'.split(' '),
)

const withoutStop = (word: string) => word.replace(/\.$/, '')
const capital = (word: string) => word[0].toUpperCase() + word.slice(1)

export const isPreposition = (word: string) => PREPS.has(word.toLowerCase())

export const keyOf = (text: string) =>
  text
    .normalize('NFC')
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, '-')
    .replace(/^-|-$/g, '') || 'someone'

export const clsOf = (title: string) => CLASSES.get(withoutStop(title))

export const genderOfClass = (cls: TitleClass | undefined): Gender | undefined =>
  cls === undefined || cls === 'n' ? undefined : cls === 'mr' ? 'male' : 'female'

export function firstGender(word: string): Gender | undefined {
  const name = word.toLowerCase()
  return FIRST_M.has(name) ? 'male' : FIRST_F.has(name) ? 'female' : undefined
}

/** The gender that a name itself tells: by a title, or by a first name. Captain Rose may be a man. */
export const genderOfName = (name: NameRecord | null | undefined) =>
  name?.gender ??
  genderOfClass(clsOf(name?.title ?? '')) ??
  (name && !isTitled(name) ? firstGender(name.parts[0]) : undefined)

/** Whether a title and one word name the person, so that the title is part of who they are. */
export const isTitled = ({ title, parts }: NameRecord) => parts.length === 1 && clsOf(title) !== undefined

export const personKey = (name: NameRecord) =>
  keyOf(isTitled(name) ? `${clsOf(name.title)} ${name.parts[0]}` : name.parts.join(' '))

export const nameTokens = (text: string) =>
  text
    .replace(/(?<![.,;:!?’'"])[.,;:!?’'"]+$/, '')
    .split(/\s+/)
    .filter(Boolean)

/** Whether a name's word is a title; `next` is the word after it. */
function isTitle(word: string, next: string | undefined) {
  if (!NEEDS_STOP.has(withoutStop(word))) return clsOf(word) !== undefined
  return next !== undefined && !STOP.has(next) && (word.endsWith('.') || /^Md?lle$/.test(word))
}

/** Whether the full stop of a name's word belongs to a title or an initial. */
export const isTitleAt = (words: readonly string[], n: number) =>
  /^\p{Lu}\.$/u.test(words[n]) || isTitle(words[n], words[n + 1])

/** Mrs. John Dashwood is not John Dashwood: his whole name counts as her surname, which her title is a part of. */
export const asWife = (name: NameRecord): NameRecord => ({ ...name, parts: [name.parts.join(' ')] })

const stands = (noun: string) => ({ title: '', parts: [`The ${noun}`], full: `The ${noun}` })

/** Set in capitals for stress. */
const isStressed = (word: string) => word.length > 1 && inCapitals(word) && !/^[IVX]+$/.test(word)

/** Reads a written name; nothing when the words are none. */
export function asName(text: string): NameRecord | null {
  let names = nameTokens(text)
  const owner = names.findIndex((word, n) => n < names.length - 1 && /['’]s$/.test(word))
  names = names.slice(owner + 1).map(word => (FAMILY.has(word) ? capital(word) : word).replace(/['’]s$/, ''))
  const end = names.findIndex((word, n) => n < names.length - 1 && word.endsWith('.') && !isTitleAt(names, n))
  if (end >= 0) names = [...names.slice(0, end), withoutStop(names[end])]
  // Miss Grey, Miss Vane; Colonel Hale DID.
  const second = names.findIndex(
    (word, n) => n > 0 && n < names.length - 1 && isTitle(word, names[n + 1]) && !isTitle(names[n - 1], word),
  )
  if (second > 0) names = names.slice(0, second)
  while (names.length > 1 && isStressed(names.at(-1)!) && !isStressed(names[0])) names.pop()
  while (names.length && STOP.has(withoutStop(names[0])) && !clsOf(names[0])) names.shift()
  if (!names.length || names.some(word => !/^\p{Lu}/u.test(word))) return null

  // Frau Doktor Sund is Doktor Sund, a woman.
  if (names.length > 2 && /^(?:Frau|Fräulein|Herr)$/.test(names[0]) && clsOf(names[1]) === 'n') {
    const name = asName(names.slice(1).join(' '))
    return name && { ...name, gender: genderOfClass(clsOf(names[0])), full: `${names[0]} ${name.full}` }
  }
  const title = isTitle(names[0], names[1]) ? withoutStop(names[0]) : ''
  const parts = title ? names.slice(1) : names
  if (!parts.length) return BARE_TITLES.has(title) ? { ...stands(title), gender: BARE_TITLES.get(title) } : null
  if (parts.every(part => STOP.has(part))) return null
  const full = [title && title + (SHORT_TITLES.has(title) ? '.' : ''), ...parts].filter(Boolean).join(' ')
  const name = { title, parts, full }
  return clsOf(title) === 'mrs' && firstGender(parts[0]) === 'male' ? asWife(name) : name
}

export const DETERMINER = '(?:[Tt]he|[Oo]ur|[Mm]y|[Hh]is|[Hh]er|[Tt]heir)'
/** A name or a title within a description: his brother Tom, the good Mrs. Hale, the White Rabbit. */
export const NAME_WITHIN = String.raw`(?:(?:Mrs?|Ms|Dr|Capt|Col|Prof|Rev|Lt|Sgt)\.\s+)?\p{Lu}\p{Ll}+(?:-\p{L}+)?(?:\s+\p{Lu}\p{Ll}+(?!\p{L})){0,2}`
/** The old Manx sailor. */
export const MAN_OF = String.raw`(?:\p{Lu}\p{Ll}+(?:-\p{L}+)?\s+){1,2}(?:${[...DESC_M, ...DESC_F].join('|')})(?!\p{L})`
export const ADJECTIVES = String.raw`(?:\p{Ll}+(?:-\p{Ll}+)?\s+){0,3}`
const WITH_NAME = new RegExp(String.raw`^(?<whose>${DETERMINER})\s+${ADJECTIVES}(?<name>${NAME_WITHIN})$`, 'u')
/** His Majesty has no name, but his Tom has. */
const ADDRESS = /^(?:Majesty|Highness|Honou?r|Excellency|Grace|Holiness|Eminence|(?:Lord|Lady|Wor)ship)$/

const genderOfNoun = (noun: string): Gender | undefined =>
  DESC_M.has(noun) ? 'male' : DESC_F.has(noun) ? 'female' : undefined

/** Words with capitals tell who is meant: the White Rabbit, the Countess Olenska, her cousin Tom. */
function asProperDescriptor(phrase: string): NameRecord | null {
  const { whose, name } = WITH_NAME.exec(phrase)?.groups ?? {}
  if (!name) return null
  const written = name.split(/\s+/)
  // The general to Eleanor.
  if (phrase.split(/\s+/).some(word => PREPS.has(word) || CLAUSE.has(word))) return null
  if (clsOf(written[0])) return written.length > 1 ? asName(name) : null
  if (!/^the$/i.test(whose) && !ADDRESS.test(name)) return asName(name)
  const who = { ...stands(name), gender: genderOfNoun(written.at(-1)!.toLowerCase()), descriptor: true }
  return written.length > 1 ? who : { ...who, proper: name }
}

/** The old man gently; the captain turning; the captain turned. */
const tellsHow = (word: string) =>
  ADVERBS.has(word) ||
  (/.{3}ed$/.test(word) && !ED_NOUNS.has(word)) ||
  (word.endsWith('ly') && !LY_NOUNS.has(word)) ||
  (word.endsWith('ing') && !ING_NOUNS.has(word))

/** Reads a written description of someone without a name: the old man. */
export function asDescriptor(text: string): NameRecord | null {
  const phrase = text.trim().replace(/(?<![.,;:!?])[.,;:!?]+$/, '')
  const proper = asProperDescriptor(phrase)
  if (proper) return proper
  const [, determiner, rest] =
    /^(the|our|my|his|her|their)\s+((?:\p{L}+(?:-\p{L}+)?\s+){0,3}\p{L}+(?:-\p{L}+)?)$/iu.exec(phrase) ?? []
  if (!rest) return null
  let described = rest.toLowerCase().split(/\s+/)
  const cut = described.findIndex((word, n) => n > 0 && (PREPS.has(word) || CLAUSE.has(word)))
  if (cut > 0) described = described.slice(0, cut)
  while (described.length > 1 && tellsHow(described.at(-1)!)) described.pop()

  const noun = described.at(-1)!
  if (determiner.toLowerCase() === 'my' && described.length === 1 && COMPANIONS.has(noun))
    return { title: '', parts: [`My ${noun}`], full: `my ${noun}`, descriptor: true, companion: true }
  // Whoever says my dad calls him Dad as well; her dad may be somebody else's.
  if (FAMILY.has(noun) && /^(?:my|our)$/i.test(determiner)) return asName(noun)
  if (!/^\p{L}{3,}(?:-\p{L}+)?$/u.test(noun) || STOP.has(capital(noun)) || NEVER_NOUN.has(noun)) return null
  return { ...stands(capital(noun)), gender: genderOfNoun(noun), descriptor: true }
}
