// Who reads, as the audiobook's cover says it: in the script of the title, where it isn't the Latin one.

import { languageOf } from './little-words.ts'

const KANA = /[\p{Script=Hiragana}\p{Script=Katakana}]/u

/** By the title's script; Latin letters alone tell no language surely enough to print a sentence in it. */
const SAID: readonly (readonly [RegExp, (name: string) => string])[] = [
  [KANA, name => `朗読 ${name}`],
  [/\p{Script=Hangul}/u, name => `낭독 ${name}`],
  [/\p{Script=Han}/u, name => `${KANA.test(name) ? '朗読' : '朗读'} ${name}`],
  [/\p{Script=Greek}/u, name => `Διαβάζει: ${name}`],
  [/\p{Script=Arabic}/u, name => `بصوت ${name}`],
  [/\p{Script=Hebrew}/u, name => `קריינות: ${name}`],
]
const CYRILLIC: Record<string, string> = { uk: 'Читає', be: 'Чытае', sr: 'Чита' }

export function narratorLine({ title, narrator }: { title?: string; narrator?: string }) {
  const name = String(narrator ?? '')
    .replace(/\s+/g, ' ')
    .trim()
  if (!name) return ''
  const own = SAID.find(([script]) => script.test(title ?? ''))?.[1]
  if (own) return own(name)
  if (/\p{Script=Cyrillic}/u.test(title ?? '')) return `${CYRILLIC[languageOf({ title })] ?? 'Читает'} ${name}`
  return `Narrated by ${name}`
}
