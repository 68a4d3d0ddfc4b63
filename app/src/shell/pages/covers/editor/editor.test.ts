import { writeFileSync } from 'node:fs'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { PersonError } from '../../../../common/errors.ts'
import { plainPicture } from '../../../../main/covers/covers.fixture.ts'
import { coverStore } from '../../../../main/covers/store.ts'
import { QFTitleArt } from '../../../covers/title-art/index.ts'
import type { Forge } from '../../../lib.ts'
import { storedCover } from '../covers.fixture.ts'
import { coverPages } from '../screens.fixture.ts'

declare const QF: Forge

const open = coverPages()
const [RED, GREEN] = ['255,0,0', /^\d,2\d\d,\d$/]
const FAILED = { ok: false, error: 'Something went wrong. Try again.' } as const

test('sixty steps go back; a new change ends Redo; the book that wears the cover stays', async () => {
  const { page, edit, saved, button, main } = await open()
  const { id } = await storedCover(main, { design: null })
  await edit({ id, design: null })
  const genres = await page.evaluate(() => {
    const list = document.querySelector<HTMLSelectElement>('#cover-genre')!
    return Array.from({ length: 61 }, (_, n) => {
      list.selectedIndex = n % list.length
      list.dispatchEvent(new Event('change'))
      return list.value
    })
  })
  // As when the cover is put on a book: the main process notes it, then the hand-over tells the editor.
  const store = coverStore(main.root, () => {})
  store.write({ ...store.existing(id), book: { ws: 'write', id: '7', title: 'Salt' } })
  await page.evaluate(() => {
    QF.coverUses = ({ doc }) => [{ label: 'Wear', run: () => (doc.book = { ws: 'write', id: '7', title: 'Salt' }) }]
  })
  await button('Use it').click()
  await page.getByRole('menuitem', { name: 'Wear' }).click()

  await page.getByLabel('Title', { exact: true }).press('Control+z')
  expect(await button('Redo').isDisabled()).toBe(true)
  await page.locator('#page').focus()
  for (let n = 0; n < 62; n++) await page.keyboard.press('Control+z')
  await expect.poll(() => button('Undo').isDisabled()).toBe(true)
  expect(await saved(id)).toMatchObject({ genre: genres[0], book: { id: '7' } })
  // Ctrl+Shift+Z on a Russian keyboard.
  const press = { key: 'Я', code: 'KeyZ', ctrlKey: true, shiftKey: true }
  await page.locator('#page').dispatchEvent('keydown', press)
  expect(await page.getByLabel('Genre').inputValue()).toBe(genres[1])
  await button('Audiobook').click()
  expect(await button('Redo').isDisabled()).toBe(true)
})

test('what was just typed is saved on leaving; a save that fails is told once, and nothing is lost', async () => {
  const { page, edit, go, saved, calls, main } = await open()
  const doc = await storedCover(main)
  await edit(doc)
  await page.getByLabel('Subtitle').fill('A Novel')
  await go({ page: 'covers' })
  await expect.poll(() => main.read(doc.id).subtitle).toBe('A Novel')

  const save = main.ctx.api['covers.save']
  main.ctx.api['covers.save'] = () => FAILED
  await edit(doc)
  await page.getByLabel('Tagline', { exact: true }).fill('It falls.')
  await page.getByText('The cover couldn’t be saved.').waitFor()
  await go({ page: 'covers' })
  await expect.poll(() => calls('covers.save')).toHaveLength(3)
  expect(await page.locator('.toast').count()).toBe(1)

  main.ctx.api['covers.save'] = save
  await edit(doc)
  expect(await page.getByLabel('Tagline', { exact: true }).inputValue()).toBe('It falls.')
  expect(await saved(doc.id)).toMatchObject({ subtitle: 'A Novel', tagline: 'It falls.' })
})

