// Keeps the site waiting while one request is served, and learns from its answers whether it still wants it.

import { clamp } from '../../../common/values.ts'
import type { Reading } from '../../../local-ai/service/types.ts'
import type { Json } from '../../core/service-calls.ts'
import { type Post, PROGRESS, SHORT_LIMIT_MS } from './site.ts'

export const PROGRESS_MS = 2_500
const READING_MS = 10_000
const HEARTBEAT_MS = 20_000

function readingOf(reading: Reading) {
  if ('loading' in reading) return { reading: 0, phase: 'loading' }
  if ('thinking' in reading) return { reading: 100, phase: 'thinking' }
  const share = ((reading.processed || 0) * 100) / Math.max(1, reading.total || 0)
  return { reading: clamp(Math.floor(share), 0, 100), phase: 'reading' }
}

export function progressOf(post: Post, id: unknown, onUnwanted: () => void) {
  let out: Promise<void> | null = null
  let sentAt = Number.NEGATIVE_INFINITY
  let readingSentAt = Number.NEGATIVE_INFINITY
  /** How far it is before the first words. */
  let held: Json = {}

  function sendNow(body: Json) {
    sentAt = performance.now()
    out = post(PROGRESS, { id, ...body }, SHORT_LIMIT_MS).then(({ json }) => {
      out = null
      if (json?.wanted === false) onUnwanted()
    })
  }

  function send(body: Json) {
    if (!out && performance.now() - sentAt >= PROGRESS_MS) sendNow(body)
  }

  const beat = () => send(held)
  const heart = setInterval(beat, HEARTBEAT_MS).unref()

  return {
    beat,
    /** The whole answer so far. */
    text(text: string) {
      if (!text) return
      held = {}
      send({ text })
    },
    reading(reading: Reading) {
      held = readingOf(reading)
      if (out || performance.now() - readingSentAt < READING_MS) return
      readingSentAt = performance.now()
      sendNow(held)
    },
    /** Waited for before the answer goes, which no late progress may overtake. */
    sent: () => out,
    end: () => clearInterval(heart),
  }
}
