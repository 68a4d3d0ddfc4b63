// The numbers that chapters may have: in digits, Roman letters or words, in whatever language.

import { endsSentence } from '../../../common/language/every-script.ts'
import { isNumberOf, isNumberWord, smallOf } from '../../../common/language/heading-words.ts'
import { fromRoman } from '../speech/normalize.ts'
import { NUMBER_WORDS } from './headings.ts'

/** A line with a number that may be a chapter's. */
export interface Numbered {
  line: number
  value: number
  /** The word that is counted, such as "chapter"; for a number without one, in which letters and whether a name follows. */
  kind: string
}

const LONGEST = 200
const FIGURES = String.raw`(\p{Nd}{1,3}|[IVXLCІХ]{1,8}|[一二三四五六七八九十]{1,3})`
/** "IV", "- 4 -", "[4]", "iv." */
const ALONE = new RegExp(String.raw`^[\s([—–*_-]*(?:${FIGURES}|([ivxl]{1,8}))[\s)\]—–*_.-]*$`, 'u')
/** "4. Salt", "IV — Salt", "IV SALT", "四、塩", "4. Kapitel", "4de Kapitel" */
const BEFORE_NAME = new RegExp(
  String.raw`^[\s([—–*_-]*${FIGURES}(?:\s*[)\].:：、．—–-]+(?!\p{Nd})\s*(?=\S)|\s+(?=\p{Lu})|(?<=\p{Nd})\p{Ll}{1,3}\s+(?=\p{L}+[\s.]*$))`,
  'u',
)
/** "Day 4", "Night IV: Salt" */
const BEHIND_WORD = new RegExp(String.raw`^(\p{L}[\p{L}\p{M}]*)\.?\s+${FIGURES}(?=$|[\s.:)—–-])`, 'u')
/** "Chapter IV of your novel arrived, too." */
const SPOKEN_OF = /^\S+\s+\S+\s+\p{Ll}/u
/** Sections in Roman numbers may stand in chapters in digits. */
const lettersOf = (figures: string) => (/^\p{Nd}/u.test(figures) ? '1' : /^[IVXLCІХ]/i.test(figures) ? 'I' : '一')
export const isWord = (kind: string) => !/^[1I一]/.test(kind)

const HAN = '一二三四五六七八九'
function figureOf(figures: string) {
  // The last four bits of a digit's code are its value in Latin, Arabic, Persian and Japanese writing.
  if (/^\p{Nd}/u.test(figures))
    return Array.from(figures, digit => digit.charCodeAt(0) & 15).reduce((a, b) => a * 10 + b)
  if (/^[一二三四五六七八九十]/.test(figures)) {
    const [tens, ones] = figures.includes('十') ? figures.split('十') : ['零', figures]
    return 10 * (tens ? HAN.indexOf(tens) + 1 : 1) + HAN.indexOf(ones || '零') + 1
  }
  return fromRoman(figures.toUpperCase().replaceAll('І', 'I').replaceAll('Х', 'X'))
}

/** "CAPITULO" and "Capítulo" are one. */
const plain = (word: string) => word.toLowerCase().normalize('NFD').replace(/\p{M}/gu, '')

const ENGLISH = /^(?:chapter|part|book|volume|letter|act|scene|canto|night|day|story)$/
/** Scenes are counted in the words of their acts. */
const ACTS: Record<string, string> = { scena: 'atto', scène: 'acte', szene: 'akt', escena: 'acto', cena: 'ato' }
const isNumber = (name = '', words: string) =>
  isNumberOf(ACTS[name] ?? name, words) || (ENGLISH.test(name) && NUMBER_WORDS.test(words))
/** As many as three say a number: "Chapter Twenty One". */
const COUNTS = [3, 2, 1]

const LONGEST_WORDS = 30
/** "ONE", "Dos", "Двадцать первая" */
function wordsAlone(line: string) {
  const words = line.length <= LONGEST_WORDS && /^[\p{L}\p{M} -]+$/u.test(line) ? smallOf(line) : ''
  return words && (NUMBER_WORDS.test(words) || isNumberWord(words)) ? { kind: '1 in words', number: words } : null
}

/** "Chapter Twenty-One", "ГЛАВА ПЕРВАЯ", "Zweites Kapitel: Salz": the word that is counted, and the number. */
function inWords(line: string) {
  const written = line.split(/\s+/, COUNTS[0] + 2)
  // A name may follow the number, but no sentence.
  const counts = COUNTS.filter(count => count < written.length && !/^\p{Ll}/u.test(written[count + 1] ?? ''))
  if (!counts.length) return null
  const words = written.map(word => smallOf(word).replace(/[.:,—–]+$/, ''))
  for (const count of counts) {
    const [before, behind] = [words.slice(0, count).join(' '), words.slice(1, count + 1).join(' ')]
    if (isNumber(words[0], behind)) return { kind: plain(words[0]), number: behind }
    if (isNumber(words[count], before)) return { kind: plain(words[count]), number: before }
  }
  return null
}

/** What a line counts; a number in words is known only as such. */
function numberIn(line: string): { kind: string; number: number | string } | null {
  const [, large, small] = ALONE.exec(line) ?? []
  const alone = large ?? small
  if (alone) return { kind: lettersOf(alone), number: figureOf(alone) }
  const [, word, behind] = BEHIND_WORD.exec(line) ?? []
  if (word) return SPOKEN_OF.test(line) && endsSentence(line) ? null : { kind: plain(word), number: figureOf(behind) }
  const named = BEFORE_NAME.exec(line)
  return named ? { kind: `${lettersOf(named[1])}…`, number: figureOf(named[1]) } : (inWords(line) ?? wordsAlone(line))
}

export const isNumbered = (line: string) => line.length <= LONGEST && numberIn(line) !== null

/** The lines that may be a chapter's number, each behind a blank one. */
export function numberedLines(lines: readonly string[]) {
  const found: Numbered[] = []
  /** Numbers in words count in the order in which they first come. */
  const places = new Map<string, string[]>()
  for (const [line, words] of lines.entries()) {
    const counted = words && words.length <= LONGEST && !lines[line - 1] ? numberIn(words) : null
    if (!counted) continue
    const { kind, number } = counted
    const known = places.get(kind) ?? []
    places.set(kind, known)
    if (typeof number === 'string' && !known.includes(number)) known.push(number)
    found.push({ line, kind, value: typeof number === 'string' ? known.indexOf(number) + 1 : number })
  }
  return found
}
