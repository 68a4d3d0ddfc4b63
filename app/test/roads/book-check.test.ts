// A Write book is checked, some changes are taken, and the Write studio shows exactly those: on the built suite.

import { afterAll, expect, test } from 'vitest'
import { FLAWED } from '../../src/main/book-check/flawed-book.fixture.ts'
import type { CheckState } from '../../src/main/book-check/types.ts'
import { chapterTroubles, REFUSED } from '../../stand-ins/site/book-troubles.ts'
import { shelf } from '../../stand-ins/site/books.ts'
import { ADA } from '../../stand-ins/site/people.ts'
import { wholeSuite } from '../person.ts'

const suite = await wholeSuite({
  signedIn: true,
  models: true,
  prefs: { routes: { write: 'local' } },
  prepare(_profile, world) {
    const own = shelf(world.services)
    const added = own.add(ADA.id, { title: FLAWED.title, summary: FLAWED.summary })
    for (const [title, text] of FLAWED.chapters) own.addChapter(added, title, text)
  },
})
const { shell, services, sees, press, inPage } = suite
afterAll(() => suite.end())

const book = shelf(services)
  .of(ADA)
  .find(({ title }) => title === FLAWED.title)!
const [[, first], [, second], [, third]] = FLAWED.chapters

const button = (name: string | RegExp) => shell.getByRole('button', { name, exact: true })
const row = (why: string) => shell.getByRole('listitem').filter({ hasText: why })
const accept = async (why: string) => {
  await row(why).getByRole('button', { name: 'Accept' }).click()
  await row(why).waitFor({ state: 'detached' })
}

test('a book is opened in Write, checked by rule and read by the AI', async () => {
  await button('Library').click()
  await shell.getByRole('main').getByRole('button', { name: FLAWED.title, exact: true }).click()
  await sees('write', '#chapterText')
  await button('Check').click()
  await row('“the” is typed twice').waitFor()
  await button('Read it with the AI').click()
  await shell.getByText('The AI has read the whole book.').waitFor()
  await row('Chapter 1 says: Nell').waitFor()
}, 90_000)

test('a save that breaks off says how far it came, and the next one ends it', async () => {
  await accept('“the” is typed twice')
  await accept('Chapter 1 says: Nell')
  await row('An extra last line').getByRole('button', { name: 'Edit' }).click()
  await shell.getByRole('textbox', { name: 'Your words' }).fill('He rowed faster.')
  await button('Accept these words').click()

  chapterTroubles(services).push(
    { action: 'update', chapter: book.chapters[0].id, how: 'lose' },
    { action: 'update', chapter: book.chapters[1].id, how: 'refuse' },
  )
  await button('Save 3 accepted').click()
  await shell.getByRole('alert').getByText(`${REFUSED} 1 change is in the book.`).waitFor()
  expect(book.chapters[1].content).toBe(second)
  await button('Save 2 accepted').click()
  await shell.getByText('2 changes saved into 1 chapter.').waitFor()
}, 60_000)

test('the Write studio shows exactly those changes', async () => {
  const wanted = [
    first.replace('the the', 'the'),
    second.replace('eyes were brown', 'eyes were grey').replace('It was enough.', 'He rowed faster.'),
    third,
  ]
  await button('Written').click()
  for (const [at, text] of wanted.entries()) {
    await press('write', '#chapters button', FLAWED.chapters[at][0])
    await expect.poll(() => inPage('write', 'chapterText.value')).toBe(text)
  }
  expect(book.chapters.map(({ revisions }) => revisions.map(({ content }) => content))).toEqual([[first], [second], []])
  expect(suite.errors).toEqual([])
}, 60_000)

test('a save keeps what is being typed in Write, and its changes stay too', async () => {
  const own = shelf(services)
  const tide = own.add(ADA.id, { title: 'Tide' })
  const chapter = own.addChapter(tide, 'One', 'She saw the the boat.')
  const id = String(tide.id)
  await suite.openAnew('write', `/dashboard/write.php?id=${id}`)
  await sees('write', '#chapterText')
  const { findings } = (await suite.ask('bookcheck.run', id, {})) as CheckState
  await suite.ask(
    'bookcheck.decide',
    id,
    findings.filter(({ kind }) => kind === 'double-word').map(one => one.id),
    'yes',
  )
  // The page's own timer would save them only after the change is in the book.
  await inPage('write', 'void (window.setTimeout = () => 0)')
  await suite.type('write', '#chapterText', ' Last')
  // A save that fails leaves the person where they were typing.
  chapterTroubles(services).push({ action: 'update', how: Promise.resolve() }, { action: 'update', how: 'refuse' })
  expect(await suite.ask('bookcheck.save', id)).toMatchObject({ ok: false, saved: 0 })
  await suite.window.keyboard.type(' words.')
  await expect.poll(() => inPage('write', 'chapterText.value')).toBe('She saw the the boat. Last words.')

  let arrive = () => {}
  const how = new Promise<void>(resolve => (arrive = resolve))
  chapterTroubles(services).push({ action: 'update', how: Promise.resolve() }, { action: 'update', how })
  const saving = suite.ask('bookcheck.save', id)
  await sees('write', 'dialog', 'being saved into this book')
  await suite.window.keyboard.type('Not yet. ')
  arrive()
  expect(await saving).toMatchObject({ ok: true, saved: 1, missed: 0 })
  expect(chapter.content).toBe('She saw the boat. Last words.')
  // So does one that loads the page again.
  await expect.poll(() => inPage('write', 'document.activeElement.id')).toBe('chapterText')
  await suite.window.keyboard.type(' Now.')
  await expect.poll(() => chapter.content).toBe('She saw the boat. Last words. Now.')

  // Whoever plans meanwhile goes on planning.
  await suite.type('write', '#xtPlotNotesField', 'The boat ')
  await inPage('write', 'void (window.wasHere = true)')
  await suite.window.keyboard.press('F5')
  await expect.poll(() => inPage('write', 'window.wasHere ?? document.activeElement.id')).toBe('xtPlotNotesField')
  await suite.window.keyboard.type('sinks.')
  await expect.poll(() => tide.notes).toBe('The boat sinks.')
}, 60_000)

