// An idea becomes a manga page, drawn on this computer and exported.

import assert from 'node:assert/strict'
import { mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { goHome } from './arrive.ts'
import { LONG, until, type Walk } from './walk.ts'

const IDEA = 'A courier crosses the last ridge with a lantern that must not go out.'

export async function mangaRoad({ suite, look, saved }: Walk) {
  const press = (selector: string, text?: string) => suite.press('manga', selector, text)
  const exports = join(suite.folder, 'Downloads', 'Quillane Forge')
  // Listing a folder that is missing throws, so it is made first; one that is there already is
  // left as it is.
  mkdirSync(exports, { recursive: true })
  // Pages and drawing runs of an earlier turn are still there, so both are noted before the start
  // and only what is added counts.
  const earlier = readdirSync(exports)
  const drawnBefore = suite.world.drawingRuns().length

  await goHome(suite, 'Manga')
  await suite.shell.getByPlaceholder(/^Who is in it/).fill(IDEA)
  await look('manga-home')
  await suite.window.keyboard.press('Enter')
  await press('#xt-brf button', 'Plan the page')
  await press('#ps-next', 'Draw the panels')
  // Counted from the runs before: with 4 from an earlier turn, the wait ends at 8.
  await until('four panels', () => suite.world.drawingRuns().length === drawnBefore + 4, LONG.timeout)
  await press('#ps-next', 'Letter the page')
  await suite.sees('manga', '#ps-next', 'Export…')
  await look('manga')

  await press('#xt-app-wf-export button')
  await press('#ps-export button', 'Export')
  await suite.sees('manga', '#xt-mgc-export-ready-msg', ' in Downloads › Quillane Forge.')
  const made = readdirSync(exports).filter(name => !earlier.includes(name))
  assert.equal(made.length, 1)
  // Looks at the second channel, green in an RGB picture, where white is 255; a mean below 200
  // takes a good deal of ink. It runs at once and again as the proof, on the same file.
  const isDrawn = async () => {
    const { channels } = await sharp(join(exports, made[0])).stats()
    assert.ok(channels[1].mean < 200, 'An empty page is nearly white.')
  }
  await isDrawn()
  saved(`the page ${made[0]}`, isDrawn)
  await suite.window.keyboard.press('Escape')
}
