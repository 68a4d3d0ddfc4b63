import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'

const TRIES = 20

function listen(server: Server, port: number, address: string) {
  return new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, address, resolve)
  })
}

function end(server: Server) {
  server.closeAllConnections()
  return new Promise(resolve => server.close(resolve))
}

/**
 * Listens at one free port on both loopback addresses. Browsers try either for a name under `localhost`: whoever held the
 * other one would be sent the window's key.
 */
export async function listenOnLoopback(setUp: (server: Server) => void) {
  for (let count = 1; ; count++) {
    const servers = [createServer(), createServer()]
    for (const server of servers) setUp(server)
    const close = () => Promise.all(servers.map(end))
    await listen(servers[0], 0, '127.0.0.1')
    const { port } = servers[0].address() as AddressInfo
    const failure = await listen(servers[1], port, '::1').catch((error: NodeJS.ErrnoException) => error)
    // Any other failure means that this computer has no such address.
    if (failure?.code !== 'EADDRINUSE') return { port, close }
    await close()
    if (count === TRIES) throw failure
  }
}
