/*
 * Checks in which order a surface sends new measures and presses while a screenshot is under way.
 * A fake session keeps each screenshot open until the test ends it, and notes the width in force
 * at each press. `lookedAt` brings a surface into that state, then resizes it and presses. The
 * tests differ in when they let the look end.
 */
import { expect, test } from 'vitest'
import type { Page } from '../../page-types.ts'
import type { Session } from '../connection.ts'
import { createSurface } from './live-surface.ts'
import { createPageTree } from './page-tree.ts'

/** A shown page that is just being looked at. As in the engine, the end of a look puts back the width it began with. */
async function lookedAt() {
  let width = 0
  const looks: (() => void)[] = []
  const presses: number[] = []
  const send = async (method: string, params?: { width: number }) => {
    if (method === 'Emulation.setDeviceMetricsOverride') width = params?.width ?? 0
    if (method === 'Input.dispatchMouseEvent') presses.push(width)
    if (method !== 'Page.captureScreenshot') return {}
    // The width is remembered when the look begins and restored when it ends, so measures set in
    // between are lost unless they are sent again.
    const before = width
    await new Promise<void>(resolve => looks.push(resolve))
    width = before
    return { data: '' }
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
    tellKeys: async () => {},
  })
  surface.resize({ width: 600, height: 400 }, 1)
  surface.show(() => {})
  // The resize and the press below must fall into an open look, so this waits until one has begun.
  await expect.poll(() => looks).toHaveLength(1)
  surface.resize({ width: 900, height: 400 }, 1)
  surface.input({ type: 'mouse', action: 'down', x: 1, y: 1, button: 0, buttons: 1, clicks: 1, modifiers: 0 })
  return { surface, presses, endLook: looks[0], width: () => width }
}

test('new measures wait for a look that is under way, and a press for the new measures', async () => {
  const { surface, presses, endLook } = await lookedAt()
  // Gives the surface a turn in which it could wrongly go ahead: measures set now would be undone
  // by `endLook`.
  await new Promise(setImmediate)
  endLook()
  await expect.poll(() => presses).toEqual([900])
  surface.hide()
})

test('a look that hangs holds up nothing, and leaves no old measures in place when it ends after all', async () => {
  const { surface, presses, endLook, width } = await lookedAt()
  // The look is still open here, so the press can only arrive if the surface stops waiting for it.
  await expect.poll(() => presses).toEqual([900])
  endLook()
  await new Promise(setImmediate)
  // The end of the look has put the old width back, so 900 shows that the measures were sent once
  // more.
  await expect.poll(width).toBe(900)
  surface.hide()
})
