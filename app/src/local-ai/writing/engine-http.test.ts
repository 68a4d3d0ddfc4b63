import { once } from 'node:events'
import { createServer, type RequestListener } from 'node:http'
import { type AddressInfo, Socket } from 'node:net'
import { afterEach, expect, test, vi } from 'vitest'
import { tcpFetch } from './engine-http.ts'

let close = () => {}
afterEach(() => {
  close()
  vi.restoreAllMocks()
})

async function serve(answer: RequestListener) {
  const server = createServer(answer).listen(0, '127.0.0.1')
  close = () => {
    server.close()
    server.closeAllConnections()
  }
  await once(server, 'listening')
  return (server.address() as AddressInfo).port
}

test('a request waits for its answer without any time limit', async () => {
  const limits = vi.spyOn(Socket.prototype, 'setTimeout')
  const port = await serve(async (request, answer) => {
    const chunks: Buffer[] = []
    for await (const chunk of request) chunks.push(chunk)
    answer.writeHead(201).end(`${request.method} ${request.headers['content-length']} ${Buffer.concat(chunks)}`)
  })
  const answer = await tcpFetch(port, '/x', { method: 'POST', body: 'Käse' })
  expect([answer.ok, answer.status, await answer.text()]).toEqual([true, 201, 'POST 5 Käse'])
  await expect(answer.json()).rejects.toThrow()
  expect(limits.mock.calls.filter(([ms]) => ms > 0)).toEqual([])
})

test('a connection that closes early, and a request that is stopped', async () => {
  const asked: string[] = []
  const port = await serve((request, answer) => {
    asked.push(request.url!)
    if (request.url === '/half')
      answer.writeHead(200, { 'content-length': '100' }).write('half', () => answer.destroy())
    if (request.url === '/none') request.socket.destroy()
  })
  await expect(tcpFetch(port, '/half')).rejects.toThrow('The writing engine closed the connection.')
  await expect(tcpFetch(port, '/none')).rejects.toThrow('The writing engine closed the connection.')
  const stop = new AbortController()
  const silent = tcpFetch(port, '/silent', { signal: stop.signal })
  await vi.waitFor(() => expect(asked).toContain('/silent'))
  stop.abort()
  const aborted = { name: 'AbortError', message: 'The operation was aborted.' }
  await expect(silent).rejects.toMatchObject(aborted)
  await expect(tcpFetch(port, '/late', { signal: stop.signal })).rejects.toMatchObject(aborted)
  expect(asked).not.toContain('/late')
  close()
  await expect(tcpFetch(port, '/gone')).rejects.toMatchObject({ code: 'ECONNREFUSED' })
})
