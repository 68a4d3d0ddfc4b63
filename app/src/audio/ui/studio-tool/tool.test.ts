import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from 'vitest'
import { type AudioSuite, audioSuite, until } from '../../host/host.fixture.ts'
import type { Book } from '../frame/page-state.ts'
import { type AudioBrowser, type AudioPage, audioBrowser } from '../page.fixture.ts'

// Voices, joins and exports run for real: a busy machine takes many times as long.
vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 })

let browser: AudioBrowser
let audio: AudioSuite
/** Recorded and with a cast. Tests that change it keep to sentences of their own. */
let book: Book
let it: AudioPage

beforeAll(async () => {
  ;[browser, audio] = await Promise.all([audioBrowser(), audioSuite()])
  book = await audio.sampleBook('recorded')
}, 120_000)

afterEach(async () => {
  await it.close()
  expect(it.errors).toEqual([])
})

afterAll(async () => {
  await audio.close()
  await browser.end()
})

const button = (name: string | RegExp) => it.page.getByRole('button', { name, exact: true })
const field = (name: string) => it.page.getByLabel(name)
const toast = (text: string | RegExp) => it.page.locator('.toast', { hasText: text }).first().waitFor()
const press = (key: string) => it.page.keyboard.press(key)
const sentence = (text: string) => it.page.locator('[data-line]', { hasText: text }).first()
const is = (text: string, look: string) => sentence(text).and(it.page.locator(look)).waitFor()
const selected = () => it.page.locator('.sentence.selected').allTextContents()
const linesOf = async (place: number, { id, chapters } = book) =>
  (await audio.call('project.chapter', id, chapters[place].id)).lines
const painted = (name: string) =>
  it.page.evaluate(wanted => [...(CSS.highlights.get(wanted) ?? [])].map(range => `${range}`), name)

async function show({ id, chapters }: Book, place: number) {
  await it.inPage(
    (A, cid) => void Object.assign(A.state, { projectTab: 'studio', studioChapter: cid }),
    chapters[place].id,
  )
  await it.go('project', id)
  await it.page.locator(`[data-place="project:${id}"] .tool-sentences .sentence`).first().waitFor()
}

async function open(place: number, shown = book) {
  it = await browser.open({ audio })
  await show(shown, place)
}

async function pastedBook(text: string) {
  const { draftId } = await audio.call('import.draft', { kind: 'paste', text, title: 'Carts' })
  return audio.call('project.get', (await audio.call('import.create', draftId)).id)
}

/** Long enough to be a sentence by itself. */
const cart = (n: number) =>
  `Cart number ${n} came down the long white road from the marsh, and the old man at the gate wrote it into his book with a great deal of care and a very blunt pencil.`
const carts = (count: number) => Array.from({ length: count }, (_, n) => cart(n + 1)).join('\n\n')

describe('selecting', () => {
  test('a drag takes its sentences and its words, without the speakers’ names; a double click plays', async () => {
    await open(0)
    const [from, to] = [await sentence('You could ask').boundingBox(), await sentence('I did,').boundingBox()]
    await it.page.mouse.move(from!.x + 2, from!.y + 12)
    await it.page.mouse.down()
    await it.page.mouse.move(to!.x + to!.width - 1, to!.y + 12, { steps: 4 })
    await it.page.mouse.up()
    await button('Re-record all 3').waitFor()
    await it.page.keyboard.type('too slow m')
    it.answer('line.fix', () => Promise.reject(new Error('The voices are busy.')))
    await press('Enter')
    await toast('The voices are busy.')
    expect(it.calls('line.fix')[0][0]).toMatchObject({
      note: 'too slow m',
      highlight: '“You could ask it to lift,” said the girl with the basket. “I did,”',
    })
    expect([it.calls('proof.mark'), await it.barriers()]).toEqual([[], []])

    await sentence('She laughed').dblclick()
    await is('She laughed', '.selected.lit')
    await press('Escape')
    expect(await selected()).toEqual([])
  })

  test('a drag over 41 sentences takes 40, and 300 characters', async () => {
    await open(0, await pastedBook(carts(41)))
    await it.page.locator('.tool-sentences').evaluate(text => {
      getSelection()?.selectAllChildren(text)
      text.dispatchEvent(new MouseEvent('mouseup', { bubbles: true }))
    })
    await button('Re-record all 40').waitFor()
    await it.page.getByText('None of these are recorded yet.').waitFor()
    expect(await it.page.locator('.tool-quote mark').textContent()).toHaveLength(300)
  })
})

