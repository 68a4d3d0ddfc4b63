/*
 * Checks for every cut that the quick way of `shaper`, which joins words from pairs, gives the
 * same width and pulls as `shapeWhole`. A few chosen words and 4,500 rolled ones go through both.
 */
import { expect, test } from 'vitest'
import { dice } from './books.fixture.ts'
import { CUTS, loadFace } from './face.ts'
import { fontkit } from './pdf-libraries.ts'
import { PAIRED, shaper, shapeWhole } from './shaper.ts'

test.each(CUTS)('words put together from pairs are set as the font sets them whole: %s', async cut => {
  const font = fontkit.create((await loadFace()).files[cut])
  const shape = shaper(font)
  const roll = dice(3)
  const all = [...String.fromCharCode(...Array.from({ length: 95 }, (_, n) => 32 + n)), ...'“”‘’–—'].filter(char =>
    PAIRED.test(char),
  )
  // Guards the filter: 79 signs pass now, and a narrower `PAIRED` would leave much untried.
  expect(all.length).toBeGreaterThan(70)
  const wordsOf = (signs: string[], count: number) =>
    Array.from({ length: count }, () => Array.from({ length: 1 + roll(7) }, () => signs[roll(signs.length)]))
  // Those that most typefaces join or kern, and then every one there is: another typeface may do it with any of them.
  const made = [...wordsOf([...'ffffiiltjaeorvwyAVWTLYP17.,;:!?“”‘’"\'()-—'], 1500), ...wordsOf(all, 3000)]
  for (const word of ['office', 'fluffiest', '“Wait,”', 'L’Aventure', 'naïve', ...made.map(one => one.join(''))]) {
    const { w, pull, letters } = shape(word)
    expect({ w, pull: pull.map(two => two.map(by => by + 0)) }, word).toEqual(wholly(word))
    // A word set whole has no `letters`, as with “naïve”, whose ï is outside `PAIRED`. Otherwise
    // each piece laid out alone must give the word's own glyphs.
    if (!letters) continue
    const ids = (text: string) => font.layout(text).glyphs.map(glyph => glyph.id)
    expect(letters.flatMap(ids), word).toEqual(ids(word))
  }

  /** Adding 0 makes -0 into 0. */
  function wholly(word: string) {
    const { w, pull } = shapeWhole(font, word)
    return { w, pull: pull.map(two => two.map(by => by + 0)) }
  }
})
