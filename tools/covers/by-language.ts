// Forty covers in ten languages and all looks, each lettered as "New lettering" does it.

import type { Page } from 'playwright-core'
import type { AnyDesign, QFCover as Classic } from '../../app/src/shell/covers/classic/index.ts'
import { openPage } from '../../app/src/shell/covers/classic/page.fixture.ts'
import { canBeSpelt } from '../../app/src/shell/covers/cover-fonts.ts'
import { type Knobs, QFTitleArt, type Reading } from '../../app/src/shell/covers/title-art/index.ts'
import type { CoverWords } from '../../app/src/shell/covers/vector-lettering.ts'
import { ART } from './art.ts'
import { LANGUAGES } from './languages.ts'

/**
 * Exists only inside the browser page, so it may be used only in functions given to page.evaluate.
 * QFTitleArt is imported for real because nextLook runs it in Node.
 */
declare const QFCover: typeof Classic

/**
 * SVG is full of hash signs, in colours and in url(#id), and a bare one would cut the data address
 * short there.
 */
const address = (svg: string) => `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`

/** Draws the cover 400 pixels wide; without a design it gets the engine's next classic one. */
async function drawn(page: Page, art: string, words: CoverWords, turn: number, design: AnyDesign | null) {
  // The function runs in the page and can't see this module's variables, so what it needs goes in
  // through the one argument object.
  return page.evaluate(
    async ({ art, words, turn, design }) => {
      const picture = new Image()
      picture.src = art
      await picture.decode()
      const [w, h] = words.size === 'square' ? [400, 400] : [400, 640]
      const canvas = Object.assign(document.createElement('canvas'), { width: w, height: h })
      const ctx = canvas.getContext('2d')!
      const small = Object.assign(document.createElement('canvas'), { width: 40, height: Math.round((40 * h) / w) })
      const pixels = small.getContext('2d')!
      QFCover.draw(pixels, words, null, picture, small.width, small.height)
      const { data } = pixels.getImageData(0, 0, small.width, small.height)
      const analysis = QFCover.analysePixels(data, small.width, small.height)
      // The analysis matters only when no design was passed in.
      const used = design ?? QFCover.makeDesign(words, { turn, analysis })
      // Must finish before the drawing, since a canvas doesn't redraw its text when a font arrives
      // later.
      await QFCover.ensureFonts(used, words)
      QFCover.draw(ctx, words, used, picture, w, h)
      return { picture: canvas.toDataURL('image/jpeg', 0.9), name: used.name }
    },
    { art, words, turn, design },
  )
}

/** The artwork as vector lettering reads it: the part that shows on such a cover. */
const reading = (page: Page, art: string, size: string): Promise<Reading> =>
  page.evaluate(
    async ({ art, size }) => {
      const picture = new Image()
      picture.src = art
      await picture.decode()
      const [w, h] = [60, size === 'square' ? 60 : 96]
      const pixels = Object.assign(document.createElement('canvas'), { width: w, height: h }).getContext('2d')!
      QFCover.draw(pixels, { size }, null, picture, w, h)
      return (globalThis as unknown as { QFTitleArt: typeof QFTitleArt }).QFTitleArt.analyse(
        pixels.getImageData(0, 0, w, h).data,
        w,
        h,
      )
    },
    { art, size },
  )

/** Every look is used before one comes again, the genre's own first. */
function nextLook(words: CoverWords, an: Reading, used: Map<string, number>): Knobs {
  const offered = QFTitleArt.presetKnobs(words, an, QFTitleArt.LOOK_IDS.length)
  const times = (knobs: Knobs) => used.get(knobs.look!) ?? 0
  // Only the first six offers set the least count. With counts 1, 0, 1, 0, 2, 1 the second is
  // chosen, and its count becomes 1.
  const least = Math.min(...offered.slice(0, 6).map(times))
  const chosen = offered.find(knobs => times(knobs) === least)!
  used.set(chosen.look!, least + 1)
  return chosen
}

/** Answers the covers as figures of a page, and the looks that they show. */
export async function byLanguage(size: string) {
  const { page, close } = await openPage()
  const used = new Map<string, number>()
  const figures: string[] = []
  // Covers are made one after another, because each choice of look depends on the counts left by
  // those before.
  for (const [i, { language, art, ...book }] of LANGUAGES.entries()) {
    const words = { ...book, size, narrator: size === 'square' ? book.author : '' }
    // One text that can't be spelt sends the whole cover to a classic design, which leaves the
    // look counts alone. Series and tagline aren't checked.
    const isVector = [words.title, words.author, words.subtitle].every(text => canBeSpelt(text ?? ''))
    const an = await reading(page, address(ART[art]()), size)
    const design = isVector ? { ...QFTitleArt.newDesign(nextLook(words, an, used)), an } : null
    const { picture, name } = await drawn(page, address(ART[art]()), words, i % 4, design)
    figures.push(
      `<figure><div class="cover"><img src="${picture}"></div><figcaption>${language} · ${name}</figcaption></figure>`,
    )
  }
  await close()
  // A Map keeps the order of insertion, so the looks come in the order of their first use.
  return { figures, looks: [...used.keys()] }
}
