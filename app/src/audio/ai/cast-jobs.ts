import { messageOf } from '../../common/errors.ts'
import { keyOf } from '../book/cast/cast-names.ts'
import { type Ask, type JobOptions, question } from './ask.ts'
import { field, listIn, textIn } from './requests.ts'

export interface Member {
  key: string
  name: string
  gender?: string | null
}

interface Speaking extends Member {
  /** Passages where they speak. */
  context?: readonly string[]
}

export interface CastFix {
  /** Quote key → cast key or 'narrator'. */
  attribution: Record<string, string>
  merge: { from: string; into: string }[]
  newCast: { key: string; name: string; gender: 'male' | 'female' | 'neutral' }[]
  /** The quotes that nothing was answered about yet; a result without it is whole. */
  open?: string[]
  /** Why, when none was answered. */
  reason?: string
}

/** What the answers about one book have shown of the AI. */
export interface CastRun {
  /** It had answered in an earlier check: where it says nothing again, it has no words. */
  speaks: boolean
  /** It has answered in this one. */
  answered?: boolean
  /** Since its last answer. */
  failures: number
  /** See `Patience`. */
  isDown?: boolean
}

interface CastOptions extends JobOptions {
  run?: CastRun
  /** Hears after each answer what is known by then. */
  onAnswer?: (fix: CastFix) => void
}

/** The next question would fail as well: the person has to do something first. */
const NEEDS_PERSON = new Set<unknown>(['key', 'credit', 'no_ai'])
/** So many failures one after another are no matter of the questions. */
const MOST_FAILURES = 4

/** How many paragraphs one question shows, and how many of them stand before the first one asked about. */
const WINDOW = 46
const LEAD_IN = 6

const members = (cast: readonly Member[]) =>
  cast.map(({ key, name, gender }) => `${key} = ${name} (${gender || 'neutral'})`).join('\n')
const genderOf = (value: unknown, key: string): 'male' | 'female' | null => {
  const gender = field(value, key)
  return gender === 'male' || gender === 'female' ? gender : null
}
/** The names in an object of an answer, each with the object. */
const fieldsOf = (value: unknown, key: string) => {
  const fields = field(value, key)
  return typeof fields === 'object' && fields !== null
    ? Object.keys(fields).map((name): [string, unknown] => [name, fields])
    : []
}

const plain = (name: string) =>
  name
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()

/**
 * Who an answer means: small writers often answer with the name where the key was asked for. Somebody new gets a key of
 * the one form that all keys have.
 */
function keyFinder(people: readonly Member[]) {
  const keys = new Set(people.map(({ key }) => key))
  const names = new Map(people.toReversed().map(({ key, name }) => [plain(name), key]))
  return (answered: string) => {
    const name = plain(answered)
    if (!name || name === 'narrator') return name
    return keys.has(answered) ? answered : (names.get(name) ?? keyOf(answered))
  }
}

/** The stretches of a chapter to ask about, each with the wanted paragraphs inside it. */
export function castWindows(wanted: readonly number[], count: number) {
  const windows: { from: number; to: number; ask: number[] }[] = []
  for (let next: number | undefined = wanted[0]; next !== undefined; ) {
    const from = Math.max(0, next - LEAD_IN)
    const to = Math.min(count, from + WINDOW)
    windows.push({ from, to, ask: wanted.filter(para => para >= from && para < to) })
    next = wanted.find(para => para >= to)
  }
  return windows
}

