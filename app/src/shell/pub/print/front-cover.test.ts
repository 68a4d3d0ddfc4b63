import { expect, onTestFinished, test, vi } from 'vitest'
import { testCovers } from '../../../main/covers/covers.fixture.ts'
import { answersOf, storedCover, WORDS } from '../../pages/covers/covers.fixture.ts'
import { desks } from '../desk.fixture.ts'
import type { RecordPatch } from '../desk.ts'

vi.setConfig({ testTimeout: 60_000 })
const openDesk = desks()

const LETTERED = {
  ...WORDS,
  ...{ title: 'The City After', subtitle: 'Ledgers and Memory', author: 'M. Öztürk-Weiß' },
  series: 'The Harbour Books, Volume Two',
}

async function open(patch: RecordPatch) {
  const covers = testCovers({ painter: false, writer: false })
  onTestFinished(covers.end)
  const { id } = await storedCover(covers, LETTERED)
  const parts = { cover: `cover:${id}` }
  const desk = await openDesk({ section: 'print', patch: { parts, ...patch }, answers: answersOf(covers) })
  await expect.poll(() => desk.calls('covers.get').length, { timeout: 20_000 }).toBeGreaterThan(0)
  return desk.page.getByText('If the cover is out of date')
}

test('a cover that was lettered before its subtitle was changed is told of, before it is printed', async () => {
  const told = await open({ title: 'The City After', subtitle: 'A New History', author: 'M. Öztürk-Weiß' })
  expect(await told.innerText()).toContain('The cover says “Ledgers and Memory”, but Details says “A New History”.')
})

test('a book that has another place in its series than its cover says is told of', async () => {
  const told = await open({ title: 'The City After', author: 'M. Öztürk-Weiß', series: 'Harbour', seriesNo: 3 })
  expect(await told.innerText()).toContain(
    'The cover says “The Harbour Books, Volume Two”, but Details says that it is book 3.',
  )
})

test('capitals, marks and words that one of the two leaves out are no change', async () => {
  const told = await open({ title: 'THE CITY AFTER: Ledgers', subtitle: '', author: 'M OZTURK-WEISS', seriesNo: 2 })
  await told.page().locator('.pub-print-small canvas').waitFor()
  expect(await told.count()).toBe(0)
})