test('words that the site refuses stay in Write, whatever becomes of a save', async () => {
  const own = shelf(services)
  const reef = own.add(ADA.id, { title: 'Reef' })
  const chapter = own.addChapter(reef, 'One', 'She saw the the boat.')
  const id = String(reef.id)
  await suite.openAnew('write', `/dashboard/write.php?id=${id}`)
  const shown = () => inPage('write', 'chapterText.value')
  await expect.poll(shown).toBe(chapter.content)
  const { findings } = (await suite.ask('bookcheck.run', id, {})) as CheckState
  const slips = findings.filter(({ kind }) => kind === 'double-word')
  await suite.ask(
    'bookcheck.decide',
    id,
    slips.map(one => one.id),
    'yes',
  )
  const troubles = chapterTroubles(services)
  troubles.push(
    { action: 'update', how: 'lose' },
    { action: 'get', how: Promise.resolve() },
    { action: 'get', how: 'refuse' },
  )
  expect(await suite.ask('bookcheck.save', id)).toMatchObject({ ok: false, unsure: true })
  await expect.poll(shown).toBe('She saw the boat.')
  await expect.poll(() => inPage('write', 'document.activeElement.id')).toBe('chapterText')

  troubles.push({ action: 'update', how: 'refuse', times: 99 }, { action: 'list_meta', how: 'refuse' })
  await suite.type('write', '#chapterText', ' Not taken.')
  await sees('write', '#saved', 'Not saved')
  expect(await suite.ask('bookcheck.save', id)).toMatchObject({ ok: false, unsure: true })
  expect(await shown()).toContain('Not taken.')
  troubles.length = 0
  await expect.poll(() => chapter.content).toContain('Not taken.')
}, 60_000)

test('of a paragraph that was pasted twice one copy stays, also when the chapter is written in before the save', async () => {
  const [first, twice] = [
    'Morning came slowly over the harbour.',
    'The lantern on the pier went out before anyone could reach the boat, and the men stood about in the dark.',
  ]
  const own = shelf(services)
  const pier = own.add(ADA.id, { title: 'Pier' })
  const chapter = own.addChapter(pier, 'One', first)
  await suite.openAnew('write', `/dashboard/write.php?id=${pier.id}`)
  await press('write', '#chapterText')
  await suite.window.keyboard.press('Control+End')
  await suite.window.evaluate(words => navigator.clipboard.writeText(words), `\n\n${twice}`)
  for (const keys of ['Control+V', 'Control+V']) await suite.window.keyboard.press(keys)
  // Checked at once, before the page's own timer has saved them.
  await button('Check').click()
  await button(/^Fix all \d/).waitFor()

  await button('Written').click()
  await press('write', '#chapterText')
  await suite.window.keyboard.press('Control+Home')
  await suite.window.keyboard.type('At last. ')
  await expect.poll(() => chapter.content).toBe(`At last. ${first}\n\n${twice}\n\n${twice}`)
  await button('Check').click()
  await button(/^Fix all \d/).click()
  await button('Make the changes').click()
  await shell.getByText(/saved into 1 chapter/).waitFor()
  expect(chapter.content).toBe(`At last. ${first}\n\n${twice}`)
}, 90_000)

test('without a connection the check blames the connection, not the sign-in', async () => {
  const other = shelf(services).add(ADA.id, { title: 'Unopened' })
  services.troubles.push({ path: '/', how: 'cut' })
  // The check is a screen of its own, and takes no page away that the person has before them.
  await suite.ask('nav.hide')
  expect(await suite.ask('bookcheck.run', String(other.id), {})).toMatchObject({
    ok: false,
    error: expect.stringContaining('Check your connection'),
  })
}, 60_000)
