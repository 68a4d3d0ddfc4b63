// The book-keeping of a page's loads: the one that the suite asked for, from asked to arrived or failed, and what the
// page itself is still loading.

import type { LoadOptions, PageEvents } from '../../page-types.ts'
import type { Session } from '../connection.ts'
import type { Events } from '../events.ts'
import { ABORTED, codeOf } from '../net-errors.ts'
import type { Later } from './line.ts'

interface Load {
  address: string
  options: LoadOptions
  /** Known once the engine began. */
  loader: string
  /** Why its form did not arrive. */
  unsent: [code: number, text: string] | null
  settle(error?: Error): void
}

export class LoadError extends Error {
  constructor(
    readonly code: number,
    text: string,
    address: string,
  ) {
    super(`${text} (${code}) loading ${address}`)
  }
}

/** `expect` hears which address the suite is about to ask for, and null once the engine has taken it. */
export function createLoads(events: Events<PageEvents>, later: Later, expect: (address: string | null) => void) {
  let current: Load | null = null
  /** Frames. */
  const loading = new Set<string>()

  function end(load: Load, error?: Error) {
    if (current === load) current = null
    later(() => load.settle(error))
  }

  function fail(code: number, text: string, address: string, isMainFrame: boolean, stays = false) {
    later(() => events.emit('fail-load', { code, text, address, isMainFrame, ...(stays && { stays }) }))
  }

  async function ask(load: Load, open: () => Promise<Session>) {
    const { address, options } = load
    const session = await open()
    if (current !== load) return
    expect(address)
    const answer = await session.send('Page.navigate', { url: address, referrer: options.referrer })
    if (current !== load) return
    expect(null)
    if (answer.errorText) {
      const said = answer.errorText.replace(/^net::/, '')
      const [code, text] = load.unsent ?? [codeOf(said), said]
      if (!answer.isDownload) fail(code, text, address, true, load.unsent !== null)
      end(load, new LoadError(code, text, address))
    } else if (!answer.loaderId) end(load)
  }

  return {
    /** The load that is under way. */
    current: () => current,
    isLoading: () => current !== null || loading.size > 0,
    isFrameLoading: (frame: string) => loading.has(frame),
    fail,

    load(open: () => Promise<Session>, address: string, options: LoadOptions = {}) {
      const replaced = current
      if (replaced) {
        end(replaced, new LoadError(ABORTED, 'ERR_ABORTED', replaced.address))
        fail(ABORTED, 'ERR_ABORTED', replaced.address, true)
      }
      return new Promise<void>((resolve, reject) => {
        const mine: Load = {
          address,
          options,
          loader: '',
          unsent: null,
          settle: error => (error ? reject(error) : resolve()),
        }
        current = mine
        ask(mine, open).catch(error => end(mine, error))
      })
    },

    settle(error?: Error) {
      if (current) end(current, error)
    },

    /** Settles the load when its own document, by the engine's name for it, is the one that shows. */
    arrived(loader: string) {
      if (current && current.loader !== '' && current.loader === loader) end(current)
    },

    /** A frame began to load, or ended. */
    note(frame: string, on: boolean) {
      const before = loading.size > 0
      if (on) loading.add(frame)
      else loading.delete(frame)
      const now = loading.size > 0
      if (before !== now) later(() => events.emit(now ? 'start-loading' : 'stop-loading'))
    },

    forgetFrames: () => loading.clear(),
  }
}

export type Loads = ReturnType<typeof createLoads>
