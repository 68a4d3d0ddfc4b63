// Whatever becomes of a save, a reload, another window or the AI: words stay where they were typed, or can be had back.

import type { BrowserContext, Page } from 'playwright-core'
import { afterAll, afterEach, expect, test } from 'vitest'
import { launchBrowser } from '../../test/browser.ts'
import { aiChoices } from './ai.ts'
import { chapterTroubles } from './book-troubles.ts'
import { type Book, type Chapter, shelf } from './books.ts'
import { ADA } from './people.ts'
import { aiQueue, change } from './relay.ts'
import { startServices } from './services.ts'

const [services, browser] = await Promise.all([startServices(), launchBrowser()])
afterAll(async () => {
  await browser.close()
  await services.close()
})

const own = shelf(services)
const troubles = chapterTroubles(services)
const { jobs } = aiQueue(services)
aiChoices(services).routes[ADA.id] = { route: 'local' }
const REFUSED = { action: 'update', how: 'refuse', times: Number.POSITIVE_INFINITY } as const
const NO_AI = { path: '/api/write-ai.php', how: { status: 502, body: '' } }

let context: BrowserContext
afterEach(async () => {
  troubles.length = 0
  services.troubles.length = 0
  await context.close()
})

async function begin() {
  const book = own.add(ADA.id, { title: 'Salt', notes: 'A boat.' })
  const chapter = own.addChapter(book, 'One', 'It rained.')
  own.addChapter(book, 'Two', 'It snowed.')
  context = await browser.newContext({ ignoreHTTPSErrors: true })
  const [name = '', value = ''] = services.people.openSession(ADA).split(';')[0]!.split('=')
  await context.addCookies([{ name, value, url: services.site }])
  return { book, chapter, page: await open(book) }
}

async function open(book: Book, hash = '') {
  const page = await context.newPage()
  await page.goto(`${services.site}/dashboard/write.php?id=${book.id}${hash}`)
  await page.locator('#chapters [aria-current]').waitFor()
  return page
}

const text = (page: Page) => page.locator('#chapterText').inputValue()
const sees = (page: Page, words: string) => page.getByText(words).first().waitFor()
const turnTo = (page: Page, title: string) => page.locator('#chapters').getByRole('button', { name: title }).click()

async function type(page: Page, words: string, id = 'chapterText') {
  await page.bringToFront()
  await page.locator(`#${id}`).focus()
  await page.keyboard.press('Control+End')
  await page.keyboard.type(words)
}

/** As the suite asks for what waits to be saved: the page stays. */
const lastWords = (page: Page) => page.evaluate(`void dispatchEvent(new PageTransitionEvent('pagehide'))`)

function gate() {
  let open = () => {}
  const how = new Promise<void>(resolve => (open = resolve))
  return { how, open }
}

async function aiWrites(page: Page, words: string) {
  const before = jobs.length
  await page.bringToFront()
  await page.getByRole('button', { name: 'Write with AI' }).click()
  await expect.poll(() => jobs.length).toBe(before + 1)
  const job = jobs.at(-1)!
  change(job, { state: 'taken' })
  change(job, { text: words })
  return job
}

const kept = ({ content, revisions }: Chapter) => [content, ...revisions.map(revision => revision.content)]

test.each([
  ['chapterText', 'content', ({ chapters }: Book) => chapters[0]!.content],
  ['chapterTitle', 'title', ({ chapters }: Book) => chapters[0]!.title],
  ['bookTitle', 'title', ({ title }: Book) => title],
  ['xtPlotNotesField', 'notes', ({ notes }: Book) => notes],
] as const)('what is stored in #%s never gives way to something older', async (id, name, stored) => {
  const { book, page } = await begin()
  const before = stored(book)
  const { how, open } = gate()
  services.troubles.push({ path: /chapters|story-wizard/, how, times: 1 })
  await type(page, ' Old', id)
  const isSent = (words: string) => services.asked.some(({ fields }) => fields[name] === before + words)
  await expect.poll(() => isSent(' Old')).toBe(true)
  const late = page.waitForResponse(answer => answer.request().postDataJSON()[name] === `${before} Old`)
  await type(page, 'er', id)
  await lastWords(page)
  await expect.poll(() => stored(book)).toBe(`${before} Older`)
  open()
  await late
  expect(stored(book)).toBe(`${before} Older`)
  // Nor on the page.
  await turnTo(page, 'Two')
  await expect.poll(() => text(page)).toBe('It snowed.')
  await page.locator('#chapters button').first().click()
  await expect.poll(() => text(page)).toBe(book.chapters[0]!.content)
})

