import { afterAll, expect, test, vi } from 'vitest'
import { violationsOn } from '../../../test/barriers.ts'
import type { MemoryState, QuitResult } from './memory-state.ts'
import { memoryPages, SHORT } from './page.fixture.ts'

const pages = await memoryPages()
afterAll(pages.end)

const WRITER = { id: 'text', name: 'Writing model · Wren 4B', gb: 4 } as const

test('the meter shows what is missing, and says so the moment there is enough', async () => {
  const { page, text, update } = await pages.open({ kind: 'art' })
  const place = (id: string) => page.locator(id).getAttribute('style')
  expect([await place('#fill'), await place('#mark')]).toEqual([expect.stringMatching(/^width: 17\.7/), 'left: 25%;'])
  expect(await text('#spare, #badge, #mark, #need, #wait-line, #others')).toEqual([
    '1.7',
    'About 0.7 GB more needed',
    'needed 2.4 GB',
    'Drawing with Wren 4B needs about 2.4 GB to spare on this 16.0 GB computer.',
    'Your picture is waiting and starts by itself as soon as there is room. Closing this window stops the wait.',
    'Windows and background tasks use another 3.2 GB. They are left alone.',
  ])
  await update({ enough: true, spareGB: 5 })
  expect(await text('#lead, #toast')).toEqual([
    'There is room now: your picture is starting.',
    'Enough free memory: your picture is starting.',
  ])
  expect([await page.title(), await page.getByRole('meter').getAttribute('aria-valuenow')]).toEqual([
    'Free up memory · Enough memory',
    '5',
  ])
})

test('opened with enough and nothing to list, it is quiet', async () => {
  const { text } = await pages.open({ enough: true, waiting: false, need: null, apps: [], otherGB: 0 })
  expect(await text('#need, #apps, #others, :is(#toast, #wait, #mark):visible')).toEqual([
    'This computer has 16.0 GB of memory.',
    'No app is using a lot of memory right now.',
    '',
  ])
})

test.each<[Partial<MemoryState>, string[], string[]]>([
  [{}, ['Quit', 'Quit', 'Show'], []],
  [{ platform: 'linux' }, ['Quit', 'Quit'], ['Started from a terminal or a system service: close it there.']],
  [
    { platform: 'darwin', mas: true },
    ['Show', 'Show', 'Show'],
    ['Quit it from its menu (Big Browser › Quit).', 'Quit it from its menu (Painter › Quit).'],
  ],
])('what is offered with %j', async (state, buttons, notes) => {
  const { text } = await pages.open(state)
  expect([await text('#apps button'), await text('.note')]).toEqual([buttons, notes])
  expect((await text('.name')).at(-1)).toBe('server <b>')
})

test('the keyboard stays on its button while sizes and rows change', async () => {
  const { page, text, update } = await pages.open()
  const button = await page.getByRole('button', { name: 'Quit Painter' }).elementHandle()
  await button!.focus()
  await update({ apps: SHORT.apps.map(app => ({ ...app, gb: 2 })) })
  expect([await text('.figure'), await button!.isVisible()]).toEqual([['2.0 GB', '2.0 GB', '2.0 GB'], true])
  await update({ apps: SHORT.apps.slice(1), ours: [WRITER] })
  expect(await page.locator(':focus').getAttribute('aria-label')).toBe('Quit Painter')
})

test('quitting an app: thought better of, refused, failed, and done', async () => {
  const { page, answers, text, update } = await pages.open()
  const row = '[data-id="painter"]'
  async function quit(answer: QuitResult | Error) {
    let settle = (_: unknown) => {}
    answers.quit = vi.fn(() => new Promise(resolve => (settle = resolve)))
    await page.getByRole('button', { name: 'Quit Painter' }).press('Enter')
    await expect.poll(() => answers.quit).toHaveBeenCalledWith('painter')
    expect(await text(`${row} :is(.actions, .note)`)).toEqual(['Quitting…'])
    settle(answer instanceof Error ? Promise.reject(answer) : answer)
    await page.waitForSelector(`${row} button`)
    return text(`${row} :is(button, .note), #toast:visible`)
  }
  expect(await quit({ ok: false, cancelled: true })).toEqual(['Quit'])
  expect(await text(':focus')).toEqual(['Quit'])
  expect(await quit({ ok: true, gone: false, message: 'It asks.' })).toEqual(['Show', 'Quit', 'It asks.'])
  expect(await quit(new Error('Gone wrong.'))).toEqual(['Show', 'Quit', 'Could not ask Painter to quit.'])
  expect(await quit({ ok: true, gone: true })).toEqual(['Quit', 'Painter quit.'])
  await update({ apps: [] })
  expect(await text(row)).toEqual([])
})

test('Unload works again after a refusal, and Stop waiting tells of what waited', async () => {
  const { page, answers, text, update } = await pages.open({ kind: 'art', ours: [WRITER] })
  const toastAfter = async (name: string, words: RegExp) => {
    await page.getByRole('button', { name }).click()
    await expect.poll(async () => (await text('#toast'))[0]).toMatch(words)
  }
  answers.unload = () => false
  await toastAfter('Unload', /^The writing model is busy just now/)
  answers.unload = what => what === 'text'
  await toastAfter('Unload', /^The writing model was unloaded/)
  answers['stop-waiting'] = () => update({ kind: 'text', waiting: false }).then(() => true)
  await toastAfter('Stop waiting', /That picture was not drawn\.$/)
})

test.each(['light', 'dark'] as const)('nothing stands in the way of a screen reader or weak eyes: %s', async look => {
  const { page } = await pages.open({ ours: [WRITER] }, look)
  const violations = await violationsOn(page)
  expect(violations.map(({ id, nodes }) => [id, nodes.map(({ html }) => html)])).toEqual([])
})
