import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { extname } from 'node:path'
import type { Readable } from 'node:stream'
import type { SchemeHandler, SchemeRequest } from '../../page-types.ts'

const TYPES: Record<string, string> = {
  '.aac': 'audio/aac',
  '.avif': 'image/avif',
  '.css': 'text/css; charset=utf-8',
  '.flac': 'audio/flac',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.m4a': 'audio/mp4',
  '.m4b': 'audio/mp4',
  '.map': 'application/json',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.ogg': 'audio/ogg',
  '.opus': 'audio/ogg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.txt': 'text/plain; charset=utf-8',
  '.wav': 'audio/wav',
  '.webm': 'audio/webm',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
}

export const typeOf = (file: string) => TYPES[extname(file).toLowerCase()] ?? 'application/octet-stream'

export interface PlainAnswer {
  status: number
  headers: Record<string, string>
  body: Uint8Array | ReadableStream<Uint8Array> | Readable | null
}

/** First and last byte of a "bytes=a-b" line; null: no range that is understood, 'none': one that the file lacks. */
export function parseRange(line: string | undefined, size: number): { from: number; to: number } | 'none' | null {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(line?.trim() ?? '') ?? []
  if (first === undefined || (first === '' && last === '')) return null
  const from = first === '' ? Math.max(0, size - Number(last)) : Number(first)
  const to = first === '' || last === '' ? size - 1 : Math.min(Number(last), size - 1)
  return from > to || from >= size ? 'none' : { from, to }
}

/** A handler's answer with files opened and ranges cut. A missing file answers 404. */
export async function answerScheme(handler: SchemeHandler, request: SchemeRequest): Promise<PlainAnswer> {
  const { status, headers: given = {}, body = null } = await handler(request)
  const headers = Object.fromEntries(Object.entries(given).map(([name, value]) => [name.toLowerCase(), value]))
  const file = body !== null && 'file' in body ? body.file : null
  if (body === null || (file === null && !(body instanceof Uint8Array))) return { status, headers, body: body as null }

  let size: number
  if (file === null) size = (body as Uint8Array).length
  else {
    const found = await stat(file).catch(() => null)
    if (!found?.isFile()) return { status: 404, headers: {}, body: null }
    size = found.size
    headers['content-type'] ??= typeOf(file)
  }
  headers['accept-ranges'] = 'bytes'
  const asked = Object.entries(request.headers).find(([name]) => name.toLowerCase() === 'range')?.[1]
  const range = status === 200 ? parseRange(asked, size) : null
  if (range === 'none') return { status: 416, headers: { 'content-range': `bytes */${size}` }, body: null }
  const { from, to } = range ?? { from: 0, to: size - 1 }
  headers['content-length'] = String(to - from + 1)
  if (range) headers['content-range'] = `bytes ${from}-${to}/${size}`
  const part =
    file === null
      ? (body as Uint8Array).subarray(from, to + 1)
      : size
        ? createReadStream(file, { start: from, end: to })
        : null
  return { status: range ? 206 : status, headers, body: part }
}