test('words that the site refused are there again after the page was loaded anew', async () => {
  const { book, chapter, page } = await begin()
  troubles.push({ ...REFUSED }, { ...REFUSED, action: 'update_title' })
  services.troubles.push({ path: '/api/story-wizard.php', how: { status: 502, body: '' } })
  await type(page, ' Hard.')
  await type(page, ' day', 'chapterTitle')
  await type(page, ' sinks.', 'xtPlotNotesField')
  await sees(page, 'Not saved')
  await page.reload()
  await expect.poll(() => text(page)).toBe('It rained. Hard.')
  expect(await page.locator('#chapterTitle').inputValue()).toBe('One day')
  expect(await page.locator('#xtPlotNotesField').inputValue()).toBe('A boat. sinks.')
  troubles.length = 0
  services.troubles.length = 0
  await lastWords(page)
  await expect
    .poll(() => [chapter.content, chapter.title, book.notes])
    .toEqual(['It rained. Hard.', 'One day', 'A boat. sinks.'])
})

test('what a page could not save as it went is saved from the next one, whatever that shows', async () => {
  const { chapter, page } = await begin()
  troubles.push({ ...REFUSED })
  await type(page, ' Hard.')
  await page.goto(`${services.site}/dashboard/projects.php`)
  await page.goto(`${services.site}/dashboard/start.php`)
  expect(chapter.content).toBe('It rained.')
  troubles.length = 0
  await page.goto(`${services.site}/dashboard/projects.php`)
  await expect.poll(() => chapter.content).toBe('It rained. Hard.')
})

test('what left with a page that was loaded anew is older than what is typed after it', async () => {
  const { chapter, page } = await begin()
  const { how, open } = gate()
  services.troubles.push({ path: '/api/chapters.php', how, times: 1 })
  troubles.push({ action: 'update', how: 'drop' })
  await type(page, ' Old')
  await page.reload()
  await expect.poll(() => text(page)).toBe('It rained. Old')
  await type(page, 'er')
  await expect.poll(() => chapter.content).toBe('It rained. Older')
  open()
  await page.request.get(services.site)
  expect(chapter.content).toBe('It rained. Older')
})

test('notes from another window stay, also when the page was loaded anew with notes of its own', async () => {
  const { book, page } = await begin()
  const wizard = '**/api/story-wizard.php'
  await page.route(wizard, route => route.abort())
  await type(page, '\nA storm.', 'xtPlotNotesField')
  await type(await open(book), '\nA lamp.', 'xtPlotNotesField')
  await expect.poll(() => book.notes).toBe('A boat.\nA lamp.')
  await page.reload()
  await expect.poll(() => page.locator('#xtPlotNotesField').inputValue()).toBe('A boat.\nA storm.')
  await type(page, ' Soon.', 'xtPlotNotesField')
  await page.unroute(wizard)
  await lastWords(page)
  const notes = 'A boat.\nA storm. Soon.\n\nA lamp.'
  await expect.poll(() => book.notes).toBe(notes)
  await page.getByText('Saved', { exact: true }).waitFor()
  await page.reload()
  await expect.poll(() => page.locator('#xtPlotNotesField').inputValue()).toBe(notes)
  await page.locator('#chapters [aria-current]').waitFor()
  // What is taken out stays out.
  await page.locator('#xtPlotNotesField').fill('A boat.')
  await lastWords(page)
  await expect.poll(() => book.notes).toBe('A boat.')
})

test('Arabic runs from right to left, in its chapter and in the list of chapters', async () => {
  const { book } = await begin()
  own.addChapter(book, 'الفصل الأول', 'كان البحر هادئًا.')
  const page = await open(book)
  const direction = (it: Element) => getComputedStyle(it).direction
  expect(await page.locator('#chapterText').evaluate(direction)).toBe('ltr')
  await turnTo(page, 'الفصل الأول')
  await expect.poll(() => page.locator('#chapterText').evaluate(direction)).toBe('rtl')
  expect(await page.locator('#chapters [aria-current]').evaluate(direction)).toBe('rtl')
})

