// From Audio's Home to an audiobook, in the real window: from a dropped file, a link, pasted text and a book of Write.

import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import type { BookRecord } from '../../src/audio/studio/types.ts'
import { readJson } from '../../src/common/files/json-file.ts'
import { SAMPLE } from '../../stand-ins/site/sample-book.ts'
import { converted, STORY } from '../books/index.ts'
import { type WholeSuite, wholeSuite } from '../person.ts'

const ROAD_MS = 60_000
const PROSE = 'The fog came in off the marsh, and Osric counted the carts again. There had been ten of them at dawn. '

let suite: WholeSuite

beforeAll(async () => {
  suite = await wholeSuite({ signedIn: true, voices: true, prefs: { workspace: 'audio' } })
}, 120_000)

afterEach(() => expect(suite.troubles()).toEqual([]))

afterAll(() => suite?.end())

const homeBox = () => suite.shell.getByRole('textbox', { name: /^Add a manuscript/ })

async function startWith(text: string) {
  await homeBox().fill(text)
  await suite.shell.getByRole('button', { name: 'Make the audiobook' }).click()
}

function chaptersOnDisk(title: string) {
  const projects = join(suite.profile, 'audio/projects')
  const books = readdirSync(projects).map(id => readJson(join(projects, id, 'project.json')) as BookRecord | null)
  return books.find(book => book?.title === title)?.chapters.map(chapter => chapter.title)
}

/** Prepare ticks three chapters, and no dedication: the second is unticked, and the audiobook is made of the others. */
async function makeWithoutSecond(title: string, chapters: string[], { named = true } = {}) {
  const { audio, shell } = suite
  await audio.getByRole('heading', { name: 'Prepare the book' }).waitFor()
  await shell.getByText('New audiobook', { exact: true }).last().waitFor()
  const ticked = audio.getByRole('listitem').filter({ has: audio.getByRole('checkbox', { checked: true }) })
  expect(await ticked.locator('b').allTextContents()).toEqual(chapters)
  if (!named) await audio.getByRole('textbox', { name: 'Title' }).fill(title)
  await audio.getByRole('checkbox', { name: `Record ${chapters[1]}` }).uncheck()
  await audio.getByRole('button', { name: 'Make the audiobook (2 chapters)' }).click()
  await shell.locator('#top').getByText(title).waitFor()
  expect(chaptersOnDisk(title)).toEqual([chapters[0], chapters[2]])

  await shell.getByRole('button', { name: /^Back to .*home$/i }).click()
  await shell.getByRole('main').getByRole('button', { name: title }).waitFor()
}

test('a book dropped on Home', { timeout: ROAD_MS }, async () => {
  const file = join(suite.folder, 'salt.epub')
  writeFileSync(file, converted())
  await suite.drop(homeBox(), file)
  await makeWithoutSecond(
    STORY.title,
    STORY.chapters.map(({ title }) => title),
  )
})

test('a pasted link', { timeout: ROAD_MS }, async () => {
  const titles = ['Chapter 1: Moth', 'Chapter 2: Lamp', 'Chapter 3: Morning']
  const pages = titles.map(
    (title, place) =>
      `<title>${title}</title><article><h1>${title}</h1>${`<p>Night ${place + 1}. ${PROSE.repeat(4)}</p>`.repeat(6)}</article>` +
      (place < 2 ? `<a rel="next" href="/moth/${place + 2}">Next</a>` : ''),
  )
  // The suite reads no address of this computer, so the story site stands in inside its main process.
  await suite.inMain((ctx, pages) => {
    const { fetch } = ctx.desktop
    const withStories: typeof fetch = async (address, options) => {
      const page = pages[Number(/^https:\/\/stories\.example\/moth\/(\d)$/.exec(address)?.[1]) - 1]
      return page ? new Response(page, { headers: { 'content-type': 'text/html' } }) : fetch(address, options)
    }
    Object.assign(ctx.desktop, { fetch: withStories })
  }, pages)
  await startWith('Please read https://stories.example/moth/1')
  await suite.audio.getByRole('button', { name: 'Stop' }).waitFor()
  await makeWithoutSecond('The Moth', titles, { named: false })
})

test('pasted text', { timeout: ROAD_MS }, async () => {
  const titles = ['Chapter 1', 'Chapter 2', 'Chapter 3']
  await startWith(titles.map(title => `${title}\n\n${PROSE.repeat(5)}`).join('\n\n'))
  await makeWithoutSecond('Ten Carts', titles, { named: false })
})

test('a book written in Write', { timeout: ROAD_MS }, async () => {
  await suite.shell.getByRole('button', { name: 'From my books' }).click()
  await suite.audio.getByRole('dialog').getByRole('button', { name: SAMPLE.title }).click()
  await suite.audio.getByRole('button', { name: 'Bring in these chapters' }).click()
  await makeWithoutSecond(
    SAMPLE.title,
    SAMPLE.chapters.map(({ title }) => title),
  )
})
