// How many chapters of novels are found when their headings are only typed: web pages and e-books say where they begin.
// "False" ones begin where none does; "counted" ones have a number, or a word such as "Kapitel", in their heading.
//
//   npm run bench -- chapters FOLDER        a row for each language; with -v for each novel

import { count, isLong, showCounts, wanted } from '../../../../test/figures.ts'
import { novelsAsked } from '../../../../test/novels.ts'
import { splitChapters } from './index.ts'

/** A stretch is known again by its first letters. Its first paragraphs may rightly have become a chapter's subtitle. */
const keysOf = (paragraphs: string[], most: number) =>
  Array.from({ length: most }, (_, from) =>
    paragraphs
      .slice(from)
      .join('')
      .replace(/[^\p{L}\p{N}]/gu, '')
      .slice(0, 36),
  )

for (const { title, author, language, sections } of await novelsAsked()) {
  if (!language.startsWith(wanted)) continue
  const typed = sections.flatMap(({ heads, paragraphs }) => [...heads, ...paragraphs])
  const read = splitChapters([title, `by ${author}`, ...typed].join('\n\n')).map(({ text }) =>
    keysOf(text.split(/\n+/), 3),
  )
  const seen = new Set(read.flat())
  const chapters = sections.filter(({ isChapter }) => isChapter)
  const found = chapters.filter(({ paragraphs }) => keysOf(paragraphs, 2).some(key => seen.has(key)))
  const right = new Set(chapters.flatMap(({ paragraphs }) => keysOf(paragraphs, 2)))
  count(isLong ? [title, language] : [language], {
    ...{ novels: 1, chapters: chapters.length, found: found.length },
    counted: chapters.filter(({ isCounted }) => isCounted).length,
    'found of them': found.filter(({ isCounted }) => isCounted).length,
    false: read.filter(keys => !keys.some(key => right.has(key))).length,
  })
}
showCounts()