describe('proof-listening', () => {
  test('what plays through is heard, what is jumped over is not, and it goes under its own book', async () => {
    const another = await audio.sampleBook()
    await open(2)
    const lines = await linesOf(2)
    await field('Playback speed').selectOption('2×')
    await sentence('Nobody on the far side').click()
    await press('Space')
    await until(() => it.inPage(A => A.player.readyState > 2 && !A.player.paused))
    expect(await it.inPage(A => A.player.playbackRate)).toBe(2)
    await sentence('Gladly').click()
    await press('Space')
    await press('Space')
    await button('Pause').waitFor()
    await it.page.locator('.play-main[aria-label="Play"]').waitFor()
    await show(another, 0)
    await it.inPage(A => A.studio.flushHeard())
    expect(it.calls('proof.heard')).toEqual([[book.id, book.chapters[2].id, lines.slice(-2).map(({ id }) => id)]])
  })

  test('M marks once however quickly it is pressed; Next to check wraps, goes on to other chapters, and ends', async () => {
    const [elsewhere] = await linesOf(1)
    await audio.call('proof.mark', book.id, book.chapters[1].id, elsewhere.id, true, 'a click')
    await open(0)
    await press('m')
    await toast('Play the chapter and press M when a sentence sounds wrong.')
    await press('ArrowUp')
    await it.page.locator('#toasts').getByText('Ferrymen never hurry').waitFor({ state: 'attached' })
    const release = it.hold('proof.mark')
    await press('m')
    await press('Shift+M')
    release()
    await toast('Marked “Ferrymen never hurry, and Osric least of all.”. It is in the “to check” list (Ctrl+J)')
    expect(it.calls('proof.mark')).toHaveLength(1)

    await press('ArrowDown')
    await press('Control+j')
    await is('Ferrymen', '.selected.lit.marked')
    await button('Sounds fine').click()
    await is('Ferrymen', '[data-status="ok"]')
    await press('Control+j')
    await is('Morning found', '.selected[title^="You marked this while listening: a click."]')
    await press('m')
    await toast('Mark cleared.')
    await press('Control+j')
    await toast('Nothing left to check.')
  })

  test('in a pause, ↓ goes on from the sentence before it and M marks that one; paused, M marks the selected one', async () => {
    await open(2)
    const { map } = await audio.call('render.chapter', book.id, book.chapters[2].id)
    const sentences = map.filter(({ missing, lineId }) => !missing && lineId !== 'title')
    const at = sentences.findIndex(({ t1 }, place) => place > 2 && sentences[place + 1].t0 - t1 > 0.2)
    const [before, next] = [sentences[at], sentences[at + 1]]
    await press('Space')
    await until(() => it.inPage(A => A.player.readyState > 2 && !A.player.paused))
    // The pause lasts for seconds then.
    await it.inPage(
      (A, place) => void Object.assign(A.player, { playbackRate: 0.07, currentTime: place }),
      before.t1 + 0.1,
    )
    await it.page.locator(`.lit[data-line="${before.lineId}"]`).waitFor()
    it.answer('proof.mark', () => Promise.reject(new Error('Not now.')))
    await press('m')
    await press('ArrowDown')
    await it.page.locator(`.lit[data-line="${next.lineId}"]`).waitFor()
    expect(await it.inPage(A => A.player.currentTime)).toBeCloseTo(next.t0, 0)
    await press('Space')
    await it.page.locator(`[data-line="${sentences[0].lineId}"]`).click()
    await press('m')
    await until(() => it.calls('proof.mark').length === 2)
    expect(it.calls('proof.mark').map(([, , id]) => id)).toEqual([before.lineId, sentences[0].lineId])
  })

  test('a chapter that is read again plays on with its text, and resumes in the new join', async () => {
    await open(1)
    const lines = await linesOf(1)
    await sentence('The girl had counted').click()
    await press('Space')
    await is('The girl had counted', '.lit')
    await press('Escape')
    await it.send('line', { pid: book.id, cid: book.chapters[1].id, lineId: lines[0].id })
    await until(() => it.calls('project.chapter').length === 2)
    await is('Osric would not look', '.lit')
    await press('Space')
    await press('Space')
    await until(() => it.calls('render.chapter').length === 2)
    await button('Pause').waitFor()
    await until(() => it.inPage(A => A.player.readyState > 2))
    expect(await it.inPage(A => A.player.currentTime)).toBeGreaterThan(8)
  })
})