test('whoever leaves as soon as the lettering is there finds it on the thumbnail', async () => {
  const { edit, go, button, main } = await open()
  await edit(await storedCover(main, { design: null }))
  await button('Create the lettering').click()
  await button('Move lettering').waitFor()
  await go({ page: 'covers' })
  // The artwork is of one colour: what differs is lettering.
  const thumb = () => Buffer.from(main.ctx.covers.list()[0].thumb.split(',')[1] ?? '', 'base64')
  const contrast = async () => (thumb().length ? (await sharp(thumb()).stats()).channels[0].stdev : 0)
  await expect.poll(contrast).toBeGreaterThan(20)
})

test('a drawing outlives its editor; Undo brings the earlier picture back, but no removed one', async () => {
  const { page, edit, go, saved, button, colourAt, barriers, main } = await open({ painter: true })
  const doc = await storedCover(main, {}, ['#ff0000'])
  const middle = () => colourAt(0.02, 0.5)
  await edit(doc)
  await button('New artwork').click()
  await expect.poll(() => main.drawings.asked.length).toBe(1)
  await go({ page: 'covers' })
  await edit(doc)
  await button('Stop').waitFor()
  await page.getByLabel('Subtitle').fill('Typed meanwhile')
  await main.paint('#00ff00')
  await page.getByText('The new artwork is ready.').waitFor()
  await expect.poll(middle).toMatch(GREEN)

  await button('Undo').click()
  await expect.poll(middle).toBe(RED)
  const undone = await saved(doc.id)
  expect(undone).toMatchObject({ art: doc.art, arts: { length: 2 }, subtitle: 'Typed meanwhile' })

  await page.getByRole('tab', { name: 'Versions' }).click()
  expect(await barriers()).toEqual([])
  await button('Remove this artwork').last().click()
  await button('Remove').click()
  await expect.poll(middle).toMatch(GREEN)
  await button('Undo').click()
  expect(await saved(doc.id)).toMatchObject({ art: undone.arts[1].file, arts: { length: 1 }, subtitle: '' })
  expect([main.files(doc.id).includes(doc.art), await button('Remove this artwork').count()]).toEqual([false, 0])
})

test('who leaves while the AI still thinks of a picture gets the picture all the same', async () => {
  const { page, edit, go, button, main } = await open({ painter: true, writer: true })
  await edit(await storedCover(main, { design: null }, []))
  await button('Create my cover').click()
  const thinking = await main.questions.next()
  await go({ page: 'covers' })
  await page.getByRole('article').waitFor()
  thinking.answer({ content: 'Shards over a city.' })
  const drawing = await main.paint('#00ff00')
  expect(drawing.request.prompt).toContain('Shards over a city')
  await expect.poll(() => main.ctx.covers.list().map(({ hasArt }) => hasArt)).toEqual([true])
})

test('who is back before the AI has thought of a picture sees it drawn, and has it', async () => {
  const { edit, go, button, colourAt, main } = await open({ painter: true, writer: true })
  const doc = await storedCover(main, {}, ['#ff0000'])
  await edit(doc)
  await button('New artwork').click()
  const thinking = await main.questions.next()
  await go({ page: 'covers' })
  await edit(doc)
  await button('New artwork').waitFor()
  thinking.answer({ content: 'Shards over a city.' })
  await button('Stop').waitFor()
  await main.paint('#00ff00')
  await expect.poll(() => colourAt(0.02, 0.5)).toMatch(GREEN)
  await button('New artwork').waitFor()
})

