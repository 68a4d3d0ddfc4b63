// `qf-media:` gives the shell page pictures of the studio site, which it has no cookies for, and narrator clips.

import { readFile } from 'node:fs/promises'
import type { SchemeAnswer, SchemeRequest } from '../../desktop/types.ts'
import { isSite, studioUrl } from '../core/link-policy.ts'

const PICTURES = /^image\/(png|jpeg|webp|gif|avif)\s*(;|$)/i

export interface MediaSources {
  /** Through the account's site session. */
  fetchPicture(address: string): Promise<Response>
  /** The file of one of the suite's own clips; null when it is none. */
  sample(path: string): string | null
}

const refused = (status: number): SchemeAnswer => ({ status, body: null })

async function clip(path: string, { sample }: MediaSources): Promise<SchemeAnswer> {
  const file = sample(path)
  if (!file) return refused(404)
  const body = await readFile(file)
  const headers = {
    'Content-Type': file.endsWith('.wav') ? 'audio/wav' : 'audio/mp4',
    'Content-Length': String(body.length),
    'Cache-Control': 'private, max-age=3600',
  }
  return { status: 200, headers, body }
}

async function thumb(address: string, { fetchPicture }: MediaSources): Promise<SchemeAnswer> {
  if (!isSite(studioUrl(address))) return refused(403)
  const answer = await fetchPicture(address)
  const type = answer.headers.get('content-type') ?? ''
  if (!answer.ok || !PICTURES.test(type)) {
    await answer.body?.cancel()
    return refused(404)
  }
  return {
    status: 200,
    headers: { 'Content-Type': type, 'Cache-Control': 'private, max-age=600' },
    body: answer.body,
  }
}

export async function answerMedia({ method, address }: SchemeRequest, sources: MediaSources): Promise<SchemeAnswer> {
  try {
    const { hostname, pathname, searchParams } = new URL(address)
    if (method !== 'GET') return refused(404)
    if (hostname === 'sample')
      return await clip(pathname.slice(1).split('/').map(decodeURIComponent).join('/'), sources)
    return hostname === 'thumb' ? await thumb(searchParams.get('u') ?? '', sources) : refused(404)
  } catch {
    return refused(502)
  }
}
