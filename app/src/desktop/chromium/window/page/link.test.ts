import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, test, vi } from 'vitest'
import { WebSocket, WebSocketServer } from 'ws'
import { connect } from './link.ts'

const POPUP = { type: 'popup', view: 1, items: [] }

afterEach(() => void vi.unstubAllGlobals())

/** Greets whoever connects, then shows them something; answers what it heard. */
async function suite(greeting: string, port = 0) {
  const server = new WebSocketServer({ port, host: '127.0.0.1' })
  await once(server, 'listening')
  const heard: string[] = []
  server.on('connection', socket => {
    socket.on('message', data => heard.push(String(data)))
    for (const said of [greeting, JSON.stringify(POPUP)]) socket.send(said)
  })
  const crash = () => {
    for (const client of server.clients) client.terminate()
    return new Promise(resolve => server.close(resolve))
  }
  return { heard, crash, port: (server.address() as AddressInfo).port }
}

test('after a crash the window obeys the suite that it knows, and nobody who took its port', async () => {
  const first = await suite('a secret')
  vi.stubGlobal('WebSocket', WebSocket)
  vi.stubGlobal('location', { href: `http://127.0.0.1:${first.port}/place/` })
  const events = { open: vi.fn(() => link.send({ type: 'notice', notice: 1, open: false })), message: vi.fn() }
  const lost = vi.fn()
  const link = connect({ ...events, frame: vi.fn(), lost })
  const counts = () => [events.open, events.message].map(({ mock }) => mock.calls.length)
  await vi.waitFor(() => expect([counts(), first.heard.length]).toEqual([[1, 1], 1]))

  await first.crash()
  await vi.waitFor(() => expect(lost).toHaveBeenLastCalledWith(false))
  for (const text of ['ty', 'ped']) link.send({ type: 'input', view: 1, input: { type: 'text', text } })
  const again = await suite('a secret', first.port)
  await vi.waitFor(() => expect([counts(), again.heard.length]).toEqual([[2, 2], 3]), 5_000)
  expect(again.heard.flatMap(said => JSON.parse(said).input?.text ?? [])).toEqual(['ty', 'ped'])

  await again.crash()
  const thief = await suite('another', first.port)
  await vi.waitFor(() => expect(lost).toHaveBeenLastCalledWith(true), 5_000)
  link.send({ type: 'notice', notice: 1, open: true })
  expect([counts(), thief.heard]).toEqual([[2, 2], []])
  await thief.crash()
})