test('whatever comes to lie under the title, it can be read', async () => {
  const { page, edit, saved, drag, button, main } = await open()
  const doc = await storedCover(main, { design: QFTitleArt.newDesign({ look: 'clean', zone: 'top' }) }, ['#101c3a'])
  const halves = sharp({ create: { width: 300, height: 900, channels: 3, background: '#0b1430' } }).composite([
    { input: await plainPicture(300, 450, '#ffffff').png().toBuffer(), top: 450, left: 0 },
  ])
  const facts = { w: 300, h: 900, prompt: '', seed: -1, model: '', own: true }
  coverStore(main.root, () => {}).addArtwork(doc.id, await halves.png().toBuffer(), facts)
  await edit(doc)
  /** Of the title as it is drawn, 0 dark to 1 light, and of what lies under it. */
  async function lights() {
    const now = await saved(doc.id)
    const { items } = QFTitleArt.compose(now.vector, now, null, 'book')
    const { fill } = items.find(({ role }) => role === 'title')!.style
    const isLight = fill.kind !== 'solid' || QFTitleArt.contrast(fill.color, '#000000') > 7
    return { title: isLight ? 'light' : 'dark', under: now.vector.an!.bands[0].lum > 0.6 ? 'light' : 'dark' }
  }
  const cover = page.getByRole('img', { name: 'The cover' })
  const { height } = (await cover.boundingBox())!
  await button('Move artwork').click()
  await drag(cover, 0, height)
  expect(await lights()).toEqual({ title: 'light', under: 'dark' })
  await drag(cover, 0, -height)
  expect(await lights()).toEqual({ title: 'dark', under: 'light' })
  // On the screen as well: somewhere in the title's strip there is ink.
  const darkest = () =>
    page.locator('.cover-sheet > canvas').evaluate((canvas: HTMLCanvasElement) => {
      const { width, height } = canvas
      const { data } = canvas.getContext('2d')!.getImageData(0, 0, width, Math.round(0.4 * height))
      return data.filter((_, i) => i % 4 === 0).reduce((least, red) => Math.min(least, red), 255)
    })
  await expect.poll(darkest).toBeLessThan(90)
  await button('Done').click()

  await page.getByRole('tab', { name: 'Versions' }).click()
  await button('Artwork 1').click()
  await expect.poll(lights).toEqual({ title: 'light', under: 'dark' })
  await button('Artwork 2').click()
  await expect.poll(lights).toEqual({ title: 'dark', under: 'light' })
  await button('Remove this artwork').first().click()
  await button('Remove').click()
  await expect.poll(lights).toEqual({ title: 'light', under: 'dark' })
  // Back to a step whose picture is gone.
  await button('Undo').click()
  await expect.poll(lights).toEqual({ title: 'light', under: 'dark' })
  expect((await saved(doc.id)).arts).toHaveLength(1)
})

test('of many artworks only those in sight are loaded', async () => {
  const { page, edit, calls, main } = await open()
  await edit(await storedCover(main, {}, Array<string>(60).fill('#27406e')))
  await page.getByRole('tab', { name: 'Versions' }).click()
  // The lettering, which is last in line, is far below them.
  const last = page.getByRole('button', { name: /^Lettering 1/ }).locator('canvas')
  const isPainted = () => last.evaluate((canvas: HTMLCanvasElement) => canvas.toDataURL().length > 5000)
  await last.scrollIntoViewIfNeeded()
  await expect.poll(isPainted).toBe(true)
  expect(calls('covers.file').length).toBeLessThan(50)
})

test('an e-book and its paperback look alike, though they show other parts of the picture', async () => {
  const { edit, saved, button, main } = await open()
  const doc = await storedCover(main, { design: QFTitleArt.newDesign({ look: 'clean', zone: 'top' }) }, [])
  // Its light ends a little above where the one cover is cut off, and a little below where the other is.
  const sky = await sharp({ create: { width: 300, height: 900, channels: 3, background: '#0b1430' } })
    .composite([{ input: await plainPicture(300, 372, '#ffffff').png().toBuffer(), top: 0, left: 0 }])
    .png()
    .toBuffer()
  const facts = { w: 300, h: 900, prompt: '', seed: -1, model: '', own: true }
  coverStore(main.root, () => {}).addArtwork(doc.id, sky, facts)
  await edit(doc)
  const readings: unknown[] = []
  for (const size of ['Audiobook', 'Paperback front', 'E-book']) {
    await button(size).click()
    readings.push((await saved(doc.id)).vector.an)
  }
  const [square, paperback, ebook] = readings
  expect([paperback, square]).toEqual([ebook, expect.not.objectContaining({ rows: (ebook as { rows: number }).rows })])
})