describe('changing a sentence', () => {
  test('speed, pause, words to say, lock, scene break, sample and takes', async () => {
    await open(1)
    const now = async () => (await linesOf(1)).find(({ text }) => text.startsWith('He gave her bread'))!
    await sentence('He gave her bread').click()
    await it.page.getByLabel('Speed', { exact: true }).selectOption('90%')
    await field('Pause after').selectOption('Long')
    await is('He gave her bread', '[data-status="stale"]')
    await until(async () => (await now()).style.pauseAfter === 1.2)
    await it.page.getByLabel('Speed', { exact: true }).selectOption('100%')
    await field('Pause after').selectOption('Normal')
    await until(async () => !Object.keys((await now()).style).length)

    await field('Say it as').fill('He gave her bread.')
    await press('Control+r')
    await is('He gave her bread', '.lit[data-status="ok"]')
    await it.page.getByText('Said as: “He gave her bread.”').waitFor()
    await button('Use take 1').click()
    await is('He gave her bread', '[data-status="stale"]')
    await button('Use take 2').click()
    await button('Lock this take').click()
    await button('Unlock').waitFor()
    await button('Scene break before').click()
    await it.page.getByRole('separator').nth(1).waitFor()
    await button('Start the retail sample here').click()
    await button('The retail sample starts here').click()
    await toast('The app picks the sample again')
    expect(await it.barriers()).toEqual([])
  })

  test('the selection follows a new speaker and new words; a refusal puts the list back', async () => {
    await open(0, await audio.sampleBook('cast'))
    await sentence('You could ask').click()
    const before = await field('Said by').inputValue()
    it.answer('cast.assignLine', () => Promise.reject(new Error('That sentence is gone.')))
    await field('Said by').selectOption('Narrator')
    await toast('That sentence is gone.')
    await until(async () => (await field('Said by').inputValue()) === before)
    it.answer('cast.assignLine', null)

    await field('Said by').selectOption('Someone new…')
    await field('Name').fill('<b>Wren')
    await press('Enter')
    await is('<b>Wren“You could ask', '.selected')
    await sentence('She laughed').click()
    await button('Edit the text').click()
    await it.page
      .getByRole('dialog')
      .getByRole('textbox')
      .fill(` ${cart(7)} `)
    await button('Save').click()
    await is(cart(7), '.selected')
  })

  test('a take that is there before the fix has answered still plays; the other uses of the word are counted', async () => {
    const own = await audio.sampleBook('recorded')
    await open(0, own)
    await sentence('Ferrymen').click()
    await field('What was wrong?').fill('“Osric” should sound like OZ-rik')
    const taken = audio.heard('line').length
    const release = it.hold('line.fix')
    await button('Fix and re-record').dblclick()
    await until(() => audio.heard('line').length > taken)
    await audio.recordingEnded()
    await button('Working it out…').waitFor()
    release()
    await it.page.getByText('6 other sentences in the book use that word; they are marked to record again.').waitFor()
    await is('Ferrymen', '.lit')
    expect([it.calls('line.fix').length, await field('What was wrong?').inputValue()]).toEqual([1, ''])
    await button('Record them now').click()
    await toast('Recording the sentences that use it, chapter by chapter.')
    expect(it.calls('record.start').at(-1)).toEqual([{ pid: expect.any(String), words: ['Osric'] }])
    await audio.recordingEnded()
  }, 60_000)

  test('a note is still there after its helper was set up', async () => {
    await open(0)
    await sentence('You could ask').click()
    await field('What was wrong?').fill('too fast')
    await button('Set one up').click()
    await button(/^No AI/).click()
    await it.page.getByText('Saved · no text AI').waitFor()
    const asked = it.calls('ai.state').length
    await press('Escape')
    await expect.poll(() => it.calls('ai.state').length).toBe(asked + 1)
    expect(await field('What was wrong?').inputValue()).toBe('too fast')
  })

  test('a recording’s news moves nothing under the person’s hands', async () => {
    const own = await pastedBook(carts(14))
    await open(0, own)
    await field('Search this chapter').fill('number 1')
    await it.page.getByText('6 sentences', { exact: true }).waitFor()
    await sentence('Cart number 9').click()
    await field('Direction').pressSequentially('tired, quiet')
    await press('Shift+Home')
    const hands = () =>
      it.page.evaluate(() => {
        const { id, value, selectionStart, selectionEnd } = document.activeElement as HTMLInputElement
        const top = (element: Element | null) => Math.round(element!.getBoundingClientRect().top)
        return [
          id,
          value,
          selectionStart,
          selectionEnd,
          top(document.activeElement),
          top(document.querySelector('.selected')),
        ]
      })
    const before = await hands()
    await audio.call('record.start', { pid: own.id })
    await it.page.getByText(/^Listen through/).waitFor()
    await button(/^Record \d+$/).waitFor({ state: 'detached' })
    expect(await hands()).toEqual(before)
    expect([it.calls('line.style'), (await painted('xa-hit')).length]).toEqual([[], 6])
    await it.sayClosing()
    expect((await linesOf(0, own))[8].style).toEqual({ instruct: 'tired, quiet' })
  }, 60_000)

  test('what changes without news of a sentence still reaches the text and the list', async () => {
    const own = await audio.sampleBook('recorded')
    await open(0, own)
    for (const place of [0, 1]) {
      const [{ id }] = await linesOf(place, own)
      await audio.call('proof.mark', own.id, own.chapters[place].id, id, true, '')
    }
    await it.send('record', { type: 'idle', held: false })
    await it.page.locator('.tool-sentences [data-status="flagged"]').waitFor()
    await button(/^Chapter 2.* 1 to check$/).waitFor()
  })

  test('words that were changed in Write are shown', async () => {
    const own = await pastedBook('The tide was late.')
    await open(0, own)
    const [{ id }] = await linesOf(0, own)
    await audio.call('project.editLine', own.id, own.chapters[0].id, id, 'The ferry was late.')
    await it.send('changed', { pid: own.id, what: 'text' })
    await sentence('The ferry was late.').waitFor()
  })

  test('an answer for a chapter that was left is not drawn', async () => {
    await open(0)
    await sentence('She laughed').click()
    const release = it.hold('line.style')
    await field('Pause after').selectOption('Longer')
    await button(/^Chapter 2/).click()
    await sentence('Morning found').waitFor()
    const reads = it.calls('project.get').length
    release()
    await until(() => it.calls('project.get').length > reads)
    expect(await it.page.locator('.tool-title h1').textContent()).toBe('Chapter 2: Salt')
  })
})

