// A written book goes through "Finish it for me", and what was made of it is shared, on the built suite.

import qr from 'qrcode'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { bookCovers } from '../../stand-ins/site/book-covers.ts'
import { shelf } from '../../stand-ins/site/books.ts'
import { ADA } from '../../stand-ins/site/people.ts'
import { shelves } from '../../stand-ins/site/shelf.ts'
import { wholeSuite } from '../person.ts'

const suite = await wholeSuite({ signedIn: true, models: true, voices: true })
const { shell, audio, services, window } = suite
afterAll(() => suite.end())

const [book] = shelf(services).of(ADA)
const { items } = shelves(services)
const button = (name: string | RegExp) => shell.getByRole('button', { name, exact: true })

const inBar = (name: string) => shell.locator('#top').getByRole('button', { name, exact: true })
const sheet = shell.getByRole('dialog')
const inSheet = (name: string) => sheet.last().getByRole('button', { name, exact: true })
const words = sheet.getByLabel('A few words about it (optional)')

/** None of its words is cut off, outside the window or under a studio. */
async function isReadable(text: RegExp) {
  const said = shell.locator('.toast').getByText(text)
  const isWhole = await said.evaluate(span => span.scrollHeight <= span.clientHeight + 1)
  const inFront = await window.evaluate(
    ({ x, y, width, height }) =>
      [document.elementFromPoint(x + 1, y + 1), document.elementFromPoint(x + width - 1, y + height - 1)].every(
        view => view?.getAttribute('name') === 'shell',
      ),
    (await said.boundingBox())!,
  )
  return isWhole && inFront
}

async function expectQrCodeOf(address: string) {
  const { size, data } = qr.create(address, { errorCorrectionLevel: 'M' }).modules
  const png = (await sheet.getByAltText('QR code of the link').getAttribute('src'))!.split(',')[1]
  const dots = await sharp(Buffer.from(png, 'base64')).extractChannel(0).raw().toBuffer()
  const side = Math.sqrt(dots.length)
  // Inside a margin of two modules.
  const middle = (module: number) => Math.floor(((module + 2.5) * side) / (size + 4))
  const isDark = (at: number) => dots[middle(Math.floor(at / size)) * side + middle(at % size)] < 128
  expect([...data].map((_, at) => Number(isDark(at))).join('')).toBe(data.join(''))
}

async function stopSharing() {
  await inSheet('Stop sharing').click()
  await inSheet('Keep sharing').waitFor()
  await inSheet('Stop sharing').click()
}

async function takeBack() {
  await stopSharing()
  await sheet.first().waitFor({ state: 'detached' })
  expect(items).toEqual([])
}

async function openBook() {
  await button('Library').click()
  await shell
    .locator('article', { hasText: /Book/ })
    .getByRole('button', { name: book.title, exact: true })
    .first()
    .click()
  await button('Check').waitFor()
}

test('check, cover and audiobook follow each other, also after a restart in between', async () => {
  await openBook()
  await suite.press('write', 'button', 'The book is finished')
  await shell.getByText('Your book is written.').waitFor()
  await button('Finish it for me').click()
  await shell.getByText(`Finishing “${book.title}” for you`).waitFor()
  await shell.locator('.finish-bar').getByRole('button', { name: 'Stop' }).click()
  await button('Finish it for me').click()
  await button('Go on to the cover').click()
  await shell.getByText(/^Your choice: the cover\./).waitFor()

  await suite.restart()
  // Quick to record.
  book.chapters[0].content = 'There were forty-one lamps between the customs house and the end of the quay.'
  await shell.locator('.finish-bar').getByRole('button', { name: 'Use it for this book' }).click()
  await shell.getByText('Last step: the audiobook.').waitFor()
  expect(bookCovers(services)[book.id]).toBeDefined()
  await audio.getByRole('button', { name: 'Bring in these chapters' }).click()
  await audio.getByRole('button', { name: /^Make the audiobook/ }).click()
  await audio.getByRole('button', { name: 'Record the book', exact: true }).click()
  await audio.getByRole('dialog').getByRole('button', { name: 'Record', exact: true }).click()
  const made = () => suite.inMain(async ctx => (await ctx.audio.recent())[0])
  await expect.poll(made, { timeout: 30_000 }).toMatchObject({
    fromBook: String(book.id),
    cover: expect.stringMatching(/^data:image/),
  })
}, 150_000)

test('what is said while a studio is in front can be read, also without the sidebar', async () => {
  const long = 'A long message. It tells what comes next and what goes on by itself meanwhile; '.repeat(2)
  await suite.inMain((ctx, text) => ctx.send('toast', { text, ms: 60_000 }), long)
  await suite.resize(900, 600)
  await expect.poll(() => isReadable(/^A long message/)).toBe(true)
  await button('Hide the sidebar').click()
  await expect.poll(() => isReadable(/^A long message/)).toBe(true)
  await button('Show the sidebar').click()
  await shell.locator('#toasts').evaluate(toasts => toasts.replaceChildren())
  await suite.resize(1280, 800)
})

