/*
 * Runs the listener on a real loopback port and talks to it with `fetch`, checking both what the
 * browser receives and how `done` settles. Its `start` helper supplies the redeem callback and a
 * well-formed request. That request gets 404 until `setRid` has stored a matching id, so tests
 * that expect a redirect call `setRid` first.
 */
import { expect, test, vi } from 'vitest'
import { listen } from './signin-listener.ts'

const RID = '0123456789abcdef01234567'
const GRANT = 'ab'.repeat(32)

async function start(redeem = async () => true, timeoutMs?: number) {
  const listener = await listen({ redeem, doneUrl: ok => `https://site.example/?done=${ok}`, timeoutMs })
  // With `manual`, the 302 itself can be inspected; otherwise `fetch` would follow it to the done
  // page.
  const ask = (path: string, method = 'GET') =>
    fetch(`http://127.0.0.1:${listener.port}${path}`, { method, redirect: 'manual' })
  // The grant goes out in upper case, and the listener lowercases it before redeeming.
  return { ...listener, ask, good: () => ask(`/xt-signin?r=${RID}&grant=${GRANT.toUpperCase()}`) }
}

test('answers one good request and nothing else', async () => {
  const redeem = vi.fn(async () => true)
  const listener = await start(redeem)
  expect((await listener.good()).status).toBe(404)
  // Ids aren't case-folded: this one fails the pattern and is ignored, so no id is set yet.
  listener.setRid(RID.toUpperCase())
  expect((await listener.good()).status).toBe(404)
  listener.setRid(RID)
  const wrong = [
    `/xt-signin/?r=${RID}&grant=${GRANT}`,
    `/?r=${RID}&grant=${GRANT}`,
    `/xt-signin?r=${RID}&grant=${GRANT.slice(1)}`,
    `/xt-signin?r=${RID}&grant=${GRANT}a`,
    `/xt-signin?r=${RID}&grant=${GRANT.replace('a', 'g')}`,
    `/xt-signin?r=${RID.replace('0', '1')}&grant=${GRANT}`,
  ]
  for (const path of wrong) expect((await listener.ask(path)).status).toBe(404)
  expect((await listener.ask(`/xt-signin?r=${RID}&grant=${GRANT}`, 'POST')).status).toBe(404)
  expect(redeem).not.toHaveBeenCalled()

  // Whichever request comes first marks the listener busy before redeeming, so the other gets 404.
  // Either may win, hence the sort.
  const [one, two] = await Promise.all([listener.good(), listener.good()])
  expect([one.status, two.status].sort()).toEqual([302, 404])
  const answer = one.status === 302 ? one : two
  expect(answer.headers.get('location')).toBe('https://site.example/?done=true')
  expect(redeem.mock.calls).toEqual([[GRANT]])
  expect(await listener.done).toEqual({ ok: true, grant: GRANT })
  // The server lingers 200 ms after the end, still answering 404, so the refusal has to be polled
  // for.
  await vi.waitFor(() => expect(listener.good()).rejects.toThrow(), 5_000)
})

test('nobody outside this computer can reach it', async () => {
  const { port, close } = await start()
  // Whoever listens on every address has this one too.
  await expect(fetch(`http://127.0.0.2:${port}/`)).rejects.toThrow()
  close()
})

test('a refused grant ends the wait at once', async () => {
  // A redeem that rejects counts the same as one that answers false.
  for (const redeem of [async () => false, () => Promise.reject(new Error('no'))]) {
    const listener = await start(redeem)
    listener.setRid(RID)
    expect((await listener.good()).headers.get('location')).toBe('https://site.example/?done=false')
    expect(await listener.done).toEqual({ ok: false, failed: true })
  }
})

test('ends by itself, or when called off', async () => {
  expect(await (await start(undefined, 20)).done).toEqual({ ok: false, expired: true })
  const listener = await start()
  listener.close()
  // The second close finds the listener ended and changes nothing.
  listener.close()
  expect(await listener.done).toEqual({ ok: false, cancelled: true })
})
