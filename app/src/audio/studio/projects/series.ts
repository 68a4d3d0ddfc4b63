// What a new book takes from an earlier one: its voices and its reading. Language and series are the book's own.

import type { BookRecord, Carry, Member } from '../types.ts'
import type { Book } from './book.ts'

export function startFrom(data: BookRecord, earlier: Book) {
  const { title, settings, pronounce, narratorCredit, cast } = structuredClone(earlier.data)
  Object.assign(data, { settings, pronounce }, narratorCredit && { narratorCredit })
  data.carry = {
    from: earlier.id,
    title,
    cast: cast
      .map(({ key, name, aliases, gender, voice, style, speed }) => ({
        key,
        name,
        aliases: aliases ?? [],
        gender,
        voice: voice ?? null,
        style: style ?? '',
        speed: speed || 1,
      }))
      .filter(({ voice, style, speed }) => voice || style || speed !== 1),
  }
}

const plainName = (name: string) =>
  name
    .toLowerCase()
    .replace(/^(?:the|mrs?\.?|miss|ms\.?|dr\.?|sir|lady|lord)\s+/, '')
    .replace(/[^\p{L}\p{N} ]/gu, '')
    .trim()

const namesOf = ({ name, aliases = [] }: Pick<Member, 'name' | 'aliases'>) =>
  [name, ...aliases].map(plainName).filter(Boolean)

/** Gives the people of a new cast the voices they had in the earlier book; answers how many. */
export function carryVoices(cast: readonly Member[], carried: Carry['cast']) {
  let matched = 0
  for (const member of cast) {
    if (member.voice) continue
    const names = namesOf(member)
    const was =
      carried.find(({ key }) => key === member.key) ??
      carried.find(each => namesOf(each).some(name => names.includes(name)))
    if (!was || (was.gender && member.gender !== 'neutral' && was.gender !== member.gender)) continue
    Object.assign(member, { voice: was.voice ?? null, style: was.style ?? '', speed: was.speed || 1, carried: true })
    matched++
  }
  return matched
}
