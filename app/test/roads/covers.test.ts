// From a title to a finished cover, as files and on a book and its audiobook, on the built suite.

import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import type { Design } from '../../src/shell/covers/title-art/index.ts'
import type { Forge } from '../../src/shell/lib.ts'
import { bookCovers } from '../../stand-ins/site/book-covers.ts'
import { shelf } from '../../stand-ins/site/books.ts'
import { ADA } from '../../stand-ins/site/people.ts'
import { PAINTER } from '../../stand-ins/world.ts'
import { wholeSuite } from '../person.ts'

declare const QF: Forge
declare const xa: { call(method: string, ...args: unknown[]): Promise<{ draftId: string; id: string }> }

const suite = await wholeSuite({ signedIn: true, models: true, voices: true })
const { shell, window, dialogs, inMain, folder, services } = suite
afterAll(() => suite.end())

const button = (name: string | RegExp) => shell.getByRole('button', { name, exact: true })
const stored = () => inMain(ctx => ctx.covers.read(ctx.covers.list()[0].id)!)
const ops = async () => ((await stored()).design as Design | null)?.ops

async function onScreen() {
  const address = await shell
    .locator('.cover-sheet > canvas')
    .evaluate(canvas => (canvas as HTMLCanvasElement).toDataURL())
  return Buffer.from(address.split(',')[1], 'base64')
}

/** Bevels and JPEG come out a little differently at each size; a word in another place or colour is far beyond it. */
const ALIKE = 40

/** The most that two pictures differ anywhere, of 255, seen small. */
async function difference(...pictures: Buffer[]) {
  const small = (picture: Buffer) => sharp(picture).resize(25, 40, { fit: 'fill' }).removeAlpha().raw().toBuffer()
  const [one, other] = await Promise.all(pictures.map(small))
  return Math.max(...one.map((value, i) => Math.abs(value - other[i])))
}

async function saveAs(entry: RegExp, name: string) {
  await button('Save as…').click()
  await shell.getByRole('menuitem', { name: entry }).click()
  const proposed = await dialogs.save(join(folder, name))
  await button('Done').click()
  return { ...proposed, bytes: readFileSync(join(folder, name)) }
}

test('a title becomes artwork and three letterings', async () => {
  await button('Book covers').click()
  await shell.getByRole('textbox', { name: 'Title of the book' }).fill('Glass Tower Falls')
  for (const _ of [1, 2]) await window.keyboard.press('Enter')
  await shell.getByText('The AI designed 3 letterings for this picture.').waitFor()
  await expect.poll(stored).toMatchObject({ arts: [{ model: PAINTER.name }], designs: { length: 3 } })
  expect(suite.world.drawingRuns()[0].prompt).toContain((await stored()).artIdea.slice(0, 30))
}, 60_000)

test('words are dragged, restyled and changed by asking, and Undo takes it back', async () => {
  await shell.getByRole('textbox', { name: 'Ask for a change to the lettering' }).fill('silver title')
  await button('Send').click()
  await shell.getByText('I changed it as you asked.').waitFor()

  await button(/^Author: /).hover()
  const { x, y, width, height } = (await button(/^Author: /).boundingBox())!
  await window.mouse.down()
  await window.mouse.move(x + width / 2, y + height / 2 + (y < 400 ? 60 : -60), { steps: 6 })
  await window.mouse.up()
  await button('#d92b2b').click()
  await button('Bigger').click()
  await expect.poll(ops).toHaveLength(4)
  await window.keyboard.press('Control+z')
  await expect.poll(ops).toMatchObject([{ set: { metal: 'silver' } }, { fmt: 'book' }, { set: { color: '#d92b2b' } }])
}, 60_000)

test('a picture of one’s own is dropped on it, and every file is what the editor shows', async () => {
  const photo = join(folder, 'photo.jpg')
  const drawing = '<rect width="100%" height="100%" fill="#14405a"/><circle cx="2400" cy="900" r="600" fill="#e9a23b"/>'
  await sharp(Buffer.from(`<svg width="4000" height="3000">${drawing}</svg>`)).toFile(photo)
  const before = await onScreen()
  await suite.drop(shell.getByRole('group', { name: 'The words on the cover' }), photo)
  await expect.poll(stored).toMatchObject({ arts: [{}, { own: true, w: 3200, h: 2400 }], design: { source: 'edited' } })
  await expect.poll(async () => difference(before, await onScreen())).toBeGreaterThan(2 * ALIKE)

  const jpeg = await saveAs(/^JPEG/, 'cover.jpg')
  expect(jpeg).toMatchObject({ title: 'Save the cover', name: 'Glass Tower Falls (cover).jpg' })
  expect(await sharp(jpeg.bytes).metadata()).toMatchObject({ format: 'jpeg', width: 1600, height: 2560 })
  const png = await saveAs(/^PNG/, 'cover.png')
  await saveAs(/^PDF/, 'cover.pdf')
  const pdf = execFileSync('pdftoppm', ['-jpeg', '-r', '60', join(folder, 'cover.pdf')])
  await saveAs(/^SVG: the whole/, 'cover.svg')
  const viewer = await window.context().newPage()
  await viewer.setViewportSize({ width: 1600, height: 2560 })
  await viewer.goto(`file://${folder}/cover.svg`)
  const svg = await viewer.screenshot()
  await viewer.close()

  const shown = await onScreen()
  for (const file of [jpeg.bytes, png.bytes, pdf, svg]) expect(await difference(shown, file)).toBeLessThan(ALIKE)
}, 180_000)

test('it goes on a Write book and on an audiobook, and is the same after a restart', async () => {
  const [book] = shelf(services).of(ADA)
  const page = await suite.frame('shell')
  const { id } = await stored()
  await page.evaluate(() => QF.open('audio'))
  const audiobook = await (await suite.frame('audio')).evaluate(async () => {
    const { draftId } = await xa.call('import.draft', {
      kind: 'paste',
      text: 'The tower fell at dawn.',
      title: 'Glass',
    })
    return (await xa.call('import.create', draftId)).id
  })
  await page.evaluate(id => QF.go({ page: 'cover', id }), id)

  async function putOn(menu: string, entry: string, thing: string, done: string) {
    await button(menu).click()
    await shell.getByRole('menuitem', { name: entry }).click()
    await shell.getByRole('dialog').getByText(thing, { exact: true }).click()
    if (thing === book.title) await button('Put it on anyway').click()
    await shell.getByRole('dialog', { name: done }).getByRole('button', { name: 'Stay here' }).click()
  }
  await putOn('Use it', 'Put it on one of my books…', book.title, 'The book has its cover')
  await putOn('Also use it for…', 'Put it on an audiobook…', 'Glass', 'The audiobook has its cover')
  const onBook = Buffer.from(bookCovers(services)[book.id]!.jpeg, 'base64')
  const onAudiobook = await inMain((ctx, id) => ctx.audio.coverFile(id), audiobook)
  expect(await sharp(onAudiobook).metadata()).toMatchObject({ width: 2400, height: 2400 })

  // No step back takes the cover off them.
  await shell.getByRole('textbox', { name: 'Narrator' }).fill('Somebody')
  await button('Undo').click()
  // Typed a moment before the quit.
  await shell.getByRole('textbox', { name: 'Narrator' }).fill('Tom Hale')
  await suite.restart()
  await button('Use it for this book').waitFor()
  await expect.poll(async () => difference(onBook, await onScreen())).toBeLessThan(ALIKE)
  expect(await stored()).toMatchObject({ narrator: 'Tom Hale', also: [{ ws: 'audio', id: audiobook }] })
  expect(suite.troubles()).toEqual([])
}, 90_000)