test('a manuscript that is sent again because the answer was lost is one book', async () => {
  const { page } = await begin()
  const before = own.of(ADA).length
  await page.goto(`${services.site}/dashboard/import.php`)
  await page.getByLabel('Title').fill('Tide')
  await page.getByLabel('Text').fill('It rained.')
  const lose = async (route: Parameters<Parameters<Page['route']>[1]>[0]) => {
    await route.fetch({ maxRedirects: 0 })
    await route.abort()
  }
  await page.route('**/import.php', lose, { times: 1 })
  await page.getByRole('button', { name: 'Import' }).click()
  await sees(page, 'The site didn’t take it')
  await page.getByRole('button', { name: 'Import' }).click()
  await expect.poll(() => text(page)).toBe('It rained.')
  expect(own.of(ADA)).toHaveLength(before + 1)
})

test('a pasted manuscript keeps its italics, and its title page in the notes', async () => {
  const { page } = await begin()
  await page.goto(`${services.site}/dashboard/import.php`)
  await page.getByLabel('Title').fill('Fog')
  const rained = 'It rained all day, and nobody came.'
  await page.getByLabel('Text').evaluate((box, rained) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', `FOG\n\nMara Ellison\n\nChapter 1\n\n${rained}\n\nChapter 2\n\n${rained}`)
    const told = rained.replace('nobody', '<i>nobody</i>')
    clipboardData.setData(
      'text/html',
      `<h1>FOG</h1><p>Mara Ellison</p><h2>Chapter 1</h2><p>${told}</p><h2>Chapter 2</h2>`,
    )
    box.dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }))
  }, rained)
  await page.getByRole('button', { name: 'Import' }).click()
  await page.locator('#chapters [aria-current]').waitFor()
  const [{ chapters, notes }] = own.of(ADA)
  expect(chapters.map(({ content }) => content)).toEqual(['It rained all day, and *nobody* came.', rained])
  expect(notes).toContain('Mara Ellison')
})

test('a link waits for who types on', async () => {
  const { chapter, page } = await begin()
  const { how, open } = gate()
  troubles.push({ action: 'update', how })
  await type(page, ' Hard')
  await page.getByRole('link', { name: 'Export' }).click()
  await expect.poll(() => services.asked.some(({ fields }) => fields.content === 'It rained. Hard')).toBe(true)
  await type(page, ' and long.')
  open()
  await sees(page, 'Back to writing')
  expect(chapter.content).toBe('It rained. Hard and long.')
})

test('a chapter that is pressed while another one comes opens', async () => {
  const { page } = await begin()
  const { how, open } = gate()
  troubles.push({ action: 'get', how })
  await turnTo(page, 'Two')
  await page.locator('#chapters').getByRole('button', { name: 'One' }).hover()
  await page.mouse.down()
  open()
  await expect.poll(() => text(page)).toBe('It snowed.')
  await page.mouse.up()
  await expect.poll(() => text(page)).toBe('It rained.')
})

test('revisions that come late are no other chapter’s', async () => {
  const { chapter, page } = await begin()
  chapter.revisions.push({ content: 'It poured.', source: 'edit' })
  const { how, open } = gate()
  troubles.push({ action: 'revisions', how })
  await page.getByRole('button', { name: 'Revisions' }).click()
  await turnTo(page, 'Two')
  await expect.poll(() => text(page)).toBe('It snowed.')
  const late = page.waitForResponse(answer => answer.request().postDataJSON().action === 'revisions')
  open()
  await (await late).finished()
  await page.evaluate('new Promise(resolve => setTimeout(resolve))')
  expect(await page.locator('#revisionList').isVisible()).toBe(false)
})

test('two windows: what the other one wrote stays in the notes, and in the revisions of a chapter', async () => {
  const { book, chapter, page } = await begin()
  const other = await open(book)
  await type(other, ' Theirs.')
  await type(other, '\nA lamp.', 'xtPlotNotesField')
  await expect.poll(() => [chapter.content, book.notes]).toEqual(['It rained. Theirs.', 'A boat.\nA lamp.'])
  // Its text is asked for, but not shown: somebody types on.
  const { how, open: answer } = gate()
  await page.route('**/api/chapters.php', async route => {
    const response = await route.fetch()
    if (route.request().postDataJSON().action === 'get') await how
    await route.fulfill({ response })
  })
  const isAsked = page.waitForRequest(request => request.postDataJSON()?.action === 'get')
  await turnTo(page, 'One')
  await isAsked
  await type(page, ' Ours.')
  answer()
  await type(page, '\nA storm.', 'xtPlotNotesField')
  await expect.poll(() => chapter.content).toBe('It rained. Ours.')
  expect(kept(chapter)).toContain('It rained. Theirs.')
  await expect.poll(() => book.notes).toMatch(/^A boat\.\nA storm\.\n+A lamp\.$/)
  await type(page, ' Soon.', 'xtPlotNotesField')
  await expect.poll(() => book.notes).toMatch(/^A boat\.\nA storm\. Soon\.\n+A lamp\.$/)
})

