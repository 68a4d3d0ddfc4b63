import { sceneBreaks } from '../cleanup/scenes.ts'
import { splitParagraphs, words } from '../speech/segment.ts'
import { scanCast } from './cast.ts'
import { stories } from './stories.fixture.ts'

const size = stories.reduce((sum, story) => sum + words(story.text), 0)
const book = Array.from({ length: Math.ceil(100_000 / size) }, (_, n) =>
  stories.map(story => ({ id: `${story.id}x${n}`, paragraphs: sceneBreaks(splitParagraphs(story.text)).paragraphs })),
).flat()

for (let run = 0; run < 3; run++) {
  const start = performance.now()
  const { cast } = scanCast(book)
  console.log(`cast scan of 100,000 words (${cast.length} people): ${(performance.now() - start).toFixed(0)} ms`)
}
