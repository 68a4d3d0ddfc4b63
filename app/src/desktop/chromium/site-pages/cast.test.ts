import { expect, test, vi } from 'vitest'
import type { Page } from '../../page-types.ts'
import type { Session } from '../connection.ts'
import { createSurface } from './live-surface.ts'
import { createPageTree } from './page-tree.ts'

test('a look that ends while new measures are on their way does not leave the old ones in place', async () => {
  /** As the engine does: the end of a look puts back the width that held at its start. */
  let width = 0
  const held: (() => void)[] = []
  const looks: (() => void)[] = []
  let isSlow = false
  const send = async (method: string, params?: { width: number }) => {
    if (method === 'Page.captureScreenshot') {
      const before = width
      await new Promise<void>(resolve => looks.push(resolve))
      width = before
      return { data: '' }
    }
    if (method !== 'Emulation.setDeviceMetricsOverride') return {}
    width = params?.width ?? 0
    if (isSlow) await new Promise<void>(resolve => held.push(resolve))
    return {}
  }
  const session = { send, tell() {}, on() {} } as unknown as Session
  const surface = createSurface({
    page: { isDestroyed: () => false, on() {} } as unknown as Page,
    log: console.error,
    session: async () => session,
    alwaysAwake: true,
    tellFiles: async () => {},
    tree: createPageTree(
      () => [],
      () => {},
    ),
    isTabbedOut: async () => false,
    offer: async () => {},
    menu() {},
    tellKeys() {},
  })
  surface.resize({ width: 600, height: 400 }, 1)
  surface.show(() => {})
  await expect.poll(() => looks).toHaveLength(1)

  isSlow = true
  surface.resize({ width: 900, height: 400 }, 1)
  await expect.poll(() => held).toHaveLength(1)
  isSlow = false
  looks[0]()
  await new Promise(setImmediate)
  held[0]()
  await vi.waitFor(() => expect(width).toBe(900))
  surface.hide()
})
