// Draws a contact sheet for each genre into `tmp/covers`: one book in all 14 looks, as book, as audiobook and as a shop's
// search page shows it; the first designs that each genre offers; and forty covers in ten languages. `npm run
// look:covers`, or a part of it with genres, looks, `offers` or `languages` after `--`: `fantasy horror` draws their two sheets, `gothic` that look larger for every genre, and
// `gothic horror urban` for these two.

import { mkdirSync, writeFileSync } from 'node:fs'
import { argv } from 'node:process'
import { fileURLToPath } from 'node:url'
import { chromium, type Page } from 'playwright-core'
import { findChromium } from '../app/src/desktop/chromium/browser.ts'
import { shapeAll } from '../app/src/main/covers/glyphs.ts'
import { type Knobs, QFTitleArt, type Reading } from '../app/src/shell/covers/title-art/index.ts'
import { vectorLettering } from '../app/src/shell/covers/vector-lettering.ts'
import { ART, type Art } from './covers/art.ts'
import { BOOK_OF } from './covers/books.ts'
import { byLanguage } from './covers/by-language.ts'

const out = fileURLToPath(new URL('../tmp/covers/', import.meta.url))
const letters = vectorLettering(async requests => ({ ok: true, shapes: shapeAll(requests) }))
const address = (svg: string) => `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`

/** The artwork as a picture, and as the lettering reads it. */
async function paint(page: Page, art: Art): Promise<{ picture: string; an: Reading }> {
  const { picture, pixels } = await page.evaluate(async source => {
    const img = new Image()
    img.src = source
    await img.decode()
    const small = new OffscreenCanvas(60, 96).getContext('2d')!
    small.drawImage(img, 0, 0, 60, 96)
    const canvas = Object.assign(document.createElement('canvas'), { width: 800, height: 1280 })
    canvas.getContext('2d')!.drawImage(img, 0, 0, 800, 1280)
    return { picture: canvas.toDataURL('image/jpeg', 0.9), pixels: [...small.getImageData(0, 0, 60, 96).data] }
  }, address(ART[art]()))
  return { picture, an: QFTitleArt.analyse(pixels, 60, 96) }
}

const STYLE = `
  body { margin: 16px; width: 1900px; font: 15px/1.3 system-ui; background: #e9e7e3; color: #222 }
  main { display: grid; grid-template-columns: repeat(7, 1fr); gap: 14px } main.six { grid-template-columns: repeat(6, 1fr) } main.eight { grid-template-columns: repeat(8, 1fr) } main.four { grid-template-columns: repeat(4, 1fr) } figure { margin: 0 } h1 { font-size: 22px; margin: 0 0 12px }
  .cover { position: relative; overflow: hidden; background: center / cover; box-shadow: 0 3px 10px #0005 } .cover img { display: block; width: 100% }
  .search { display: flex; gap: 22px; margin: 22px 0 } .search .cover { width: 100px } .square { margin-top: 14px }`

type Painted = Awaited<ReturnType<typeof paint>>

async function cover(genre: string, knobs: Knobs, { picture, an }: Painted, size: string) {
  const book = { ...BOOK_OF.get(genre)!, genre, narrator: 'Tom Hale' }
  const design = { ...QFTitleArt.newDesign(knobs), an }
  const { svg, notes } = await letters.render(book, design, size, { scrim: true })
  const html = `<div class="cover" style="background-image:url(${picture})"><img src="${address(svg)}"></div>`
  return { name: design.name, html, notes: notes.map(note => `<br>· ${note}`).join('') }
}

async function shoot(page: Page, name: string, title: string, body: string[]) {
  await page.setContent(`<style>${STYLE}</style><h1>${title}</h1>${body.join('')}`)
  await page.waitForFunction(() => [...document.images].every(img => img.complete))
  writeFileSync(`${out}${name}.png`, await page.screenshot({ fullPage: true }))
  console.log(`tmp/covers/${name}.png`)
}

async function sheet(page: Page, genre: string, art: Painted) {
  const looks = QFTitleArt.looksFor(genre)
  const tall = await Promise.all(looks.map(look => cover(genre, { look }, art, 'ebook')))
  const square = await Promise.all(looks.map(look => cover(genre, { look }, art, 'square')))
  const fitting = QFTitleArt.GENRE_STYLE[genre]!.looks.length
  const figures = tall.map(
    ({ name, notes, html }, i) =>
      `<figure>${html}<div class="square">${square[i]!.html}</div><figcaption>${i < fitting ? '★ ' : ''}${name}${notes}</figcaption></figure>`,
  )
  const search = tall.map(({ html }) => html).join('')
  await shoot(page, genre, genre, [`<div class="search">${search}</div>`, `<main>${figures.join('')}</main>`])
}

/** The three designs that a new cover is offered without the writer. */
async function offers(page: Page, genres: string[], arts: Map<string, Painted>) {
  const covers = genres.flatMap(genre => {
    const art = arts.get(genre)!
    const presets = QFTitleArt.presetKnobs({ ...BOOK_OF.get(genre), genre }, art.an, 3)
    return presets.map(async knobs => {
      const { html, name } = await cover(genre, knobs, art, 'ebook')
      return `<figure>${html}<figcaption>${genre} · ${name}</figcaption></figure>`
    })
  })
  const figures = await Promise.all(covers)
  for (let i = 0; i < figures.length; i += 18)
    await shoot(page, `offers-${i / 18 + 1}`, 'The first three designs', [
      `<main class="six">${figures.slice(i, i + 18).join('')}</main>`,
    ])
}

/** One look, large, for each of the genres. */
async function lookSheet(page: Page, look: string, genres: string[], arts: Map<string, Painted>) {
  const figures = genres.map(async genre => {
    const { html, notes } = await cover(genre, { look }, arts.get(genre)!, 'ebook')
    return `<figure>${html}<figcaption>${genre}${notes}</figcaption></figure>`
  })
  await shoot(page, `look-${look}`, look, [`<main class="four">${(await Promise.all(figures)).join('')}</main>`])
}

mkdirSync(out, { recursive: true })
const looks = QFTitleArt.LOOK_IDS.filter(look => argv.includes(look))
const named = argv.slice(2).filter(genre => BOOK_OF.has(genre))
const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage({ viewport: { width: 1932, height: 1000 } })
const genres = named.length ? named : [...BOOK_OF.keys()]
const painted = new Map<Art, Painted>()
const arts = new Map<string, Painted>()
for (const genre of genres) {
  const { art } = BOOK_OF.get(genre)!
  const picture = painted.get(art) ?? (await paint(page, art))
  painted.set(art, picture)
  arts.set(genre, picture)
}
const only = (part: string) => argv.includes(part)
const all = !looks.length && !only('offers') && !only('languages')
if (only('languages') || (all && !named.length)) {
  for (const size of ['ebook', 'square']) {
    const { figures, looks } = await byLanguage(size)
    const heading = `Ten languages, ${looks.length} looks`
    await shoot(page, `languages-${size}`, heading, [`<main class="eight">${figures.join('')}</main>`])
  }
}
for (const look of looks) await lookSheet(page, look, genres, arts)
if (all || only('offers')) await offers(page, genres, arts)
if (all) for (const genre of genres) await sheet(page, genre, arts.get(genre)!)
await browser.close()
