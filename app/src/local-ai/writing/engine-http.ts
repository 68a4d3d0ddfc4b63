import { type ClientRequest, request as httpRequest, type IncomingMessage, type RequestOptions } from 'node:http'

export interface EngineRequest {
  method?: string
  headers?: Record<string, string>
  body?: string
  signal?: AbortSignal
}

export interface EngineResponse {
  ok: boolean
  status: number
  /** Fails when the body is not JSON. */
  json(): Promise<unknown>
  text(): Promise<string>
}

function aborted() {
  const error = new Error('The operation was aborted.')
  error.name = 'AbortError'
  return error
}

const closed = () => new Error('The writing engine closed the connection.')

const response = (status: number, body: string): EngineResponse => ({
  ok: status >= 200 && status < 300,
  status,
  json: async () => JSON.parse(body),
  text: async () => body,
})

/**
 * One request, its answer read whole. There is no time limit: the writing engine sends nothing, headers included, until
 * the whole answer is written, and that may take a quarter of an hour.
 */
function exchange(place: RequestOptions, path: string, { method = 'GET', headers, body, signal }: EngineRequest) {
  return new Promise<EngineResponse>((resolve, reject) => {
    if (signal?.aborted) return reject(aborted())
    let request: ClientRequest | null = null
    const stop = () => end(aborted())
    const end = (error: unknown) => {
      signal?.removeEventListener('abort', stop)
      reject(signal?.aborted ? aborted() : error)
      request?.destroy()
    }
    const read = (answer: IncomingMessage) => {
      const chunks: Buffer[] = []
      answer.on('data', (chunk: Buffer) => chunks.push(chunk))
      answer.on('error', () => end(closed()))
      answer.on('close', () => {
        if (!answer.complete) return end(closed())
        signal?.removeEventListener('abort', stop)
        resolve(response(answer.statusCode ?? 0, Buffer.concat(chunks).toString('utf8')))
      })
    }
    const length = body === undefined ? {} : { 'Content-Length': String(Buffer.byteLength(body)) }
    try {
      request = httpRequest({ ...place, path, method, headers: { ...headers, ...length }, agent: false }, read)
    } catch (error) {
      return end(error)
    }
    signal?.addEventListener('abort', stop, { once: true })
    request.on('error', (error: NodeJS.ErrnoException) => end(error.code === 'ECONNRESET' ? closed() : error))
    request.end(body)
  })
}

export const socketFetch = (socketPath: string, path: string, request: EngineRequest = {}) =>
  exchange({ socketPath }, path, request)

export const tcpFetch = (port: number, path: string, request: EngineRequest = {}) =>
  exchange({ host: '127.0.0.1', port }, path, request)