test('a new title says what was typed, and the old one comes back as it was', async () => {
  const { page, edit, saved, button, words, main } = await open()
  const design = QFTitleArt.withOps(QFTitleArt.newDesign({ look: 'block' }), [
    { to: 'title-0', set: { hidden: true } },
    { to: 'title-1', set: { text: 'Hero Who', color: '#ff0000' } },
  ])
  const doc = await storedCover(main, { title: 'Glass Tower Falls', design })
  await edit(doc)
  const title = page.getByLabel('Title', { exact: true })
  const lines = async () => {
    const now = await saved(doc.id)
    const { items } = QFTitleArt.compose(now.vector, now, null, 'book')
    return items.filter(({ role, hidden }) => role === 'title' && !hidden).map(({ text }) => text)
  }
  expect(await lines()).toEqual(['Hero Who', 'Falls'])
  await title.fill('Winter Harbour Ashes')
  expect(await lines()).toEqual(['Winter', 'Harbour', 'Ashes'])
  await words('Title: Winter').waitFor()
  await title.fill('Glass Tower Stands')
  expect(await lines()).toEqual(['Hero Who', 'Stands'])

  // Undo takes no lettering from Versions that was made meanwhile.
  await button('New lettering').click()
  await page.getByText('Pick one under the cover').waitFor()
  const { designs } = await saved(doc.id)
  await button('Undo').click()
  await title.fill('Glass')
  expect((await saved(doc.id)).designs.map(({ id }) => id)).toEqual(designs.map(({ id }) => id))
})

test('a drawing goes on step by step without its Stop being drawn anew, which would be told each time', async () => {
  const { page, edit, button, send, main } = await open({ painter: true })
  const doc = await storedCover(main)
  const { id } = doc
  await edit(doc)
  await button('New artwork').press('Enter')
  await expect.poll(() => main.drawings.asked.length).toBe(1)
  const stop = (await button('Stop').elementHandle())!
  await send('covers', { type: 'progress', id, text: 'Drawing: step 2 of 8', pct: 25 })
  await page.getByText('Drawing: step 2 of 8').waitFor()
  expect(await page.getByRole('progressbar', { name: 'The artwork' }).getAttribute('aria-valuenow')).toBe('25')
  expect(await stop.evaluate(element => element === document.activeElement)).toBe(true)
})

test('Stop is no failure, a failure is said, and without an art model the set-up is offered', async () => {
  const { page, edit, button, toast, main } = await open({ painter: true, writer: true })
  await edit(await storedCover(main))
  await button('New artwork').click()
  await page.getByText('Thinking of a picture…').waitFor()
  await button('Stop').click()
  await button('New artwork').waitFor()
  expect([main.drawings.asked.length, await page.locator('.toast').count()]).toEqual([0, 0])

  await page.getByLabel('Artwork', { exact: true }).fill('A tower')
  await button('New artwork').click()
  ;(await main.drawings.next()).fail(new PersonError('This computer can’t draw.'))
  await toast('This computer can’t draw.')
  await page.getByText('The new artwork couldn’t be drawn. This computer can’t draw.').waitFor()

  main.ctx.api['covers.state'] = () => ({ art: null, writer: null, downloading: true })
  await page.evaluate(() => QF.loadAi())
  await page.getByText('Needed before the AI can draw covers').waitFor()
  await button('New artwork').click()
  await page.getByRole('dialog', { name: 'Choose the AI that draws' }).getByText('still downloading').waitFor()
  // The sidebar leads to the models that draw, and back.
  await button('Not now').click()
  await page.getByTitle('How the AI draws covers').click()
  await button('Back to my cover').click()
  await button('New artwork').waitFor()
})

