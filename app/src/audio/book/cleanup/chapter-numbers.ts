// What a line counts, in whatever language: the one answer for all who ask whether a line is a chapter's number.

import { endsSentence } from '../../../common/language/every-script.ts'
import { isCaption, isNamedPart, isNumberOf, isNumberWord, smallOf } from '../../../common/language/heading-words.ts'
import { fromRoman } from '../speech/normalize.ts'
import { isScene, NUMBER_WORDS } from './headings.ts'

export interface Count {
  /** The word that is counted, such as "chapter"; for a number without one, in which letters and marks it stands. */
  kind: string
  /** How it is written: "Chapter 4", "Part 4", "Act 4", "4", "Four", "4. Salt", "4 Salt". */
  form: 'word' | 'part' | 'act' | 'alone' | 'in words' | 'named' | 'unmarked'
  /** A number in words is known only as such. */
  value: number | string
}

export const LONGEST = 200
const FIGURES = String.raw`(\p{Nd}{1,3}|[IVXLCІХ]{1,8}|[一二三四五六七八九十]{1,3})`
/** No marks of speech, which may say a number too. */
const MARKS = String.raw`[^\p{L}\p{N}"“”„«»‘’'!?…,;]{0,6}`
/** "IV", "- 4 -", "[4]", "iv." */
const ALONE = new RegExp(`^(${MARKS})(?:${FIGURES}|([ivxl]{1,8}))(${MARKS})$`, 'u')
/** "4. Salt", "IV — Salt", "IV SALT", "四、塩", "4. Kapitel", "4de Kapitel", "4 глава" */
const BEFORE_NAME = new RegExp(
  String.raw`^[\s([—–*_-]*${FIGURES}(?:\s*([)\].:：、．—–-]+)(?!\p{Nd})\s*(?=\S)|\s+(?=[\p{Lu}\p{Lo}])|(?<=\p{Nd})\p{Ll}{0,3}\s+(?=\p{L}+\s*(?:[.:–—]|$)))`,
  'u',
)
/** "Day 4", "Night IV: Salt", "Day4", "DAY - 4", "Глава №4" */
const BEHIND_WORD = new RegExp(
  String.raw`^(?![IVXLC]+[\s.])(\p{L}[\p{L}\p{M}]*)(?:\.?\s+(?:№\s*)?|\s*[–—-]\s*|(?=\p{Nd}))(${FIGURES.slice(1, -1)}|\p{Nd}{4})(?=$|[\s.:)—–-])`,
  'u',
)
/** "4. Kapitel", "4. Kapitel: Salz" */
const WORD_ALONE = /^([\p{L}\p{M}]+)\s*(?:$|[.:：,–—-])/u
/** "第四章　塩", "제4장", "4장", "第4話" */
const IN_WORD =
  /^(?:[第제]\s*)?([\p{Nd}〇零一二三四五六七八九十百千两兩]{1,7})\s*([章回話话節节部卷巻幕集篇編장화부권회편막])(?=$|[\s　:：.．、·・—–~～「『【《(（-])/u
/** "Chapter IV of your novel arrived, too." */
const SPOKEN_OF = /^\S+\s+\S+\s+\p{Ll}/u
/** Sections in Roman numbers may stand in chapters in digits. */
const lettersOf = (figures: string) => (/^\p{Nd}/u.test(figures) ? '1' : /^[IVXLCІХ]/i.test(figures) ? 'I' : '一')

const HAN = '一二三四五六七八九'
function figureOf(figures: string) {
  // The last four bits of a digit's code are its value in Latin, Arabic, Persian and Japanese writing.
  if (/^\p{Nd}/u.test(figures))
    return Array.from(figures, digit => digit.charCodeAt(0) & 15).reduce((a, b) => a * 10 + b)
  if (/^[一二三四五六七八九十]/.test(figures)) {
    const [tens, ones] = figures.includes('十') ? figures.split('十') : ['零', figures]
    return 10 * (tens ? HAN.indexOf(tens) + 1 : 1) + HAN.indexOf(ones || '零') + 1
  }
  return fromRoman(latin(figures))
}

export const ROMAN = 'C{0,3}(?:XC|XL|L?X{0,4})(?:IX|IV|V?I{0,4})'
const IS_ROMAN = new RegExp(`^${ROMAN}$`)
const latin = (figures: string) => figures.toUpperCase().replaceAll('І', 'I').replaceAll('Х', 'X')
/** "IL PONTE" and "LI" count nothing. */
const isFigure = (figures: string) => !/^[IVXLCІХ]/i.test(figures) || IS_ROMAN.test(latin(figures))

/** "CAPITULO" and "Capítulo" are one. */
export const plain = (word: string) => smallOf(word).normalize('NFD').replace(/\p{M}/gu, '')

/** The greater parts of a book, which hold chapters. */
const GREATER = new Set(
  (
    'part book volume teil buch band partie livre tome parte libro livro tomo deel boek ' +
    'bind del bok osa część księga tom část kniha díl diel svazek rész könyv kötet partea cartea volumul часть книга том ' +
    'частина kısım kitap cilt bagian buku phần tập μερος βιβλιο חלק ספר الجزء القسم الكتاب بخش भाग ' +
    '卷 巻 部 篇 編 集 부 권'
  )
    .split(' ')
    .map(plain),
)
const ACT = new Set(
  'act akt aufzug acte atto acto ato bedrijf felvonás perde dějství dejstvo действие дія πραξη'.split(' ').map(plain),
)

/** A counted word. */
function worded(word: string, value: number | string): Count {
  const kind = plain(word)
  return { kind, form: GREATER.has(kind) ? 'part' : ACT.has(kind) ? 'act' : 'word', value }
}

const ENGLISH = /^(?:chapter|part|book|volume|letter|act|scene|canto|night|day|story)$/
/** Scenes are counted in the words of their acts. */
const ACTS: Record<string, string> = { scena: 'atto', scène: 'acte', szene: 'akt', escena: 'acto', cena: 'ato' }
const isNumber = (name = '', words: string) =>
  isNumberOf(ACTS[name] ?? name, words) || (ENGLISH.test(name) && NUMBER_WORDS.test(words.replace(/^the /, '')))
/** As many as three say a number: "Chapter Twenty One". */
const COUNTS = [3, 2, 1]

const isInWords = (words: string) => NUMBER_WORDS.test(words) || isNumberWord(words)

const LONGEST_WORDS = 30
/** "ONE", "Dos", "Двадцать первая" */
function wordsAlone(line: string): Count | null {
  const words = line.length <= LONGEST_WORDS && /^[\p{L}\p{M} -]+$/u.test(line) ? smallOf(line) : ''
  return words && isInWords(words) ? { kind: '', form: 'in words', value: words } : null
}

const TWO_WORDS = /^[\p{L}\p{M}]{3,} [\p{L}\p{M}]{3,}[.:]?$/u
/** "Chapter Twenty-One", "ГЛАВА ПЕРВАЯ", "Zweites Kapitel: Salz", "Tag eins": the word that is counted, and the number. */
function inWords(line: string): Count | null {
  const written = line.split(/[\s—–]+(?:-\s+)?/, COUNTS[0] + 2)
  // A name may follow the number, but no sentence.
  const counts = COUNTS.filter(count => count < written.length && !/^\p{Ll}/u.test(written[count + 1] ?? ''))
  if (!counts.length) return null
  const words = smallOf(written.join(' '))
    .replace(/[.:,]+(?= |$)/g, '')
    .split(' ')
  for (const count of counts) {
    // A word that is no chapter's counts only with its number alone.
    const isWhole = count === 1 && written.length === 2 && TWO_WORDS.test(line)
    const counted = [
      [words[0], words.slice(1, count + 1).join(' ')],
      [words[count], words.slice(0, count).join(' ')],
    ].find(([name, number]) => isNumber(name, number) || (isWhole && isInWords(number)))
    if (counted) return worded(counted[0], counted[1])
  }
  return null
}

const LONGEST_WORDED = 90

/** What a line counts: "Chapter IV", "- 4 -", "4. Kapitel: Salz", "Day Four". */
export function countIn(line: string): Count | null {
  if (line.length > LONGEST) return null
  const [, before, large, small, after] = ALONE.exec(line) ?? []
  const alone = large ?? small
  if (alone && isFigure(alone)) {
    const marks = [before, after].map(signs => signs.replace(/[\s.]/g, ''))
    return { kind: marks[0] + lettersOf(alone) + marks[1], form: 'alone', value: figureOf(alone) }
  }
  const [, inside, sign] = IN_WORD.exec(line) ?? []
  if (sign) return worded(sign, inside)
  const [, word, figures] = BEHIND_WORD.exec(line) ?? []
  if (word) return SPOKEN_OF.test(line) && endsSentence(line) ? null : worded(word, figureOf(figures))
  const [whole = '', first = '', mark] = BEFORE_NAME.exec(line) ?? []
  if (whole && isFigure(first)) {
    const [, name = ''] = WORD_ALONE.exec(line.slice(whole.length)) ?? []
    if (name && [isNamedPart, isScene].some(reads => reads(`1. ${name}`))) return worded(name, figureOf(first))
    // "2 часа"
    if (!mark && name && /^\p{Ll}/u.test(name) && /\p{Nd}\s+$/u.test(whole)) return null
    // "I Anna poszła do domu.", but "5 Who Lit the Lamp?"
    if (mark || !endsSentence(line) || /^\p{Nd}.*[?!]$/u.test(line)) {
      const form = mark ? 'named' : 'unmarked'
      return { kind: `${lettersOf(first)} ${form}`, form, value: figureOf(first) }
    }
  }
  // Looking for words takes long, and most lines are prose.
  return line.length > LONGEST_WORDED && endsSentence(line) ? null : (inWords(line) ?? wordsAlone(line))
}

/** "IV", "- 4 -", "[4]" */
export const isBareNumeral = (line: string) => countIn(line)?.form === 'alone'

/** Whether a line names one of the greater parts of a book, which hold chapters: "Part Two", "第二卷　銅鏡". */
export const isGreaterPart = (line: string) => countIn(line)?.form === 'part'

/** Fewer short pieces are no diary. */
export const LEAST_DAYS = 12
const NEARLY_ALL = 0.9
const LEAST_DAY = 20

/** "4 January", "Tuesday, 4 May 1941: Salt", "Psalm 23", but not "7:15 a.m." */
const HOLDS_NUMBER = /^(?=.*\p{L}{3}).*\p{Nd}/su

/**
 * Those of some headings that name days and the like, which are chapters, however few words stand under them; none where
 * there are hardly any. What comes again stands inside each of them: "Prayer", "Step 3".
 */
export function daysAmong<Heading extends { name: string; words: number }>(headings: readonly Heading[]) {
  const times = new Map<string, number>()
  for (const { name } of headings) times.set(name, (times.get(name) ?? 0) + 1)
  const days = headings.filter(({ name }) => times.get(name) === 1 && !isCaption(name))
  const told = days.filter(({ name, words }) => words >= LEAST_DAY && HOLDS_NUMBER.test(name))
  return told.length >= LEAST_DAYS && told.length >= days.length * NEARLY_ALL ? days : []
}
