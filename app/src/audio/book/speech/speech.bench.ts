import { stories } from '../cast/stories.fixture.ts'
import { spoken } from './normalize.ts'
import { buildLines, splitParagraphs, words } from './segment.ts'

const book = stories.map(story => story.text).join('\n\n')
const text = book.repeat(Math.ceil(100_000 / words(book)))

for (let run = 0; run < 3; run++) {
  const start = performance.now()
  const lines = buildLines(splitParagraphs(text))
  const cut = performance.now()
  for (const line of lines) spoken(line.text, { lang: 'en' })
  const end = performance.now()
  console.log(`cut ${words(text)} words into ${lines.length} lines: ${(cut - start).toFixed(0)} ms`)
  console.log(`their spoken text: ${(end - cut).toFixed(0)} ms`)
}
