import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { type Answer, type Ask, readAsk } from '../site/http.ts'

/** A server on this computer that notes every request. */
export async function serve(answer: (ask: Ask) => Answer | Promise<Answer>) {
  const asked: Ask[] = []
  const server = createServer(async (request, response) => {
    try {
      const ask = await readAsk(request, `http://${request.headers.host}`)
      asked.push(ask)
      const { status = 200, headers = {}, body = '' } = await answer(ask)
      response.writeHead(status, headers).end(body)
    } catch (error) {
      response.writeHead(500).end(String(error))
    }
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    asked,
    async close() {
      server.closeAllConnections()
      await new Promise(resolve => server.close(resolve))
    },
  }
}