export async function castCheck(
  ask: Ask,
  paragraphs: readonly string[],
  unsure: readonly string[],
  cast: readonly Member[],
  { run = { speaks: false, failures: 0 }, onAnswer, ...options }: CastOptions = {},
): Promise<CastFix> {
  const quotes = new Map<number, string[]>()
  for (const key of unsure) {
    const para = Number.parseInt(key, 10)
    if (para >= 0 && para < paragraphs.length) quotes.set(para, [...(quotes.get(para) ?? []), key])
  }
  const said = new Map<string, string>()
  const merge: CastFix['merge'] = []
  const newCast: CastFix['newCast'] = []
  const keyIn = keyFinder(cast)
  const wanted = [...quotes.keys()].sort((a, b) => a - b)
  const windows = castWindows(wanted, paragraphs.length)
  /** The windows without an answer, those not asked about yet included. */
  const open = new Set(windows)
  const wordless = new Set<(typeof windows)[number]>()
  let reason = ''
  function result(): CastFix {
    const left = [...open].filter(window => !(run.speaks && wordless.has(window)))
    const keys = left.flatMap(({ ask }) => ask.flatMap(para => quotes.get(para) ?? [])).filter(key => !said.has(key))
    return {
      ...{ attribution: Object.fromEntries(said), merge, newCast },
      ...(keys.length && { open: [...new Set(keys)] }),
      ...(left.length === windows.length && reason && { reason }),
    }
  }

  for (const window of windows) {
    const { from, to, ask: numbers } = window
    let answer: unknown
    try {
      answer = await ask.json(
        question(
          'You label who speaks each quotation in a novel, for an audiobook cast. Answer with JSON only.',
          'Cast so far (key = name):',
          members(cast) || '(none yet)',
          '',
          'Paragraphs:',
          ...paragraphs.slice(from, to).map((text, n) => `[${from + n}] ${text.slice(0, 700)}`),
          '',
          `For each paragraph number in ${JSON.stringify(numbers)}, who speaks its quotations? ` +
            'Answer with a key of the cast, with "narrator" for the first-person narrator, or with a new key for someone who is not in the cast.',
          'In a story told by "I", the narrator’s own quotes are "narrator", even when the narrator has a name in the story. ' +
            'Never add the narrator as a new character; when a cast key is the narrator, list it as the same person as "narrator".',
          'List cast keys that are the same person.',
          'JSON: {"speakers": {"<paragraph number>": "<key>"}, "same": [{"from": "<key>", "into": "<key>"}], "new": [{"key": "<key>", "name": "<name>", "gender": "male|female|neutral"}]}',
        ),
        { maxTokens: 1500, run, ...options },
      )
    } catch (error) {
      const { code } = error as { code?: unknown }
      if (code === 'empty') wordless.add(window)
      if (options.signal?.aborted) return result()
      reason = messageOf(error)
      ask.warn(`Cast check failed: ${reason}`)
      if (NEEDS_PERSON.has(code) || (code !== 'empty' && ++run.failures >= MOST_FAILURES)) throw error
      continue
    }
    open.delete(window)
    Object.assign(run, { answered: true, failures: 0 })
    for (const [para, speakers] of fieldsOf(answer, 'speakers'))
      for (const key of quotes.get(Number(para)) ?? []) said.set(key, keyIn(textIn(speakers, para)) || 'narrator')
    for (const pair of listIn(answer, 'same')) {
      const [one, into] = [keyIn(textIn(pair, 'from')), keyIn(textIn(pair, 'into'))]
      if (one && into && one !== into) merge.push({ from: one, into })
    }
    for (const person of listIn(answer, 'new')) {
      const [key, name] = [keyIn(textIn(person, 'key')), textIn(person, 'name')]
      if (key && name) newCast.push({ key, name: name.slice(0, 60), gender: genderOf(person, 'gender') ?? 'neutral' })
    }
    onAnswer?.(result())
  }
  return result()
}

/** What the author wrote about the book, between marks of its own. */
const authorsText = (heading: string, about = '') =>
  about.trim() ? `${heading}\n"""\n${about.trim().slice(0, 2000)}\n"""\n` : null

const withPassages = (heading: string, people: readonly Speaking[]) =>
  people.length
    ? [
        heading,
        ...people.flatMap(({ key, name, context = [] }) => [
          `### ${key} = ${name}`,
          ...context.map(passage => `> ${passage.slice(0, 600)}`),
        ]),
        '',
      ]
    : []

