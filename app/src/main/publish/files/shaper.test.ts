import { expect, test } from 'vitest'
import { dice } from './books.fixture.ts'
import { CUTS, loadFace } from './face.ts'
import { fontkit } from './pdf-libraries.ts'
import { shaper, shapeWhole } from './shaper.ts'

test.each(CUTS)('words put together from pairs are set as the font sets them whole: %s', async cut => {
  const font = fontkit.create((await loadFace()).files[cut])
  const shape = shaper(font)
  const roll = dice(3)
  const signs = [...'ffffiiltjaeorvwyAVWTLYP17.,;:!?“”‘’"\'()-—']
  const made = Array.from({ length: 1500 }, () => Array.from({ length: 1 + roll(7) }, () => signs[roll(signs.length)]))
  for (const word of ['office', 'fluffiest', '“Wait,”', 'L’Aventure', 'naïve', ...made.map(one => one.join(''))]) {
    const { w, pull, letters } = shape(word)
    expect({ w, pull: pull.map(two => two.map(by => by + 0)) }, word).toEqual(wholly(word))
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
