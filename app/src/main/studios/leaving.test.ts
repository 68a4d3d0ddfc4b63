import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { type TestSuite, testSuite } from '../../../test/suite.ts'
import { SITE } from '../core/config.ts'

let suite: TestSuite
const settled = () => new Promise(setImmediate)

beforeEach(async () => {
  suite = await testSuite()
  await suite.ask('nav.open', 'write')
  await settled()
})

/** 0 leaves, 1 stays. */
const answer = (button: number) => {
  suite.desktop.answers.message = () => button
}
const asked = () => suite.desktop.called('dialogs.message').length
const quit = async () => {
  suite.desktop.app.quit()
  await settled()
  return suite.desktop.state.ended
}

test('a quit and a closing window ask only about what was not saved, and lose it only when told to', async () => {
  const { state } = suite.page('write')
  state.unsaved = true
  answer(1)
  expect([await quit(), asked()]).toEqual([null, 1])
  suite.window().close()
  await settled()
  expect([suite.window().isDestroyed(), asked()]).toEqual([false, 2])
  answer(0)
  expect([await quit(), asked()]).toEqual([0, 3])
})

test('nothing is asked when all is saved, nor before an update is installed', async () => {
  const { ctx } = suite
  expect(await ctx.mayLeave()).toBe(true)
  suite.page('write').state.unsaved = true
  ctx.quitting = true
  expect([await quit(), asked()]).toEqual([0, 0])
})

test('a quit asks about what the manga studio is drawing online, and then not about its changes', async () => {
  const { ask, ctx, desktop, page } = suite
  await ask('nav.open', 'manga')
  await settled()
  page('manga').state.unsaved = true
  ctx.manga = { ...ctx.manga, isAtWork: () => true }
  answer(0)
  expect([await quit(), asked()]).toEqual([0, 1])
  expect(desktop.called('dialogs.message')[0]![1]).toMatchObject({ message: 'The manga studio is still working' })
})

test('a quit asks about a comic on its way to the account only where this computer lacks it too', async () => {
  const { ask, ctx, page } = suite
  await ask('nav.open', 'manga')
  await settled()
  page('manga').state.unsaved = true
  answer(1)
  for (const [isKept, ended, questions] of [
    [false, null, 1],
    [true, 0, 1],
  ] as const) {
    ctx.manga = { ...ctx.manga, keepHere: async () => isKept }
    expect([await quit(), asked()]).toEqual([ended, questions])
  }
})

test('a sign-out that would lose words changes nothing while the person stays', async () => {
  const { ask, ctx, page } = suite
  const write = page('write')
  ctx.account!.token.set(`qfa_${'a'.repeat(48)}`)
  write.state.unsaved = true
  answer(1)
  expect(await ask('account.signOut')).toBe(false)
  expect([write.isDestroyed(), ctx.account!.token.get() !== '']).toEqual([false, true])
  ctx.manga = { ...ctx.manga, saveInAccount: async () => false }
  write.state.unsaved = false
  expect(await ask('account.signOut')).toBe(false)
  expect(suite.desktop.called('dialogs.message').at(-1)![1]).toMatchObject({
    message: 'Manga & Comics couldn’t save your last changes',
  })
})

test('a sign-out asks for a book being prepared, which the next person’s sign-in would end, and for no recording', async () => {
  const { ctx } = suite
  let preparing = true
  Object.assign(ctx, { audio: { work: () => ({ recording: true, preparing }) } })
  answer(1)
  expect(await ctx.mayLeave()).toBe(false)
  answer(0)
  expect([await ctx.mayLeave(), asked()]).toEqual([true, 2])
  ctx.prefs.set({ needs2fa: true })
  expect([await ctx.mayLeave(), asked()]).toEqual([true, 2])
  ctx.prefs.set({ needs2fa: false })
  preparing = false
  expect([await ctx.mayLeave(), asked()]).toEqual([true, 2])
})

test('words that a renewed sign-in is just saving are waited for, not asked about', async () => {
  const { ctx } = suite
  const { state, ask } = suite.page('write')
  ctx.account!.token.set(`qfa_${'a'.repeat(48)}`)
  vi.spyOn(ctx.account!, 'siteSignedIn').mockResolvedValue(true)
  let renew = () => {}
  vi.spyOn(ctx.account!, 'reenter').mockReturnValue(new Promise(resolve => (renew = () => resolve({ ok: true }))))
  state.unsaved = true
  ask('will-redirect', `${SITE}/login`)
  const leaving = ctx.mayLeave()
  await settled()
  state.unsaved = false
  renew()
  expect([await leaving, asked()]).toEqual([true, 0])
})

test('a long comic that is still on its way is waited for, and never said to be lost', async () => {
  const { ctx, desktop } = suite
  let saved = (_: boolean) => {}
  ctx.manga = { ...ctx.manga, saveInAccount: () => new Promise(resolve => (saved = resolve)) }
  const send = vi.spyOn(ctx, 'send')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const leaving = ctx.mayLeave()
  await vi.advanceTimersByTimeAsync(17_000)
  const text = 'Manga & Comics is still saving your last changes…'
  expect(send).toHaveBeenCalledWith('toast', expect.objectContaining({ text }))
  saved(true)
  expect(await leaving).toBe(true)
  expect(desktop.called('dialogs.message')).toEqual([])
})

test('who quits in spite of work under way, and then stays for unsaved words, is asked about the work again', async () => {
  const { ctx, desktop } = suite
  Object.assign(ctx, { audio: { busy: () => 'An audiobook is still recording' } })
  suite.page('write').state.unsaved = true
  const answers = [0, 1, 1]
  desktop.answers.message = () => answers.shift()!
  await quit()
  expect(await quit()).toBe(null)
  const titles = desktop.called('dialogs.message').map(([, box]) => (box as { title: string }).title)
  expect(titles).toEqual(['Still working', 'Not everything is saved', 'Still working'])
})

test('another page, Back and a reload take the place of unsaved words only when told to', async () => {
  const { ask, desktop, page } = suite
  const write = page('write')
  const before = write.address()
  await ask('nav.open', 'write', { page: 'media' })
  await settled()
  const media = write.address()
  write.state.unsaved = true
  answer(1)
  await ask('nav.open', 'write', { page: 'import' })
  await ask('nav.open', 'write', { page: 'start' })
  await settled()
  await ask('nav.back')
  await settled()
  expect([write.address(), asked()]).toEqual([media, 2])
  expect(await ask('nav.state', 'write')).toMatchObject({ url: media })
  expect(desktop.called('dialogs.message').at(-1)![1]).toMatchObject({ buttons: ['Leave Anyway', 'Stay'] })
  answer(0)
  await ask('nav.back')
  await settled()
  expect(write.address()).toBe(before)
})
