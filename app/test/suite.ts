import { EventEmitter } from 'node:events'
import { startSuite } from '../src/main/main.ts'
import { testDesktop } from './desktop.ts'

/** The suite's main process on the recording desktop, started as on a person's computer. */
export async function testSuite(desktop = testDesktop()) {
  const own = new EventEmitter()
  const ctx = (await startSuite(desktop, own))!
  const shell = () => desktop.pages.all().find(page => page === ctx.views.shell?.page)!
  return {
    ctx,
    desktop,
    /** The process, as far as it tells of failures. */
    own,
    window: () => desktop.windows[0]!,
    /** The window's views by name, as the recording desktop made them. */
    page: (name: 'shell' | 'write' | 'manga' | 'audio') =>
      desktop.pages.all().find(page => page === ctx.views[name]?.page)!,
    /** What the shell page was told, as [channel, payload]. */
    events: () => shell().sent.map(({ args: [message] }) => Object.values(message as object)),
    /** What the shell page asks. */
    ask: (method: string, ...args: unknown[]) => desktop.request(shell(), 'qf:call', [method, args]),
  }
}

export type TestSuite = Awaited<ReturnType<typeof testSuite>>
