import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import { WebSocket, WebSocketServer } from 'ws'
import { outbox } from './outbox.ts'

test('long texts arrive whole, and nothing overtakes them', async () => {
  const faces = '😀'.repeat(300_000)
  const parcels = ['first', faces, new Uint8Array([1, 2]), `a${faces}`, 'last']
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0 })
  server.on('connection', socket => parcels.forEach(outbox(socket)))
  await once(server, 'listening')
  const client = new WebSocket(`ws://127.0.0.1:${(server.address() as AddressInfo).port}`)
  onTestFinished(() => {
    client.close()
    server.close()
  })

  const arrived: unknown[] = []
  client.on('message', (data: Buffer, isBinary) => arrived.push(isBinary ? new Uint8Array(data) : data.toString()))
  await vi.waitFor(() => expect(arrived.length).toBe(parcels.length), 20_000)
  expect(arrived).toEqual(parcels)
})
