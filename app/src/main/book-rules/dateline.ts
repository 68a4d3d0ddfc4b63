// "12 May 1912", "Montag" and "London, 1912" say when a chapter happens, as in diaries and letters. They are no number, and
// no title that could be out of date.

const LANGUAGES = 'en de fr es it pt nl sv da nb fi pl cs sk ru uk tr hu ro el he ar fa hi id vi'.split(' ')

/** Reading them all takes a moment, so it waits for the first title that needs it. */
let names: Set<string> | undefined

/** The months, as they are called alone and behind a day, and the days of the week. */
function namesOfDays() {
  const months = Array.from({ length: 12 }, (_, month) => new Date(2024, month, 15))
  const days = Array.from({ length: 7 }, (_, day) => new Date(2024, 0, 1 + day))
  const found = LANGUAGES.flatMap(language => {
    const form = (options: Intl.DateTimeFormatOptions) => new Intl.DateTimeFormat(language, options)
    const [month, dated, weekday] = [{ month: 'long' }, { month: 'long', day: 'numeric' }, { weekday: 'long' }].map(
      options => form(options as Intl.DateTimeFormatOptions),
    )
    const part = (date: Date) => dated.formatToParts(date).find(({ type }) => type === 'month')?.value ?? ''
    return [...months.flatMap(date => [month.format(date), part(date)]), ...days.map(date => weekday.format(date))]
  })
  // "יום שני" and "tháng 5" are two words.
  return new Set(found.flatMap(name => wordsOf(name).filter(word => !/\p{Nd}/u.test(word))))
}

/** Whether a word is a month or a day of the week. */
function isNamed(word: string) {
  names ??= namesOfDays()
  // In Hebrew "in May" is one word.
  return names.has(word) || names.has(word.replace(/^ב/, ''))
}

const wordsOf = (text: string) => text.toLowerCase().match(/[\p{L}\p{M}\p{Nd}-]+/gu) ?? []

const YEAR_AT_END = /(?<![\p{L}\p{Nd}])(?:1[0-9]|20)\d\d\.?$/u
const EASTERN = /[\d０-９一二三四五六七八九十]+\s*(?:月|월|年|년)\s*[\d０-９一二三四五六七八九十]+\s*(?:日|일|月|월)/
const MOST_WORDS = 8

export function isDateline(title: string): boolean {
  const text = title.trim()
  if (EASTERN.test(text)) return true
  const words = wordsOf(text)
  if (!words.length || words.length > MOST_WORDS) return false
  if (words.length > 1 && YEAR_AT_END.test(text)) return true
  const others = words.filter(word => !isNamed(word))
  return others.length < words.length && (!others.length || others.some(word => /^\p{Nd}/u.test(word)))
}

/** What follows the figure of "12 May" and "12 de mayo", but not that of "2. London, 1912". */
export function goesOnAsDate(words: string) {
  const [first = ''] = wordsOf(words).filter(word => word !== 'de')
  return isNamed(first)
}