test('the wands suggest, and a late idea takes no typed word away', async () => {
  const { page, edit, go, button, toast, main } = await open({ writer: true })
  await edit(await storedCover(main))
  const taglines = button('Suggest taglines')
  await taglines.click()
  ;(await main.questions.next()).options.onWait?.('art')
  await toast('The AI is drawing a picture just now. Ask again when it is done.')
  await taglines.click()
  ;(await main.questions.next()).answer({ content: '1. <b>Look up.</b>\n2. Run.' })
  await page.getByRole('menuitem', { name: '<b>Look up.</b>' }).click()
  expect(await page.getByLabel('Tagline', { exact: true }).inputValue()).toBe('<b>Look up.</b>')

  const artwork = page.getByLabel('Artwork', { exact: true })
  await button('Suggest a picture from the title and the story').click()
  await artwork.fill('My own idea')
  ;(await main.questions.next()).answer({ content: 'Shards over a city.' })
  await toast('The AI pictured: Shards over a city.')
  expect(await artwork.inputValue()).toBe('My own idea')

  await taglines.click()
  const late = await main.questions.next()
  await go({ page: 'covers' })
  late.answer({ content: 'Too late.' })
  await page.getByRole('article').waitFor()
  expect(await page.getByRole('menu').count()).toBe(0)
})

test('the artwork is framed by hand; Escape ends one thing at a time; a narrow window has one side', async () => {
  const { page, edit, saved, drag, button, words, barriers, main } = await open({}, { width: 900, height: 600 })
  const doc = await storedCover(main)
  await edit(doc)
  await button('Move artwork').click()
  const cover = page.getByRole('img', { name: 'The cover' })
  await drag(cover, -(await cover.boundingBox())!.width / 4, 0)
  await page.mouse.wheel(0, -100)
  await page.getByText('104%').waitFor()
  expect((await saved(doc.id)).fit).toEqual({ x: expect.closeTo(0.8), y: 0.5, zoom: 1.04 })
  expect(await barriers()).toEqual([])

  await page.keyboard.press('Escape')
  await button('Words').click()
  await words(/^Author/).click()
  expect([await button('Hide it').isVisible(), await page.getByLabel('Subtitle').isVisible()]).toEqual([true, false])
  await words(/^Author/).dblclick()
  expect(await page.evaluate(() => `${document.activeElement?.id} ${getSelection()}`)).toBe('cover-author Ada Vane')
  await words(/^Author/).focus()
  await page.keyboard.press('Escape')
  await words(/^Author/)
    .and(page.locator('[aria-pressed="false"]'))
    .waitFor()
  // Large text leaves less room still.
  await page.setViewportSize({ width: 560, height: 600 })
  const moving = (await button('Move artwork').boundingBox())!
  expect(moving.x + moving.width).toBeLessThanOrEqual(560)
  await page.keyboard.press('Escape')
  await page.locator('.cover-editor').waitFor({ state: 'detached' })
})

test('no file leaves without its words, and none without a title unasked', async () => {
  const { page, edit, button, toast, calls, main } = await open()
  const doc = await storedCover(main, { title: '塩の道 2', design: QFTitleArt.newDesign({ look: 'block' }) })
  await edit(doc)
  await page.getByText('None of the cover typefaces has “塩の道”, so the cover is without.').waitFor()
  const underTitle = page.getByRole('region', { name: 'The words' }).getByText('comes out without a title')
  await underTitle.waitFor()
  const saveAs = async (entry: RegExp) => {
    await button('Save as…').click()
    await page.getByRole('menuitem', { name: entry }).click()
  }
  await saveAs(/^SVG: the lettering/)
  await page.getByRole('dialog', { name: 'This cover has no title' }).waitFor()
  await button('Back to the cover').click()
  // Going back is no failure.
  await button('Use it').click()
  await page.getByRole('menuitem', { name: 'Put it on one of my books…' }).click()
  await page.getByRole('dialog').getByText('The Salt Cartographer').click()
  await page.getByText('It says “塩の道 2”, and the book is called “The Salt Cartographer”.').waitFor()
  await button('Put it on anyway').click()
  await button('Back to the cover').click()
  await page.getByText('Putting the cover on').waitFor({ state: 'detached' })
  expect([await page.locator('.toast').count(), calls('covers.use')]).toEqual([0, []])

  const shape = main.ctx.api['covers.shape']
  main.ctx.api['covers.shape'] = () => FAILED
  await page.getByLabel('Title', { exact: true }).fill('War')
  await saveAs(/^JPEG/)
  await toast('The cover couldn’t be prepared. Try again.')
  await saveAs(/^SVG: the whole/)
  await toast('The file couldn’t be prepared. Try again.')
  expect(calls('covers.export')).toEqual([])

  main.ctx.api['covers.shape'] = shape
  main.desktop.answers.save = ({ startAt = '' }) => startAt.replace('/downloads', '')
  await saveAs(/^SVG: the lettering/)
  await underTitle.waitFor({ state: 'hidden' })
  await page.getByRole('dialog', { name: 'Saved' }).getByText('War (lettering).svg').waitFor()
  await button('Show in folder').click()
  await expect.poll(() => main.desktop.called('files.showInFolder')).toHaveLength(1)
})

