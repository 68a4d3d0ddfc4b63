// Asking the window's server as any program on this computer could. Only browsers know where its names lead.

import { type IncomingHttpHeaders, request } from 'node:http'
import { WebSocket } from 'ws'

type Headers = Record<string, string>

/** The path goes out exactly as it is written. */
export function ask(address: string, headers: Headers = {}, method = 'GET') {
  const { host, port, origin } = new URL(address)
  const options = { host: '127.0.0.1', port, path: address.slice(origin.length), method, headers: { host, ...headers } }
  return new Promise<{ status: number; headers: IncomingHttpHeaders; text: string }>((resolve, reject) => {
    const sent = request(options, answer => {
      let text = ''
      answer.on('data', chunk => (text += chunk))
      answer.on('end', () => resolve({ status: answer.statusCode ?? 0, headers: answer.headers, text }))
    })
    sent.on('error', reject)
    sent.end()
  })
}

/** The first thing said on a connection, or why there is none. */
export function knock(address: string, headers: Headers) {
  const { host, port, pathname } = new URL(address)
  return new Promise<string>(resolve => {
    const socket = new WebSocket(`ws://127.0.0.1:${port}${pathname}`, { headers: { host, ...headers } })
    socket.on('message', data => {
      resolve(String(data))
      socket.terminate()
    })
    socket.on('error', error => resolve(error.message))
  })
}
