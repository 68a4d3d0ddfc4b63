// Who reads, as the audiobook's cover says it: in the language of the cover, as far as that is beyond doubt.

import { type Language, languageOf, sureLanguageOf, type Told } from './little-words.ts'

const KANA = /[\p{Script=Hiragana}\p{Script=Katakana}]/u

/** By the title's script. */
const SCRIPTS: readonly (readonly [RegExp, string])[] = [
  [KANA, '朗読 '],
  [/\p{Script=Hangul}/u, '낭독 '],
  [/\p{Script=Arabic}/u, 'بصوت '],
  [/\p{Script=Hebrew}/u, 'קריינות: '],
]
const LANGUAGES: Partial<Record<Language, string>> = {
  el: 'Διαβάζει: ',
  ru: 'Читает ',
  uk: 'Читає ',
  be: 'Чытае ',
  sr: 'Чита ',
  en: 'Narrated by ',
  fr: 'Lu par ',
  es: 'Narrado por ',
  de: 'Gelesen von ',
  it: 'Letto da ',
  pt: 'Narrado por ',
  nl: 'Voorgelezen door ',
  sv: 'Uppläsning: ',
  da: 'Oplæst af ',
  pl: 'Czyta ',
  cs: 'Čte ',
  hu: 'Felolvassa: ',
  ro: 'Lectura: ',
  tr: 'Seslendiren: ',
  lv: 'Lasa ',
  lt: 'Skaito ',
  fi: 'Lukija: ',
  vi: 'Người đọc: ',
}
/** Short ones might be somebody's name. */
const SAID = [...SCRIPTS.map(([, said]) => said), ...Object.values(LANGUAGES), '朗读 ', 'Read by ']
  .map(said => said.trim().toLowerCase())
  .filter(said => said.length > 4 || !/[a-zа-я]/.test(said))

interface Read extends Told {
  narrator?: string
  author?: unknown
}

/** A short title says too little by itself: an author whose name is spelt in the same language makes it sure. */
function sureOf(words: Read) {
  const own = languageOf({ title: words.title })
  return own !== 'en' && languageOf({ title: words.author }) === own ? own : sureLanguageOf(words)
}

function saidBefore(name: string, words: Read) {
  const title = String(words.title ?? '')
  const script = SCRIPTS.find(([letters]) => letters.test(title))?.[1]
  if (script) return script
  if (/\p{Script=Han}/u.test(title)) return KANA.test(name) ? '朗読 ' : '朗读 '
  const language = /\p{Script=Latin}/u.test(title) ? sureOf(words) : languageOf(words)
  return LANGUAGES[language] ?? 'Narrated by '
}

export function narratorLine(words: Read) {
  const name = String(words.narrator ?? '')
    .replace(/\s+/g, ' ')
    .trim()
  // Somebody who wants it said otherwise types the whole line.
  const isWhole = SAID.some(said => name.toLowerCase().startsWith(`${said} `))
  return name && (isWhole ? name : saidBefore(name, words) + name)
}
