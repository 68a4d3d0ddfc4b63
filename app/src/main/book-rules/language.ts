import type { ChapterText } from '../../common/records/finding.ts'

/** Words that every English text is full of, and that hardly stand in another language. */
const ENGLISH = new Set(
  'the and that with his her she they you not from this which there would were been their what when who him them your'.split(
    ' ',
  ),
)
/** English prose has about 20 of them in 100 words, and other languages fewer than 1. */
const LEAST_SHARE = 0.05
/** Of fewer words nothing can be told. */
const ENOUGH = 40
const READ = 400

/** The share of English in a text's first words; undefined when it has too few. */
function englishShare(text: string) {
  let words = 0
  let english = 0
  for (const [word] of text.matchAll(/(?<![\p{L}\p{M}\p{Nd}])[\p{L}\p{M}]+(?![\p{L}\p{M}\p{Nd}])/gu)) {
    if (ENGLISH.has(word.toLowerCase())) english++
    if (++words === READ) break
  }
  return words < ENOUGH ? undefined : english / words
}

/** So many chapters, from all of the book, are looked at. */
const CHAPTERS = 24

/** Whether the book may be in English: rules about English words and habits would harm any other. */
export function mayBeEnglish(chapters: readonly ChapterText[]) {
  const step = Math.ceil(chapters.length / CHAPTERS)
  const some = chapters.filter((_, at) => at % step === 0)
  const each = some.flatMap(({ text }) => englishShare(text.slice(0, 10 * READ)) ?? [])
  // The pages of a picture book have a line or two.
  const shares = each.length ? each : [englishShare(some.map(({ text }) => text).join('\n')) ?? 1]
  return shares.filter(share => share >= LEAST_SHARE).length * 2 >= shares.length
}
