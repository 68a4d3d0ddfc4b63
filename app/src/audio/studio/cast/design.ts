// Voices designed from a description: for the main characters, and for a narrator who is one of them.

import { messageOf, PersonError, throwIfStopped } from '../../../common/errors.ts'
import { sharedAfter } from '../../../common/records/shared-words.ts'
import { recordOf, stringOf } from '../../../common/values.ts'
import type { TextAi } from '../../ai/text-ai.ts'
import type { Line } from '../../book/project/records.ts'
import type { StudioCore } from '../core.ts'
import type { Book } from '../projects/book.ts'
import { wholeBook } from '../projects/shelf.ts'
import { summaryOf } from '../projects/views.ts'
import type { BookSummary, Gender, Member } from '../types.ts'
import { DESIGNER, design, listenTo, saveVoice } from '../voices/own-voices.ts'

/** Used in turn, for characters of whom nothing is known. */
const STOCK: Record<Gender, readonly string[]> = {
  male: [
    'A man in his forties with a crisp, precise voice; quick, dry and confident.',
    'An older man with a deep, gravelly voice; slow and deliberate.',
    'A younger man with a bright, eager voice; a little fast and earnest.',
    'A middle-aged man with a warm, rounded voice and a slight rasp; easygoing.',
    'A man in his fifties with a booming, theatrical voice; grand and self-assured.',
  ],
  female: [
    'A woman in her thirties with a clear, composed voice; quick-witted and warm.',
    'An older woman with a low, husky voice; measured and wry.',
    'A young woman with a light, lively voice; quick and expressive.',
    'A middle-aged woman with a firm, bright voice; brisk and practical.',
  ],
  neutral: ['A calm, mid-pitched voice; even, thoughtful and clear.', 'A light, quick voice; curious and friendly.'],
}

const SEEDS = { cast: 7000, step: 131, teller: 6100 }
const LINES_SHOWN = 6
const SHORTEST_NOTE = 12
/** Seconds; a longer pause counts against a take. */
const NATURAL_PAUSE = 0.9

export const tellVoices = (studio: StudioCore, text: string, more?: { stopping: true }) =>
  studio.emit('notice', { kind: 'castVoices', text, ...more })

