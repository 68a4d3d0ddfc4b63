import { expect, test } from 'vitest'
import { type ClassicDesign, QFCover } from '../../../covers/classic/index.ts'
import { storedCover, WORDS } from '../covers.fixture.ts'
import { coverPages } from '../screens.fixture.ts'

const open = coverPages()

async function openClassic(colours?: string[]) {
  const shell = await open()
  const made = QFCover.makeDesign(WORDS, { choice: { template: 'classic', palette: 'gold' } })
  const doc = await storedCover(shell.main, { design: made, textNote: 'a poster in red' }, colours)
  await shell.edit(doc)
  const design = async () => (await shell.saved(doc.id)).design as ClassicDesign
  const line = async (role: string) => (await design()).blocks.find(block => block.role === role)!
  return { ...shell, doc, design, line }
}

test('a line snaps to the middle, grows within bounds, and stays put when it is aligned', async () => {
  const { page, drag, words, button, line, design, barriers } = await openClassic()
  const author = words(/^Author/)
  await drag(author, 3, 0)
  expect([(await design()).source, await button('Undo').isDisabled()]).toEqual(['preset', true])

  await drag(author, 3, -120, () => page.locator('.cover-guide').waitFor())
  expect(await line('author')).toMatchObject({ x: 0.5, group: '' })
  const before = (await author.boundingBox())!
  await button('Left').click()
  expect(await line('author')).toMatchObject({ align: 'left' })
  expect((await author.boundingBox())!.x).toBeCloseTo(before.x, 0)

  await drag(page.locator('.cover-grip'), 0, 240)
  expect(await line('author')).toMatchObject({ size: 0.42 })
  await button(/^Typeface: /).click()
  await button('Allura').click()
  await expect.poll(() => button('AA').isDisabled()).toBe(true)
  expect(await line('author')).toMatchObject({ font: 'Allura', weight: 400, upper: false, tracking: 0.02 })
  expect(await barriers()).toEqual([])

  await author.press('Backspace')
  await author.waitFor({ state: 'detached' })
  await page.getByRole('textbox', { name: 'Author' }).fill('A. Vane')
  await words('Author: A. Vane').waitFor()
})

test('new artwork reshades it until it is changed by hand; a layout keeps the colours', async () => {
  const { page, button, design, saved, doc, barriers } = await openClassic(['#ffffff', '#000000'])
  const withArtwork = async (name: string) => {
    await page.getByRole('tab', { name: 'Versions' }).click()
    await button(name).click()
    await button(name).and(page.locator('[aria-pressed="true"]')).waitFor()
    await page.getByRole('tab', { name: 'Lettering' }).click()
    return (await design()).scrim.top
  }
  expect(await withArtwork('Artwork 1')).toBe(0.82)
  await button('Double').click()
  expect(await withArtwork('Artwork 2')).toBe(0.82)

  const { id, name } = QFCover.TEMPLATES.find(each => each.id === 'low')!
  await button(name).click()
  expect(await design()).toMatchObject({ template: id, palette: 'gold', source: 'preset' })
  expect((await saved(doc.id)).designs).toMatchObject([{}, { frame: 'double' }, { template: id }])
  expect(await barriers()).toEqual([])
  await button('Save as…').click()
  expect(await page.getByRole('menuitem').count()).toBe(3)
})

test('a title in letters that no cover typeface has is set in the computer’s own', async () => {
  const { page, main, edit, button, words, saved } = await open()
  const doc = await storedCover(main, { title: '塩の道', narrator: '青山', size: 'square', design: null })
  await edit(doc)
  await button('Create the lettering').click()
  await words('Title: 塩の道').waitFor()
  await words('Narrator: 朗読 青山').waitFor()
  expect(await saved(doc.id)).toMatchObject({ turn: 1, designs: [{ template: 'impact' }] })
  await page.getByRole('textbox', { name: 'Lettering' }).fill('small and quiet')
  await button('New lettering').click()
  await expect.poll(async () => (await saved(doc.id)).design).toMatchObject({ template: 'minimal' })
})