test('a cover of a book that is being finished makes itself; a picture with holes lies on white', async () => {
  const { page, edit, button, colourAt, main } = await open()
  const book = { ws: 'write', id: '7', title: 'Salt' } as const
  await page.evaluate(book => {
    QF.finishing = id => (id === book.id ? { ...book, at: 0, rests: false } : null)
    QF.finishBar = (_, text, buttons) => QF.h('div#finishing', text, buttons)
    QF.coverUseOwn = async editor => editor.setStatus(`On ${editor.doc.book?.title}`)
  }, book)
  await edit(await storedCover(main, { book, design: null }, []))
  await page.locator('#finishing').getByRole('button', { name: 'Use it for this book' }).click()
  await page.getByText('On Salt').waitFor()

  const file = `${main.root}/holes.png`
  await plainPicture(40, 40).ensureAlpha(0).toFile(file)
  main.desktop.answers.open = () => [file]
  await button('Draw artwork').click()
  await button('Use my own picture').click()
  await expect.poll(() => colourAt(0.01, 0.5)).toMatch(/^(2\d\d,?){3}$/)
})

test('the keys stay on the artwork’s button while it is drawn, and never come to another Stop', async () => {
  const { page, edit, button, main } = await open({ painter: true })
  const book = { ws: 'write', id: '7', title: 'Salt' } as const
  await page.evaluate(() => {
    QF.finishing = () => ({ id: '7', title: 'Salt', at: 0, rests: false })
    QF.finishBar = (_, text, buttons) => QF.h('div#finishing', text, buttons, QF.h('button', 'Stop'))
  })
  await edit(await storedCover(main, { book }, []))
  await button('Draw artwork').press('Enter')
  await main.paint('#00ff00')
  await button('New artwork').waitFor()
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe('New artwork')
})

test('artwork that was waited for gets its lettering, and is not drawn again', async () => {
  const { edit, saved, button, words, main } = await open({ painter: true })
  const doc = await storedCover(main, { design: null })
  await edit(doc)
  await button('Create the lettering').click()
  await words(/^Author/).waitFor()
  expect([main.drawings.asked, (await saved(doc.id)).art]).toEqual([[], doc.art])
})

test('a damaged artwork is told, and no cover leaves with the stand-in behind its words', async () => {
  const { page, edit, button, toast, calls, main } = await open()
  const doc = await storedCover(main, {}, ['#ff0000', '#00ff00'])
  writeFileSync(`${main.root}/${doc.id}/${doc.art}`, 'half a picture')
  await edit(doc)
  for (const [entry, said] of [
    [/^PNG/, 'The cover couldn’t be prepared. Try again.'],
    [/^SVG: the whole/, 'The file couldn’t be prepared. Try again.'],
  ] as const) {
    await button('Save as…').click()
    await page.getByRole('menuitem', { name: entry }).click()
    await toast(said)
  }
  expect([calls('covers.export'), await page.evaluate(id => QF.coverPicture(id), doc.id)]).toEqual([[], ''])
  const told = page.getByText('The artwork’s file can’t be read.')
  await told.waitFor()
  await page.getByRole('tab', { name: 'Versions' }).click()
  await button('Artwork 1').click()
  await told.waitFor({ state: 'detached' })

  main.ctx.api['covers.pickArt'] = () => new Promise(() => {})
  await button('My own picture').dblclick()
  await page.evaluate(() => QF.call('covers.state'))
  expect(calls('covers.pickArt')).toHaveLength(1)
})
