import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { afterAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../test/browser.ts'

const browser = await launchBrowser()
afterAll(() => browser.close())

const DIALOG = `
  <input type="hidden" id="hidden"><button id="disabled" disabled>No</button>
  <fieldset disabled><input id="in-disabled"></fieldset>
  <input type="radio" name="chosen" id="r1"><input type="radio" name="chosen" id="r2" checked>
  <input type="radio" name="open" id="r3"><input type="radio" name="open" id="r4">
  <details><summary id="summary">More</summary><button id="folded">No</button></details>
  <a id="no-link">No</a><a id="link" href="#there">Link</a>
  <div id="written" contenteditable>Text</div><div id="fixed" contenteditable="false">Text</div>
  <div inert><button id="inert">No</button></div><button id="unseen" style="visibility: hidden">No</button>
  <button id="passed-by" tabindex="-1">No</button><iframe id="frame" srcdoc="<button>Inside</button>"></iframe>
  <input type="radio" name="last" id="r5"><input type="radio" name="last" id="r6">`

test('what counts as reachable is what a browser’s Tab reaches, and Tab goes round in a dialog', async () => {
  const page = await browser.newPage()
  const entry = fileURLToPath(new URL('reachable.ts', import.meta.url))
  const made = await build({ entryPoints: [entry], bundle: true, format: 'iife', globalName: 'keys', write: false })
  await page.setContent(
    `<button id="before">Before</button><div id="dialog">${DIALOG}</div><button id="after">After</button>`,
  )
  await page.addScriptTag({ content: made.outputFiles[0].text })
  const focused = () => page.evaluate(() => document.activeElement?.id ?? '')

  await page.locator('#before').focus()
  const stops: string[] = []
  for (let id = ''; id !== 'after'; id = await focused()) {
    if (id && id !== stops.at(-1)) stops.push(id)
    await page.keyboard.press('Tab')
  }
  expect(stops).toContain('written')
  expect(await page.evaluate('keys.reachable(dialog).map(({ id }) => id)')).toEqual(stops)

  await page.evaluate(`addEventListener('keydown', event => event.key === 'Tab' && keys.goRound(dialog, event))`)
  await page.locator(`#${stops.at(-1)}`).focus()
  await page.keyboard.press('Tab')
  expect(await focused()).toBe(stops[0])
  await page.keyboard.press('Shift+Tab')
  expect(await focused()).toBe(stops.at(-1))
})
