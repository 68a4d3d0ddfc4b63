// The studio site's side of the relay: where the calls go, and what a request of the site is.

import { listOf, recordOf, stringOf } from '../../../common/values.ts'
import type { DrawRequest, WritingRequest } from '../../../local-ai/service/types.ts'
import type { SiteReply } from '../../account/account-site.ts'
import type { Json } from '../../core/service-calls.ts'

export const NEXT = '/api/desktop-ai.php?action=next'
export const PROGRESS = '/api/desktop-ai.php?action=progress'
export const GIVE_UP = '/api/desktop-ai.php?action=give_up'
export const AI_ANSWER = '/api/desktop-ai.php?action=answer'
export const ART_ANSWER = '/api/desktop-art.php?action=answer'
export const ART_HELLO = '/api/desktop-art.php?action=hello'

/** For posts that must not hold back the next one. */
export const SHORT_LIMIT_MS = 8_000

/** One call in this install's name. Never rejects: without an answer the status is 0. */
export type Post = (path: string, body: Json, timeoutMs?: number) => Promise<SiteReply>
export type Note = (level: 'info' | 'warn', message: string) => void

export const isTaken = ({ status, isPage }: SiteReply) => status >= 200 && status < 300 && !isPage

export interface SiteRequest {
  /** Goes back to the site as it came. */
  id: unknown
  jobType: string
  payload: Json
}

export function requestIn(answer: Json): SiteRequest | null {
  const { id, job_type, payload } = recordOf(answer.request)
  if (!id && id !== 0) return null
  return { id, jobType: stringOf(job_type), payload: recordOf(payload) }
}

export const isImageJob = ({ jobType, payload }: SiteRequest) => jobType === 'image' || payload.kind === 'image'

const HOUSEKEEPING = /consistency|learn|summar|bible|index|health|analy|embed|digest|recap/i

/** Work that the site starts by itself, and that can wait. */
export const isHousekeeping = (request: SiteRequest) => !isImageJob(request) && HOUSEKEEPING.test(request.jobType)

export const writingIn = (payload: Json): WritingRequest => ({
  ...payload,
  messages: listOf(payload.messages).map(recordOf),
  response_format: recordOf(payload.response_format),
})

export const drawingIn = ({ prompt, negative, aspect, purpose, seed }: Json): DrawRequest => ({
  prompt: stringOf(prompt),
  negative: stringOf(negative),
  aspect: stringOf(aspect),
  purpose: stringOf(purpose),
  ...(typeof seed === 'number' && { seed }),
})
