import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

/** How one request goes wrong; what isn't said goes well. */
export interface Trouble {
  status?: number
  /** Sends the whole file, whatever part was asked for. */
  noRanges?: boolean
  /** The connection breaks after so many bytes. */
  cutAfter?: number
  /** Nothing more comes after so many bytes, on a connection that stays open. */
  silentAfter?: number
  /** Bytes sent at once, with a pause before each. */
  drip?: { bytes: number; ms: number }
  /** Sent after the file's end. */
  surplus?: number
  /** No answer at all. */
  mute?: boolean
  /** All is well, says a page in the file's place, as a network sends it that wants a sign-in first. */
  page?: string
}

async function drip(answer: ServerResponse, bytes: Buffer, { bytes: size, ms }: NonNullable<Trouble['drip']>) {
  for (let at = 0; at < bytes.length && !answer.destroyed; at += size) {
    await new Promise(resolve => setTimeout(resolve, ms))
    answer.write(bytes.subarray(at, at + size))
  }
  answer.end()
}

/**
 * Stands in for the model hub: serves files with ranges, each behind one redirect as the real one does, and goes wrong
 * as `troubles` says, one for each request in turn.
 */
export async function modelHub(files: ReadonlyMap<string, Buffer>, troubles: Trouble[] = []) {
  const requests: { file: string; range: string }[] = []
  const server = createServer((request, answer) => {
    const [, where, file = ''] = /^\/(\w+)\/(.*)$/.exec(request.url ?? '') ?? []
    const whole = files.get(decodeURIComponent(file))
    if (where === 'files') return void answer.writeHead(302, { location: `/store/${file}` }).end()
    requests.push({ file, range: request.headers.range ?? '' })
    const trouble = troubles.shift() ?? {}
    if (trouble.mute) return
    if (trouble.page) return void answer.writeHead(200, { 'content-type': 'text/html' }).end(trouble.page)
    if (trouble.status || !whole) return void answer.writeHead(trouble.status ?? 404).end('no')
    const from = trouble.noRanges ? 0 : Number(/^bytes=(\d+)-$/.exec(request.headers.range ?? '')?.[1] ?? 0)
    const body = Buffer.concat([whole.subarray(from), Buffer.alloc(trouble.surplus ?? 0)])
    answer.writeHead(from ? 206 : 200, { 'content-length': body.length })
    const sent = trouble.cutAfter ?? trouble.silentAfter
    if (trouble.drip) return void drip(answer, body, trouble.drip)
    if (sent === undefined) return void answer.end(body)
    answer.write(body.subarray(0, sent), () => {
      if (trouble.cutAfter !== undefined) answer.destroy()
    })
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  return {
    url: `http://127.0.0.1:${port}/files`,
    requests,
    troubles,
    close: () => {
      server.closeAllConnections()
      server.close()
    },
  }
}