test('the AI goes on from the last words, or does not begin', async () => {
  const { chapter, page } = await begin()
  troubles.push({ ...REFUSED })
  await type(page, ' Hard.')
  const before = jobs.length
  await page.getByRole('button', { name: 'Write with AI' }).click()
  await sees(page, 'Your last words are not saved yet')
  expect([jobs.length, await text(page)]).toEqual([before, 'It rained. Hard.'])
  troubles.length = 0
  const job = await aiWrites(page, 'It stopped.')
  change(job, { state: 'done' })
  await expect.poll(() => text(page)).toBe('It rained. Hard.\n\nIt stopped.')
  expect(chapter.content).toBe('It rained. Hard.\n\nIt stopped.')
})

test.each(['a reload, while the AI can’t be asked after', 'the answer to its request is lost'])(
  'nobody types where the AI is writing: %s',
  async how => {
    const { chapter, page } = await begin()
    if (how.startsWith('a reload')) {
      const job = await aiWrites(page, 'The lamp')
      await expect.poll(() => text(page)).toContain('lamp')
      services.troubles.push(NO_AI)
      await page.reload()
      await sees(page, 'The AI is writing here.')
      await type(page, ' Mine.')
      expect(await text(page)).not.toContain('Mine')
      services.troubles.length = 0
      change(job, { state: 'done', text: 'The lamp went out.' })
    } else {
      const lose = async (route: Parameters<Parameters<Page['route']>[1]>[0]) => {
        await route.fetch()
        await route.fulfill({ status: 502, body: '' })
      }
      await page.route('**/api/write-ai.php', lose, { times: 1 })
      const job = await aiWrites(page, 'The lamp')
      await expect.poll(() => text(page)).toContain('lamp')
      change(job, { state: 'done', text: 'The lamp went out.' })
    }
    await expect.poll(() => text(page)).toBe('It rained.\n\nThe lamp went out.')
    await page.locator('#chapterText:not([readonly])').waitFor()
    await type(page, ' Mine.')
    await expect.poll(() => chapter.content).toBe('It rained.\n\nThe lamp went out. Mine.')
  },
)

test('who types in another window while the AI writes keeps their words, and the AI’s', async () => {
  const { book, chapter, page } = await begin()
  const other = await open(book)
  const job = await aiWrites(page, 'The lamp')
  await type(other, ' Mine.')
  await sees(other, 'Not saved: The AI is writing in this chapter')
  change(job, { state: 'done', text: 'The lamp went out.' })
  await lastWords(other)
  await expect.poll(() => chapter.content).toBe('It rained. Mine.')
  expect(kept(chapter)).toContain('It rained.\n\nThe lamp went out.')
})

test('notes that are typed while the AI’s plan arrives stay, and so does the plan', async () => {
  const { book } = await begin()
  const before = jobs.length
  const page = await open(book, '#begin')
  await expect.poll(() => jobs.length).toBe(before + 1)
  const job = jobs.at(-1)!
  change(job, { state: 'taken' })
  // The page's own timer doesn't save them first.
  await page.evaluate(`const wait = setTimeout; window.setTimeout = (work, ms) => (ms === 700 ? 0 : wait(work, ms)); 0`)
  await type(page, ' It sinks.', 'xtPlotNotesField')
  change(job, { state: 'done', text: '{"title": "Salt", "chapters": [{"title": "One", "summary": "A lamp."}]}' })
  const notes = 'A boat. It sinks.\n\n1. One: A lamp.'
  await expect.poll(() => page.locator('#xtPlotNotesField').inputValue()).toBe(notes)
  await lastWords(page)
  await expect.poll(() => book.notes).toBe(notes)
})
