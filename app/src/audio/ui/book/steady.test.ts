// While a book records, nothing moves under the person's hands: the keyboard, the caret, typed and marked words, the
// scroll place, a menu, a press. The recording is real, and goes on through chapter after chapter meanwhile.

import { beforeAll, expect, test } from 'vitest'
import type { ProjectTab } from '../frame/page-state.ts'
import { type BookPage, bookPages } from './book.fixture.ts'

const pages = bookPages()
const PROSE = 'The fog came in off the marsh. Osric counted the carts again.'

let pid = ''
let cids: string[] = []

beforeAll(async () => {
  const { call } = pages.audio()
  const text = Array.from({ length: 40 }, (_, n) => `# Chapter ${n + 1}\n\n${PROSE}`).join('\n\n')
  const book = await call('import.create', (await call('import.draft', { kind: 'paste', text })).draftId)
  pid = book.id
  cids = book.chapters.map(({ id }) => id)
  await call('review.mode', pid, 'later')
})

async function openAt(tab: ProjectTab) {
  const it = await pages.open()
  it.answer('ai.state', async () => ({ ...(await it.audio.call('ai.state')), route: 'local', label: 'Local AI' }))
  await it.openBook(pid, tab)
  return it
}

/** Two more chapters, until the header has heard of them. */
async function recordOn(it: BookPage) {
  const facts = await it.page.locator('.book-facts').innerText()
  for (const cid of cids.splice(0, 2)) await it.audio.call('record.start', { pid, cid })
  await it.audio.recordingEnded()
  const { stats } = await it.audio.call('project.get', pid)
  await expect.poll(() => it.inPage(A => [A.project.summary()?.stats, A.state.queue.jobs])).toEqual([stats, []])
  expect(await it.page.locator('.book-facts').innerText()).not.toBe(facts)
}

/** Marks what has the keyboard, so that a look-alike in its place would be told from it. */
async function hands(it: BookPage) {
  const look = () =>
    it.page.evaluate(() => {
      const held = document.activeElement as HTMLInputElement
      return {
        same: 'marked' in held && held !== document.body,
        typed: held.value,
        caret: [held.selectionStart, held.selectionEnd],
        marked: String(getSelection()),
        place: held.getBoundingClientRect().top,
      }
    })
  await it.page.evaluate(() => void Object.assign(document.activeElement!, { marked: true }))
  // A window that has just opened is still sliding into its place.
  await it.page.evaluate(async () => {
    const ending = document.getAnimations().filter(({ effect }) => effect?.getComputedTiming().endTime !== Infinity)
    await Promise.allSettled(ending.map(({ finished }) => finished))
  })
  const { place, ...before } = await look()
  expect(before.same).toBe(true)
  return async () => {
    const { place: now, ...after } = await look()
    expect(after).toEqual(before)
    // Scrolling keeps to whole pixels.
    expect(Math.abs(now - place)).toBeLessThan(2)
  }
}

test('a chapter far down the list keeps its place, its menu and a press', async () => {
  const it = await openAt('chapters')
  const more = it.button('More for this chapter').nth(30)
  await more.focus()
  const areStill = await hands(it)
  await recordOn(it)
  await areStill()

  await it.page.keyboard.press('Enter')
  await recordOn(it)
  await it.page.keyboard.press('Escape')
  await areStill()

  await more.hover()
  await it.page.mouse.down()
  await recordOn(it)
  await it.page.mouse.up()
  await it.page.getByRole('menu').waitFor()
})

test.each<[ProjectTab, string | RegExp]>([
  ['export', 'Description'],
  ['director', 'What to change'],
  ['words', /written/i],
])('words typed on the %s tab stay as they are', async (tab, name) => {
  const it = await openAt(tab)
  await it.page.getByRole('textbox', { name }).first().fill('Half a thought ')
  for (const key of ['ArrowLeft', 'Shift+ArrowLeft', 'Shift+ArrowLeft']) await it.page.keyboard.press(key)
  const areStill = await hands(it)
  await recordOn(it)
  await areStill()
})

test('the Record step keeps its switch, and a chapter’s check its note', async () => {
  const it = await openAt('record')
  await it.button('Check each chapter').focus()
  const switchIsStill = await hands(it)
  await recordOn(it)
  await switchIsStill()

  await it.button('Check').first().click()
  await it.page.getByLabel('What was wrong?').fill('too fa')
  const noteIsStill = await hands(it)
  await recordOn(it)
  await noteIsStill()
  await it.page.keyboard.press('Escape')
  expect(await it.page.locator(':focus').innerText()).toBe('Check')
})

test('the top bar keeps the keyboard', async () => {
  const it = await openAt('studio')
  await it.button('More').first().focus()
  const isStill = await hands(it)
  await recordOn(it)
  await isStill()
})