describe('searching', () => {
  test('the chapter’s search finds parts of words, and steps round its hits', async () => {
    await open(2)
    const search = field('Search this chapter')
    const counter = it.page.locator('.search-count')
    await press('Control+f')
    await it.page.keyboard.type('FORT')
    await press('Shift+Enter')
    expect([await counter.textContent(), await selected()]).toEqual(['3 of 3 sentences', ['Osric“Forty,”']])
    await press('Enter')
    expect([await painted('xa-hit-on'), await painted('xa-hit')]).toEqual([
      ['fort', 'fort'],
      ['Fort', 'Fort'],
    ])
    await search.fill('little (')
    await it.page.getByText('Not here').waitFor()
    await search.fill('Gladly')
    await button('Play it').click()
    await until(async () => (await it.sayClosing()) && it.calls('proof.heard').length)
    await it.page.getByText(/^Listened/).waitFor()
    await search.press('Escape')
    expect([await counter.textContent(), (await selected()).length, await painted('xa-hit')]).toEqual(['', 1, []])
  })

  test('a hit at the far end of a long chapter is brought to the middle, and only the text scrolls', async () => {
    await open(0, await pastedBook(carts(400)))
    await field('Search this chapter').fill('number 390 ')
    await press('Enter')
    const offCentre = () =>
      it.page.evaluate(() => {
        const [pane, hit] = ['.tool-text', '.selected'].map(name =>
          document.querySelector(name)!.getBoundingClientRect(),
        )
        return Math.abs(pane.top + pane.bottom - hit.top - hit.bottom) / 2
      })
    await until(async () => (await offCentre()) < 5)
    await sentence('Cart number 400').waitFor()
    expect((await it.page.locator('#top').boundingBox())?.y).toBe(0)
  })

  test('Find in the book takes whole words, opens the sentence, and replaces after asking', async () => {
    await open(0, await audio.sampleBook())
    await press('Control+Shift+f')
    await field('A word or phrase').fill('fort')
    await press('Enter')
    await it.page.getByText('Not found.').waitFor()
    await field('A word or phrase').fill('onion')
    await press('Enter')
    await it.page.locator('.passage').focus()
    await press('ArrowDown')
    expect([await selected(), await it.barriers()]).toEqual([[], []])
    await press('Enter')
    await is('half an onion', '.selected')

    await it.go('find')
    await field('A word or phrase').fill('onion')
    await field('Replace with').fill('apple')
    await button('Replace all').click()
    await it.page
      .getByRole('dialog', { name: 'Replace “onion” with “apple” everywhere?' })
      .getByText('Replace all')
      .click()
    await toast('1 paragraph changed.')
    await sentence('half an apple').waitFor()
  })
})

