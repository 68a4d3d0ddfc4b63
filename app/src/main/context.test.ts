import { expect, test, vi } from 'vitest'
import { testContext } from '../../test/context.ts'
import { answerRequests } from './context.ts'
import { addHook } from './hooks.ts'

/**
 * Adds a name to the `Api` type alone, so that the tests can register `test.add`; nothing changes
 * at run time.
 */
declare module './context.ts' {
  interface Api {
    'test.add': (a: number, b?: number) => number
  }
}

test('only the shell page’s own frame is answered', async () => {
  const { ctx, desktop } = testContext()
  answerRequests(ctx)
  const page = ctx.views.shell!.page
  await page.loadFile('/suite/shell/index.html')
  const add = vi.fn((a: unknown, b: unknown) => Number(a) + Number(b ?? 0))
  ctx.api['test.add'] = add
  const call = (...args: unknown[]) => desktop.request(page, 'qf:call', args)

  expect(await call('test.add', [1, 2])).toBe(3)
  await call('test.add', 'no list')
  // Arguments that are not a list are dropped, and the function is called with none.
  expect(add).toHaveBeenLastCalledWith()
  // The first three are found on any plain object through its prototype, so a bare lookup would
  // take them for calls.
  for (const name of ['constructor', '__proto__', 'toString', 'no.such'])
    await expect(call(name, [])).rejects.toThrow(`Unknown: ${name}`)

  // The same address in another view is refused: it is the view that counts as well.
  const other = desktop.createView({}).page
  await other.loadFile('/suite/shell/index.html')
  await expect(desktop.request(other, 'qf:call', ['test.add'])).rejects.toThrow('Not allowed.')
  await expect(desktop.request(page, 'qf:call', ['test.add'], { isMainFrame: false })).rejects.toThrow('Not allowed.')
  await expect(
    desktop.request(page, 'qf:call', ['test.add'], { address: 'https://evil.example/file:' }),
  ).rejects.toThrow('Not allowed.')

  add.mockImplementation(() => {
    throw new Error('Full up.')
  })
  // The caller gets the bare message, while the log also has the name of the call and the kind of
  // error.
  await expect(call('test.add', [])).rejects.toThrow(/^Full up\.$/)
  expect(ctx.logger.last()).toMatchObject({
    source: 'api',
    message: expect.stringMatching(/^test\.add: Error: Full up/),
  })
})

test('events go to a living shell page and nowhere else', () => {
  const { ctx, events } = testContext()
  ctx.send('toast', { text: 'one' })
  // A closed view that is still referred to and a view set to null are separate cases, and neither
  // may throw.
  ctx.views.shell!.close()
  ctx.send('toast', { text: 'two' })
  ctx.views.shell = null
  ctx.send('toast', { text: 'three' })
  expect(events()).toEqual([['toast', { text: 'one' }]])
})

test('a hook runs every module’s part, the earlier ones first, whatever fails', () => {
  const { ctx } = testContext()
  const order: string[] = []
  addHook(ctx, 'onTheme', () => {
    order.push('first')
    throw new Error('no')
  })
  addHook(ctx, 'onTheme', () => {
    order.push('second')
    throw new Error('no')
  })
  // Both parts throw, so this line also shows that no error reaches the caller.
  ctx.onTheme!()
  expect(order).toEqual(['first', 'second'])
})
