// Ways of writing numbers and signs that the passes after this one would take for something else.

import { MONTHS } from './numbers.ts'

const COUNTED =
  'dollars|pounds|euros|people|users|views|copies|viewers|subscribers|readers|listeners|downloads|followers'
/** At 7.30 he left, by the 3.18 train; but it stood at 7.30 metres. */
const CLOCK =
  /(?<=\b(?:[Aa]t|[Uu]ntil|[Tt]ill) )(?:1[0-2]|[1-9])\.[0-5]\d(?=[.,;:!?)”"’](?!\d)|$| \p{Lu}| (?:he|she|it|we|they|you|the|in|on|and|or|sharp)\b)|(?<=\b[Tt]he )(?:1[0-2]|[1-9])\.[0-5]\d(?= (?:train|express|bus|boat|ferry|flight|coach)\b)/gu
const ordinalOf = (digits: string) => digits + (digits.endsWith('2') ? 'nd' : 'rd')

/** Plain forms for the rarer ones: 10,000 for 10 000, the 23rd for the 23d. */
export function writtenForms(text: string) {
  // _my_self
  const plain = text.replace(/(?<![\p{L}\p{N}_])_([^\s_](?:[^_]{0,200}[^\s_])?)_/gu, '$1')
  if (!/\d/.test(plain)) return plain.replace(/(?<![\p{L}\p{N}&])&c\b\.?/gu, 'etc.')
  return (
    plain
      .replace(/(?<![\p{L}\p{N}&])&c\b\.?/gu, 'etc.')
      // In front of other groups a blank parts two numbers: rooms 101 102.
      .replace(/(?<![\d.,]|\d )\d{1,3}(?: \d{3})* 000(?![\d,.]\d|\d| \d)/g, number => number.replaceAll(' ', ','))
      .replace(
        /(?<![\d.])(0?[1-9]|[12]\d|3[01])\.(0?[1-9]|1[0-2])\.((?:1[1-9]|20)\d\d)(?!\d|\.\d)/g,
        (_, day: string, month: string, year: string) => `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`,
      )
      .replace(/(?<![\d/.,])(\d{1,2}\.\d+)\/(5|10|100)(?![\d/])/g, '$1 out of $2')
      .replace(new RegExp(String.raw`(?<![\d.,$£€])(\d{1,3}(?:\.\d+)?)\s?m(?=\s+(?:${COUNTED})\b)`, 'g'), '$1 million')
      .replace(CLOCK, time => time.replace('.', ':'))
      .replace(/\b(\d?[2-9][23])d\b/g, (_, digits: string) => ordinalOf(digits))
      .replace(
        // On the 3d printer is no day.
        new RegExp(
          String.raw`\b((?:[Oo]n|[Bb]y|[Uu]ntil|[Ff]rom) the (?=\dd(?:[.,;:!?)”"’]|$))|(?:${MONTHS.join('|')}) )([23])d\b`,
          'g',
        ),
        (_, before: string, digits: string) => before + ordinalOf(digits),
      )
      .replace(/\b([Tt]he )([23])d(?= of\b)/g, (_, before: string, digits: string) => before + ordinalOf(digits))
  )
}