/** Who the unnamed speakers are. Of the named ones among `who`, whose gender isn't known, only that is asked. */
export async function castSame(
  ask: Ask,
  who: readonly Speaking[],
  cast: readonly Member[],
  options: JobOptions = {},
  about = '',
) {
  const same: CastFix['merge'] = []
  const gender = new Map<string, 'male' | 'female'>()
  if (!who.length || !cast.length) return { same, gender: {} }
  const open = who.filter(({ key }) => cast.some(member => member.key === key))
  const unnamed = who.filter(each => !open.includes(each))
  const answer = await ask.json(
    question(
      'You help cast an audiobook. Answer with JSON only.',
      authorsText('What the author wrote about the book before writing it (it says who is who):', about),
      'Named characters (key = name):',
      members(cast),
      '',
      ...withPassages('Speakers the book doesn’t name where they speak, with the passages where they do:', unnamed),
      ...withPassages('Named characters whose gender isn’t known, with passages where they speak:', open),
      ...(unnamed.length
        ? [
            'Which of these unnamed speakers are one of the named characters, or another unnamed speaker? ' +
              `Only say so when the passages make it clear${about.trim() ? ', or when the author’s text says who holds that role' : ''}. Leave out any you are unsure of.`,
            'Also give each unnamed speaker’s gender when the passages show it, and none for a group of people.',
          ]
        : []),
      open.length ? `Give the gender of ${open.map(({ key }) => key).join(', ')} when the passages show it.` : null,
      `JSON: {"same": [{"from": "<unnamed key>", "into": "<key>"}], "gender": {"<${open.length ? '' : 'unnamed '}key>": "male|female"}}`,
    ),
    { maxTokens: 900, ...options },
  )
  const people = [...who, ...cast]
  const keyIn = keyFinder(people)
  const speaker = (value: string) => people.find(({ key }) => key === keyIn(value))?.key
  for (const pair of listIn(answer, 'same')) {
    const [from, into] = [speaker(textIn(pair, 'from')), speaker(textIn(pair, 'into'))]
    if (from && into && from !== into) same.push({ from, into })
  }
  for (const [name, genders] of fieldsOf(answer, 'gender')) {
    const key = speaker(name)
    const value = genderOf(genders, name)
    if (key && value) gender.set(key, value)
  }
  return { same, gender: Object.fromEntries(gender) }
}

const ETHNICITY =
  /\b(?:African[- ]American|Afro[- ]American|Black|Caucasian|Asian|Hispanic|Latino|Latina|Native American|ethnic)\b\s*/gi

export async function voiceIdeas(
  ask: Ask,
  characters: readonly (Member & { quotes: readonly string[]; narrator?: boolean })[],
  book: { title: string; author?: string; about?: string },
  options: JobOptions = {},
): Promise<Record<string, string>> {
  if (!characters.length) return {}
  const answer = await ask.json(
    question(
      'You cast voices for an audiobook. Answer with JSON only.',
      `Book: ${book.title}${book.author ? ` by ${book.author}` : ''}`,
      authorsText(
        'What the author wrote about the book before writing it (ages, where people are from, how they talk):',
        book.about,
      ),
      'Main characters and some of their lines:',
      ...characters.flatMap(({ key, name, gender, narrator, quotes }) => [
        `### ${key} = ${name} (${gender || 'neutral'})` +
          (narrator ? ', who tells the story as “I” and narrates the whole book; some of the narration:' : ''),
        ...quotes.slice(0, 5).map(quote => `> ${quote.slice(0, 240)}`),
      ]),
      '',
      'For each, describe the voice an actor would use, in one sentence of 12 to 25 words for a voice designer: gender, age, accent, pitch and texture, pace and manner. ' +
        'For example: "A woman in her fifties with a low, grainy voice and a soft Scottish accent, unhurried and dry."',
      'Make the characters clearly different from each other. Describe only the sound, never the plot or the character’s name.',
      'Give an accent by place and time, never by race or ethnicity: the way the book writes the words carries any dialect, and the voice is a real person, not a caricature.',
      'JSON: {"voices": {"<key>": "<description>"}}',
    ),
    { maxTokens: 1500, temperature: 0.5, ...options },
  )
  return Object.fromEntries(
    fieldsOf(answer, 'voices').flatMap(([key, voices]) => {
      const voice = field(voices, key)
      if (typeof voice !== 'string' || voice.trim().length < 12) return []
      return [[key, voice.trim().replace(ETHNICITY, '').replace(/ {2,}/g, ' ').slice(0, 240)]]
    }),
  )
}