/** Without accents and vowel signs, which may be heard otherwise; each letter of a script without blanks is a word. */
const plainWords = (text: string) =>
  text
    .normalize('NFD')
    .toLowerCase()
    .replace(/\p{M}+/gu, '')
    .replaceAll('’', "'")
    .replace(/[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}]/gu, ' $& ')
    .match(/[\p{L}\p{Nd}']+/gu) ?? []

/** How much of a text was heard, from 0 to 1: the most words that both have in the same order. */
export function wordMatch(text: string, heard: string) {
  const [written, said] = [plainWords(text), plainWords(heard)]
  return sharedAfter(written, said)(0, 0) / Math.max(1, written.length, said.length)
}

/** Designs two takes and keeps the cleaner among the person's voices. */
async function designKeep(studio: StudioCore, description: string, label: string, gender: Gender, seed: number) {
  const takes = await design(studio, { description, count: 2, seed })
  const files = takes.map(({ file }) => file)
  const heard = await listenTo(studio, files).catch(error => {
    studio.logger.log('warn', 'cast', `Couldn’t listen to the takes: ${messageOf(error)}`)
    return []
  })
  const [first = 0, second = 0] = heard.map(
    (take, n) => wordMatch(takes[n].text, take.heard) - Math.max(0, take.longestPause - NATURAL_PAUSE),
  )
  const { file, text, seed: kept } = takes[second > first ? 1 : 0]
  return saveVoice(studio, { file, label, gender, description, design: { description, seed: kept }, sampleText: text })
}

/** The designer needs to be told a gender. */
function withGender(description: string, gender: Gender) {
  if (/\b(?:man|woman|male|female|boy|girl|gentleman|lady)\b/i.test(description)) return description
  return ({ male: 'A man. ', female: 'A woman. ', neutral: '' }[gender] ?? '') + description
}

function firstLines(book: Book, wanted: (line: Line) => boolean) {
  const texts: string[] = []
  for (const { id } of book.data.chapters) {
    if (texts.length >= LINES_SHOWN) break
    for (const line of book.chapter(id).lines) if (wanted(line)) texts.push(line.text)
  }
  return texts.slice(0, LINES_SHOWN)
}

/** The text AI's descriptions by key; none when it fails. */
async function ideasFor({ textAi, logger }: StudioCore, ...asked: Parameters<TextAi['voiceIdeas']>) {
  try {
    return new Map(Object.entries(await textAi.voiceIdeas(...asked)))
  } catch (error) {
    logger.log('warn', 'cast', `Voice ideas failed: ${messageOf(error)}`)
    return new Map<string, string>()
  }
}

const noteOf = ({ style = '' }: Member) => (style.trim().length >= SHORTEST_NOTE ? style.trim() : '')

async function describeCast(studio: StudioCore, book: Book, characters: readonly Member[]) {
  const unknown = characters.filter(member => !noteOf(member))
  if (!unknown.length || !studio.textAi.available()) return new Map<string, string>()
  tellVoices(studio, 'Describing their voices…')
  const asked = unknown.map(({ key, name, gender }) => {
    const quotes = firstLines(book, ({ kind, voice, text }) => kind === 'quote' && voice === key && text.length > 30)
    return { key, name, gender, quotes }
  })
  const { title, author, source } = book.data
  return ideasFor(studio, asked, { title, author, about: stringOf(source?.brief) })
}

/** Every voice made is given and saved at once: a later failure doesn't take it away. */
export async function designCast(studio: StudioCore, book: Book, characters: readonly Member[]) {
  if (studio.designing) throw new PersonError('A voice design is already running. Wait for it, or stop it first.')
  const designing = { stop: false }
  studio.designing = designing
  try {
    const ideas = await describeCast(studio, book, characters)
    const used = new Set<string>()
    for (const [n, character] of characters.entries()) {
      if (designing.stop) break
      throwIfStopped(book.removed)
      const { key, name, gender } = character
      const stock = STOCK[gender] ?? STOCK.neutral
      const plain = noteOf(character) || ideas.get(key) || (stock.find(each => !used.has(each)) ?? stock[0])
      used.add(plain)
      const description = withGender(plain, gender)
      tellVoices(studio, `Designing a voice for ${name} (${n + 1} of ${characters.length})…`)
      const voice = await designKeep(studio, description, name, gender, SEEDS.cast + SEEDS.step * (n + 1))
      const member = book.castMember(key)
      if (member) Object.assign(member, { voice: voice.id, style: member.style || description })
      await book.saveSound()
    }
    return { stopped: designing.stop, of: characters.length }
  } finally {
    studio.designing = null
  }
}

export function stopCastVoices(studio: StudioCore) {
  if (!studio.designing) return false
  studio.designing.stop = true
  tellVoices(studio, 'Stopping after this voice…', { stopping: true })
  return true
}

async function describeTeller(studio: StudioCore, book: Book, name: string, gender: Gender) {
  if (!studio.textAi.available()) return ''
  tellVoices(studio, `Describing ${name}’s voice…`)
  const quotes = firstLines(
    book,
    ({ kind, voice, text }) =>
      kind !== 'quote' && voice === 'narrator' && text.length > 60 && /\b(?:I|me|my)\b/.test(text),
  )
  const { title, author } = book.data
  const ideas = await ideasFor(studio, [{ key: 'teller', name, gender, quotes, narrator: true }], { title, author })
  return ideas.get('teller') ?? ''
}

export async function tellerVoice(
  studio: StudioCore,
  pid: unknown,
  options?: unknown,
): Promise<BookSummary & { voice?: string; description?: string }> {
  const book = await wholeBook(studio, pid)
  const { data } = book
  const asked = recordOf(options)
  if (!data.teller) throw new PersonError('This book isn’t told by one of its characters.')
  if (asked.dismiss) {
    data.teller.dismissed = true
    book.save()
    return summaryOf(studio, book)
  }
  if (data.settings.engine !== DESIGNER) throw new PersonError('Designing a voice needs the Qwen3-TTS voices.')
  const { name, gender } = data.teller
  const plain = stringOf(asked.description).trim() || (await describeTeller(studio, book, name, gender))
  if (!plain) throw new PersonError(`Describe how ${name} sounds (age, accent, manner) and try again.`)
  const description = withGender(plain, gender)
  tellVoices(studio, `Designing a narrator voice for ${name}…`)
  const { id: voice } = await designKeep(studio, description, `${name} (narrator)`, gender, SEEDS.teller)
  data.settings.voices.narrator = voice
  data.teller = { ...data.teller, voice, description }
  await book.saveSound()
  return { ...summaryOf(studio, await book.readAll()), voice, description }
}
