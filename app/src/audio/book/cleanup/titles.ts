import { bookLanguage } from '../../../common/language/book-language.ts'
import { countWords, endsSentence } from '../../../common/language/every-script.ts'
import { standardRoman } from '../speech/normalize.ts'
import { HEAD_WORDS, isHeading, isShouted, NUMBER_WORDS, titleLike } from './headings.ts'

const NUMBERED_WITH_STOP = new RegExp(String.raw`^${HEAD_WORDS}\s+(?:[ivxlcdm]{1,8}|\d{1,4})\.$`, 'i')
const ROMAN_NUMBERED = new RegExp(String.raw`^(${HEAD_WORDS}\s+)([ivxlcdm]{1,8})\b`, 'i')
/** In Turkish the small letter of I has no dot. */
const ROMAN_LETTERS = /(?<![\p{L}\p{N}_'’])[IVXLCDM][ivxlcdmı]+(?![\p{L}\p{N}_])/gu
/** An A at the end or with a full stop is a letter: Plan A. */
const SMALL_WORDS = /(?<![\p{L}\p{N}_])(?:Of|The|A(?=[\s-])|An|And|In|On|At|To|For|By)(?![\p{L}\p{N}_])/gu
/** After these a title begins anew: a number's full stop, a dash, an opening mark. */
const BEGINS_ANEW = /(?:^|(?<!\b(?:Mr|Mrs|Ms|Dr|St|Jr|Co|Etc|Messrs))\.\s+|[!?]\s+|[—–]\s*|[“"‘])$/
/** An article begins a name after the chapter's number too: Chapter I A Scandal. */
const NUMBER_ALONE = new RegExp(String.raw`^(?:${HEAD_WORDS}\s+\S+|[ivxlc]{2,}|\d+)\s+$`, 'i')

const upper = (text: string) => text.toUpperCase()

/** What tells the language of a book's lines or chapters: read once, and only if a title in capitals asks. */
export function languageIn(texts: readonly string[]) {
  let language: string | undefined
  return () => (language ??= bookLanguage(texts))
}

/** Whether a word of a shouted title is a numeral; short ones that spell a name or a word (Li, Mix) only on their own. */
function isNumeral(word: string, after: string, at: number) {
  const isWord = /^(?:Li|Liv|Ci)$/.test(word) || (word.length < 4 && /[dm]/i.test(word))
  return standardRoman(upper(word)) > 0 && (!isWord || (at === 0 && word !== 'Mix' && /^(?:$|[.:])/.test(after)))
}

function staysCapital(word: string, before: string) {
  return BEGINS_ANEW.test(before) || (/^(?:The|An?)$/.test(word) && NUMBER_ALONE.test(before))
}

/** Shouted capitals in title case; an apostrophe inside a word starts a new one only in a name (O'Neil, King's). */
const titleCase = (title: string, language: Intl.LocalesArgument) =>
  title
    .toLocaleLowerCase(language)
    .replace(/(?<![\p{L}\p{N}_])(?<!\p{L}['’](?=(?:s|t|d|m|ll|re|ve)\b))\p{Ll}/gu, letter =>
      // A Greek letter would lose its accent.
      letter === 'i' ? letter.toLocaleUpperCase(language) : upper(letter),
    )
    .replace(ROMAN_LETTERS, (word, at: number, all: string) =>
      isNumeral(word, all.slice(at + word.length), at) ? upper(word) : word,
    )
    .replace(SMALL_WORDS, (word, at: number, all: string) =>
      staysCapital(word, all.slice(Math.max(0, at - 40), at)) ? word : word.toLowerCase(),
    )

const SIGNS = /(?<![\p{L}\p{N}*])(\*{1,3})(?=[^\s*])([^*]*[^\s*])\1(?![\p{L}\p{N}*])/gu
/** Without the signs of italics and bold, which no title has: "Aboard the *Titanic*". */
export const withoutSigns = (title: string) => title.replace(SIGNS, '$2')

/** Makes a title fit to be listed and read aloud. Where its `language` isn't known, it is taken for the computer's. */
export function tidyTitle(title: string, language = () => '') {
  let tidy = title
    .trim()
    .replace(/_([^_]+)_/g, '$1')
    .replace(/(?<!\s)\s*-{2,3}\s*/, ': ')
  if (NUMBERED_WITH_STOP.test(tidy) || /^[a-z]{3,20}\.$/i.test(tidy)) tidy = tidy.slice(0, -1)
  // Only Turkish and its neighbours have a dot on a capital I; elsewhere it would fall apart into a letter and a mark.
  if (isShouted(tidy) && /\p{Script=Latin}{3}/u.test(tidy))
    tidy = titleCase(tidy, tidy.includes('İ') ? 'tr' : language() || [])
  return (
    tidy
      .replace(/^(CHAPTER|BOOK|PART|VOLUME|LETTER|ACT|CANTO)\b(?: ([A-Z-]+)\b)?/, (whole, word: string, number = '') =>
        NUMBER_WORDS.test(number) ? titleCase(whole, 'en') : titleCase(word, 'en') + whole.slice(word.length),
      )
      // In French a blank stands before the colon, and a small letter after it.
      .replace(/(?<=\S: )[a-z]/g, upper)
      .replace(ROMAN_NUMBERED, (whole, head: string, numeral: string) =>
        standardRoman(upper(numeral)) ? head + upper(numeral) : whole,
      )
  )
}

const HEADWORD = /^[\s#*_]*(?:chapter|chap|ch|episode|ep|part|book|prologue|epilogue|interlude)\b/i
const NUMBERED = /^#*\s*(?:(?:chapter|chap\.?|ch\.?|episode|ep\.?|part)\s*)?0*(\d{1,5})(?!\d)\s*[.:)–—-]?\s+(\S.*)$/is

/** A text's letters and digits alone, to compare titles by. */
export function keyOf(text: string) {
  const small = text.toLowerCase()
  // Looking up each letter takes long.
  return /^[ -~]*$/.test(small) ? small.replace(/[^a-z\d]+/g, '') : small.replace(/[^\p{L}\p{N}]+/gu, '')
}

/** A numbered chapter's number and name in one form, however the number is written. */
function numbered(text: string) {
  const [, number, name] = NUMBERED.exec(text.trim()) ?? []
  const key = name === undefined ? '' : keyOf(name)
  return key.length < 3 ? null : `${Number(number)}|${key}`
}

function saysTitleAndMore(line: string, title: string) {
  const start = line.toLowerCase().replace(/^[#\s]+/, '')
  const whole = title.trim().toLowerCase()
  return (
    keyOf(title).length >= 6 &&
    start.startsWith(whole) &&
    /^(?:$|[\s:–—\-([|])/.test(start.slice(whole.length)) &&
    countWords(line) <= countWords(title) + 4
  )
}

const AFTER_NUMBER =
  /^(?:(?:chapter|chap\.?|ch\.?|episode|ep\.?|part|book|letter|canto)\s+)?(?:[ivxlcdm]+|\p{Nd}{1,4}|[a-z]+(?:-[a-z]+)?(?=[.:]))\s*[.:–—-]+\s+(\S.*)$/iu

/** Whether a line is a title without its number, as books set the two on lines of their own. */
function isNameIn(line: string, title: string) {
  const name = AFTER_NUMBER.exec(title.trim())?.[1] ?? ''
  // "Rain." may well begin the story that is called so.
  const end = /[.,;!?…]?$/.exec(line)![0]
  return keyOf(name).length >= 3 && keyOf(name) === keyOf(line) && (!end || name.endsWith(end))
}

/** Longer lines are prose. */
const LONGEST_VERSE = 80

/** Whether the line that a poem is named after is its first verse, which runs on into the text that follows. */
function runsOn(line: string, rest: string) {
  const [next = '', third = ''] = rest.slice(0, 600).match(/\S[^\n]*/g) ?? []
  // Under its title a poem may begin with the same words once more.
  if (HEADWORD.test(line) || numbered(line) || keyOf(next).startsWith(keyOf(line))) return false
  if (/[,;]$/.test(line) || /^\p{Ll}/u.test(next)) return true
  if (titleLike(line) || /[.!?…]["”’]?$/.test(line)) return false
  if (/[:–—-]$/.test(line)) return true
  const verses = [next, third].filter(Boolean)
  return verses.every(verse => verse.length <= LONGEST_VERSE) && verses.some(verse => !/[.!?…:"”’]\s*$/.test(verse))
}

/** "The ferry was late." may well begin the story that is called so, without its full stop. */
const beginsStory = (line: string, title: string) =>
  endsSentence(line) &&
  !endsSentence(title) &&
  countWords(line) > 2 &&
  !titleLike(line) &&
  !isShouted(line) &&
  !HEADWORD.test(line)

/** The lines at the top of a chapter's text that only repeat its title, and how many characters they take. */
export function repeatedTitle(text: string, title: string) {
  let wanted = keyOf(title)
  const lines: string[] = []
  let cut = 0
  const next = /\s*([^\n]{1,200})(?:\n|$)/y
  while (wanted && lines.length < 3) {
    next.lastIndex = cut
    const line = next.exec(text)?.[1].trim()
    if (line === undefined) break
    const key = keyOf(line)
    if (!key || countWords(line) > 16 || (!lines.length && beginsStory(line, title))) break
    if (!lines.length && isNameIn(line, title)) {
      lines.push(line)
      cut = next.lastIndex
      break
    }
    if (/[.,;!?…”’"]$/.test(line) && key !== wanted) break
    const continues = wanted.startsWith(key) && (key === wanted || lines.length > 0 || HEADWORD.test(line))
    if (!continues) {
      const number = numbered(line)
      if (lines.length || !(saysTitleAndMore(line, title) || (number && number === numbered(title)))) break
    }
    lines.push(line)
    cut = next.lastIndex
    if (!continues) break
    wanted = wanted.slice(key.length)
  }
  if (lines.length === 1 && runsOn(lines[0], text.slice(cut))) return null
  return lines.length && text.slice(cut).trim() ? { cut, lines } : null
}

/** Where the chapter numbers jump by more than the unnumbered titles between them can fill. */
export function numberGaps(titles: readonly string[]) {
  const gaps: { after: number; next: number }[] = []
  let last: number | null = null
  let between = 0
  for (const title of titles) {
    const digits = /^\s*(?:chapter|chap\.?|ch\.?|episode|ep\.?)\s*(\d{1,5})\b/i.exec(title)?.[1]
    if (digits === undefined) {
      between++
      continue
    }
    const next = Number(digits)
    if (last !== null && next - last - 1 > between) gaps.push({ after: last, next })
    last = next
    between = 0
  }
  return gaps
}

const CHAPTERISH =
  /^\s*(?:ch|ep|part|book|prologue|interlude|intermission|side ?story|extra|bonus chapter|\d+\s*[-–—:.)]|[ivxlc]+\s*[-–—:.])/i
const NOTICE = new RegExp(
  String.raw`(?:^|[\s([:»«-])(?:info:|announcement|announcing|notice|hiatus|is now on|is now available|is back on|` +
    'is back available|now on amazon|now on audible|now on kindle|amazon|audible|kindle unlimited|e-?book|paperback|' +
    'patreon|discord|ko-?fi|commemorative|fan ?art|giveaway|hidden chapters|stubbed|stubbing|' +
    String.raw`author['’]?s note|a\/n\b|q ?& ?a)`,
  'i',
)
const DECORATED = /[»«★☆━═■◆◇]/

/** Whether a chapter of a web book is a notice that was posted as a chapter. */
export const noticeChapter = (title: string, text: string) =>
  title.trim() !== '' &&
  !isHeading(title) &&
  (NOTICE.test(title) || DECORATED.test(title)) &&
  !CHAPTERISH.test(title) &&
  countWords(text) < 600