test('the book is shared, put on a new public page, and taken back', async () => {
  await openBook()
  await button('Share').click()
  await words.fill('A ferryman counts his sacks.')
  await sheet.getByLabel('What can people read?').selectOption('first')
  await sheet.getByLabel('Also show it on my public page').check()
  await inSheet('Share').click()
  await inSheet('Not now').click()
  await expect.poll(() => sheet.getByLabel('Also show it on my public page').isChecked()).toBe(false)
  expect(items).toEqual([])

  await inSheet('Share').click()
  await sheet.getByAltText('QR code of the link').waitFor()
  expect(items).toMatchObject([{ blurb: 'A ferryman counts his sacks.', visibility: 'link', chapters: { length: 1 } }])
  expect(items[0].cover).not.toBe('')
  const address = `${services.accounts}/s/${items[0].token}`
  expect(await sheet.getByLabel('The link', { exact: true }).inputValue()).toBe(address)
  await expectQrCodeOf(address)

  book.chapters[0].content = 'Written since.'
  await sheet.getByLabel('Also show it on my public page').check()
  await inSheet('Save changes').click()
  await shell.getByLabel('The address of your page').pressSequentially('Ink & Paper!')
  expect(await shell.getByLabel('The address of your page').inputValue()).toBe('ink-paper-')
  await inSheet('Make my page').click()
  await sheet.getByText('On your public page, and open to anyone with this link.').waitFor()
  expect(shelves(services).profiles[ADA.id]).toMatchObject({ handle: 'ink-paper', public: true })
  // Strangers read the first chapter, whatever the page held for those who had its link.
  expect(items[0].chapters).toMatchObject([{ text: 'Written since.' }])
  book.chapters[0].content = 'Written later.'
  await inSheet('Share again').click()
  await expect.poll(() => items[0].chapters[0].text).toBe('Written later.')

  services.troubles.push({ path: '/wp-json/quillane/v1/shelf/items/', how: 'cut' })
  await stopSharing()
  await sheet
    .getByRole('alert')
    .getByText(/^Can’t reach Quillane Forge/)
    .waitFor()
  services.troubles.length = 0
  await takeBack()
}, 120_000)

test('its cover is shared, changed under the same link, and taken back', async () => {
  async function openSheet() {
    await button('Also use it for…').click()
    await shell.getByRole('menuitem', { name: 'Share it…' }).click()
  }
  await inBar('Cover').click()
  await openSheet()
  await inSheet('Share').click()
  await inSheet('Done').click()
  const [{ token, cover, kind }] = items
  expect(kind).toBe('cover')
  expect(await sharp(Buffer.from(cover, 'base64')).metadata()).toMatchObject({ format: 'jpeg', height: 1400 })

  await shell.getByRole('textbox', { name: /^Author/ }).fill('Someone Else Entirely')
  await openSheet()
  await inSheet('Save changes').click()
  await expect.poll(() => items[0].cover === cover).toBe(false)
  expect(items).toMatchObject([{ token }])
  await takeBack()
}, 120_000)

test('its audiobook is shared with a listen, changed from the Library, and taken back', async () => {
  const hasChapter = () => suite.inMain(async ctx => !ctx.audio.busy() && !!(await ctx.audio.recent())[0].recorded)
  await expect.poll(hasChapter, { timeout: 60_000 }).toBe(true)
  await openBook()
  await inBar('Audiobook').click()
  await button('Check').waitFor({ state: 'detached' })
  await button('Share').click()
  await sheet.getByLabel('Add a short listen').waitFor()
  await inSheet('Share').click()
  await inSheet('Done').click()
  expect(Buffer.from(items[0].audio, 'base64').toString('latin1', 4, 11)).toBe('ftypM4A')
  const { width, height } = await sharp(Buffer.from(items[0].cover, 'base64')).metadata()
  expect(width).toBe(height)

  await button('Library').click()
  const card = shell.locator('article', { has: shell.getByTitle('Shared with a private link') })
  await card.hover()
  await card.getByRole('button', { name: /^What to do with/ }).click()
  await shell.getByRole('menuitem', { name: 'Sharing…' }).click()
  await sheet.getByLabel('Add a short listen').uncheck()
  await sheet.getByLabel('Where all of it can be heard (optional)').fill('https://listen.example/lamp')
  await inSheet('Save changes').click()
  await expect.poll(() => items).toMatchObject([{ kind: 'audiobook', audio: '', link: 'https://listen.example/lamp' }])
  await takeBack()
  expect(suite.troubles()).toEqual([])
}, 120_000)
