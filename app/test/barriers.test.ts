/*
 * Loads a page with two faults, an unlabelled input and low-contrast words inside its iframe, then
 * mends them one at a time and checks after each step which are still reported.
 */
import { expect, onTestFinished, test } from 'vitest'
import { barriersOn } from './barriers.ts'
import { launchBrowser } from './browser.ts'

/**
 * The test expects this markup back word for word, so it must stay as the browser would serialise
 * it.
 */
const GREY = '<p style="color: rgb(150 150 150); background: rgb(170 170 170)">Grey</p>'
const INNER = `<html lang="en"><title>Inner</title>${GREY}</html>`
const PAGE = `<html lang="en"><title>Outer</title><main><h1>Outer</h1><input>
  <iframe title="Inner" src="data:text/html,${encodeURIComponent(INNER)}"></iframe></main></html>`

test('a serious fault is found on the page and in its frames, and no more once it is mended', async () => {
  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const page = await browser.newPage()
  await page.setContent(PAGE)
  expect(await barriersOn(page)).toEqual([`color-contrast: ${GREY}`, 'label: <input>'])
  await page.getByRole('textbox').evaluate(box => (box.ariaLabel = 'Name'))
  expect(await barriersOn(page)).toEqual([`color-contrast: ${GREY}`])
  await page
    .frameLocator('iframe')
    .locator('p')
    .evaluate(words => words.removeAttribute('style'))
  expect(await barriersOn(page)).toEqual([])
})
