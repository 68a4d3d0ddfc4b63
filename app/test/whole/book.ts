// An idea becomes a chapter on Local AI, and "Finish it for me" gives it its check, its cover and its audiobook.

import assert from 'node:assert/strict'
import { bookCovers } from '../../stand-ins/site/book-covers.ts'
import { shelf } from '../../stand-ins/site/books.ts'
import { ADA } from '../../stand-ins/site/people.ts'
import { goHome } from './arrive.ts'
import { audiobookNamed } from './audiobook.ts'
import { handsOn, LONG, until, type Walk } from './walk.ts'

export interface Book {
  id: number
  title: string
}

const IDEA = 'A ferry comes back with one passenger too many.'

async function write({ suite, turn, look, saved }: Walk) {
  const books = () => shelf(suite.services).of(ADA)
  // The ids from before this turn. A profile that is walked twice still has the book of the first
  // turn, which must not be taken for the new one.
  const earlier = books().map(({ id }) => id)
  await goHome(suite, 'Write')
  await handsOn(suite.shell)
    .box(/^Describe your book/)
    .fill(IDEA)
  await look('home')
  await suite.window.keyboard.press('Enter')
  // Looks at the shelf again at each call. A new book whose first chapter is still empty does not
  // count, so the wait goes on until there is text.
  const written = () => books().find(({ id, chapters }) => !earlier.includes(id) && chapters[0]?.content)
  await until('the first chapter', written, LONG.timeout)
  await suite.sees('write', '#aiWrite')
  // Each turn begins with the same idea, so a later one puts its number behind the title: turn 2
  // adds “ 2”. The audiobook and the Publish card are found by title, and would otherwise be
  // ambiguous.
  if (turn > 1) {
    await suite.press('write', '#bookTitle')
    await suite.window.keyboard.press('End')
    await suite.window.keyboard.type(` ${turn}`)
    await until('its own title', () => written()?.title.endsWith(` ${turn}`))
  }
  // Read after the renaming, so that the title handed on is the one that the later steps will
  // meet.
  const { id, title, chapters } = written()!
  await suite.shell.locator('#top').getByText(title).waitFor()
  await handsOn(suite.shell).button(title).waitFor()
  const { content } = chapters[0]
  assert.equal(await suite.inPage('write', 'chapterText.value'), content)
  assert.ok(JSON.stringify(suite.world.writerAsked()).includes(IDEA))
  saved(`the chapter of “${title}”`, async () => assert.equal(written()?.chapters[0].content, content))
  await look('write')
  return { id, title }
}

/**
 * Needs the AI for writing, covers and audio to be set up. The steps follow the buttons by which
 * the suite itself leads on. The id and title that come back are what publishRoad needs to find
 * the book.
 */
export async function bookRoad(walk: Walk) {
  const { suite, look, saved } = walk
  const { button, press, sees } = handsOn(suite.shell)
  const book = await write(walk)

  await press('Check')
  await press('Finish it for me')
  await sees(`Finishing “${book.title}” for you`)
  await button('Go on to the cover').waitFor(LONG)
  await look('book-check')
  await press('Go on to the cover')

  await sees(/^Your choice: the cover\./, LONG)
  await sees('The AI designed 3 letterings for this picture.', LONG)
  await look('cover')
  await press('Use it for this book')
  await sees(/^Last step: the audiobook/)
  saved(`the cover of “${book.title}”`, async suite => {
    // Two places must have it: the site's covers under the book's id, and a cover project with a
    // design and at least one picture. The project keeps the id as a string, hence the conversion
    // before comparing.
    assert.ok(bookCovers(suite.services)[book.id])
    const covers = await suite.inMain(ctx => ctx.covers.list().map(({ id }) => ctx.covers.read(id)))
    const cover = covers.find(one => one?.book?.id === String(book.id))
    assert.ok(cover?.design && cover.arts.length)
  })

  const audio = handsOn(suite.audio)
  await audio.press(/^Bring in (?:this chapter|these chapters)$/)
  await audio.press(/^Make the audiobook/)
  await audio.press('Record the book')
  // Exact and within the dialog, as “Record” is also part of “Record the book”, which was pressed
  // just before.
  await suite.audio.getByRole('dialog').getByRole('button', { name: 'Record', exact: true }).click()
  await until('the recording', async () => (await audiobookNamed(suite, book.title))?.recorded === 100, LONG.timeout)
  // Claimed only after the wait has seen 100. If it were claimed earlier, a kill in between would
  // count as a loss.
  saved(`the audiobook of “${book.title}”`, async suite =>
    assert.equal((await audiobookNamed(suite, book.title))?.recorded, 100),
  )
  await look('finished')
  return book
}