test('Find in the book reaches every sentence that it counts', async () => {
  await open(0)
  const match = (n: number) => ({ cid: book.chapters[0].id, chapter: 'One', lineId: `${n}`, text: `Number ${n}` })
  it.answer('project.find', () => Array.from({ length: 610 }, (_, n) => match(n + 1)))
  await it.go('find')
  await field('A word or phrase').fill('number')
  await press('Enter')
  await it.page.getByText('610 sentences').waitFor()
  const more = button('Show more')
  await more.press('Enter')
  expect(await button('One Number 301').evaluate(row => row === document.activeElement)).toBe(true)
  await more.press('Enter')
  await button('One Number 610').waitFor()
  expect(await more.isVisible()).toBe(false)
})

test('Arabic runs from right to left, in the title and beside the text too', async () => {
  const sentence = 'كان أوسريك يعدّ العربات عند البوابة. '
  const own = await pastedBook(sentence.repeat(3))
  await audio.call('project.renameChapter', own.id, own.chapters[0].id, 'الفصل الأول')
  await open(0, own)
  await it.page.locator('[data-line]').first().click()
  const [title, paragraph, quote] = ['.tool-title h1', '.tool-sentences p', '.tool-quote']
  await it.page.locator(quote).waitFor()
  const direction = (selector: string) =>
    it.page
      .locator(selector)
      .first()
      .evaluate(shown => getComputedStyle(shown).direction)
  expect(await Promise.all([title, paragraph, quote].map(direction))).toEqual(['rtl', 'rtl', 'rtl'])
})

test('a book without chapters has no chapter open, whatever was open before', async () => {
  await open(0)
  await sentence('Ferrymen').click()
  it.answer('project.get', () => ({ ...book, chapters: [] }))
  await it.inPage(A => A.project.redraw())
  await it.page.getByText('No chapters.').waitFor()
  for (const key of ['Space', 'm', 'Control+r']) await press(key)
  expect([it.calls('render.chapter'), it.calls('proof.mark'), it.calls('record.start')]).toEqual([[], [], []])
})
