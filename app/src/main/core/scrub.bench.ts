// Scrubbing 100,000 characters, of a page's text and of the texts that are hardest on the patterns.
import { scrubber } from './scrub.ts'

const scrub = scrubber('/home/ada')
const LENGTH = 100_000
const fill = (text: string) => text.repeat(Math.ceil(LENGTH / text.length)).slice(0, LENGTH)

const TEXTS: Record<string, string> = {
  prose: fill('He wrote to ada@quillane.example from /home/bram/books, and the token: abcdefgh was lost. '),
  blanks: fill(' '),
  'one word': fill('a'),
  'half tokens': fill('eyJ-'),
  'token parts': fill('eyJabcdefgh.'),
  'names without a value': fill('token cookie bearer '),
  'a name and blanks': `token${fill(' ')}`,
  domains: fill('a@b.c-'),
  'coded signs': fill('%40'),
  keys: fill('sk-'),
}

for (const [name, text] of Object.entries(TEXTS)) {
  let best = Infinity
  for (let round = 0; round < 5; round++) {
    const start = performance.now()
    scrub(text)
    best = Math.min(best, performance.now() - start)
  }
  console.log(`scrub ${name}: ${best.toFixed(2)} ms`)
}
