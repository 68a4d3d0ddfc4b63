// Voices of their own for the characters who still share a group voice.

import { speaks } from '../../voice/multilingual.ts'
import { textsOf } from '../checks.ts'
import type { StudioCore } from '../core.ts'
import type { Book } from '../projects/book.ts'
import { openBook, wholeBook } from '../projects/shelf.ts'
import { summaryOf, voicesOf } from '../projects/views.ts'
import type { BookSummary, Member, VoiceRow } from '../types.ts'
import { DESIGNER } from '../voices/own-voices.ts'
import { foreignLang, voiceList } from '../voices/speak.ts'
import { designCast, tellVoices } from './design.ts'
import { GENERIC_RX, GROUP_RX } from './merge-guard.ts'

const LEAST_LINES = 4
const MOST_MAIN = 10

/** Walk-ons keep the group voices. */
const mainOf = ({ data }: Book) =>
  data.cast
    .filter(
      ({ voice, lines = 0, name }) => !voice && lines >= LEAST_LINES && !GENERIC_RX.test(name) && !GROUP_RX.test(name),
    )
    .sort((a, b) => (b.lines ?? 0) - (a.lines ?? 0))
    .slice(0, MOST_MAIN)

export const mainCast = (studio: StudioCore, pid: unknown): Member[] => structuredClone(mainOf(openBook(studio, pid)))

function charactersOf(book: Book, keys: unknown) {
  const named = [...new Set(textsOf(keys))]
  return named.length ? named.flatMap(key => book.castMember(key) ?? []) : mainOf(book)
}

const hasAccent = ({ accent = '' }: VoiceRow) => /Chinese|Japanese|Korean|German|French/i.test(accent)

/** Gives voices from an engine's list; answers who got one with a foreign accent. */
function giveListed(book: Book, characters: readonly Member[], list: readonly VoiceRow[]) {
  const { settings, cast } = book.data
  const used = voicesOf(settings, cast)
  const accented: string[] = []
  const pick = ({ gender }: Member, among: readonly VoiceRow[]) => {
    const free = among.filter(voice => !used.has(voice.id) && (gender === 'neutral' || voice.gender === gender))
    return free.find(({ lang }) => !lang || /^en/i.test(lang)) ?? free.at(0)
  }
  const give = (member: Member, voice: VoiceRow | undefined) => {
    if (!voice) return
    member.voice = voice.id
    used.add(voice.id)
    if (hasAccent(voice)) accented.push(`${member.name} (${voice.label}, ${voice.accent})`)
  }
  const plain = list.filter(voice => !hasAccent(voice))
  for (const member of characters) give(member, pick(member, plain) ?? pick(member, list))
  // Nobody else should sound like the narrator either.
  for (const member of cast)
    if (!characters.includes(member) && !member.voice && book.voiceFor(member.key) === settings.voices.narrator)
      give(member, pick(member, plain) ?? pick(member, list))
  return accented
}

async function castFromList(studio: StudioCore, book: Book, keys: unknown) {
  const { engine, lang } = book.data.settings
  const list = (await voiceList(studio, engine)).filter(({ id }) => speaks(id, lang))
  const accented = giveListed(book, charactersOf(book, keys), list)
  await book.saveSound()
  if (!accented.length || foreignLang(book).lang) return {}
  const none = `This engine has no ${accented.length > 1 ? 'voices' : 'voice'} with an English accent left for`
  const note = `${none} ${accented.join(', ')}. For an English-sounding voice, design one under Voices and give it to them on the Cast tab.`
  tellVoices(studio, note)
  return { note }
}

export async function castVoices(
  studio: StudioCore,
  pid: unknown,
  keys?: unknown,
): Promise<BookSummary & { note?: string; stopped?: boolean; of?: number }> {
  const book = await wholeBook(studio, pid)
  const characters = charactersOf(book, keys)
  const isDesigner = book.data.settings.engine === DESIGNER
  if (isDesigner && !characters.length) return summaryOf(studio, book)
  const more = await (isDesigner ? designCast(studio, book, characters) : castFromList(studio, book, keys))
  return { ...summaryOf(studio, await book.readAll()), ...more }
}
