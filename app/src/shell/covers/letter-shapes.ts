// Letter outlines for the page, asked of the main process once for each line and kept.

import type { GlyphShape, ShapeRequest } from '../../main/covers/glyphs.ts'

/** Answers as the request `covers.shape` does. */
export type AskShapes = (requests: ShapeRequest[]) => Promise<unknown>

const BATCH = 150
const MOST = 4000
const DROPPED = 1000

const isShape = (value: unknown): value is GlyphShape =>
  typeof value === 'object' && value !== null && 'glyphs' in value && Array.isArray(value.glyphs)

export function letterShapes(ask: AskShapes) {
  const known = new Map<string, GlyphShape>()

  /** Null when the call failed or was answered without shapes. */
  async function answerTo(requests: ShapeRequest[]): Promise<unknown[] | null> {
    try {
      const answer = Object(await ask(requests)) as { ok?: unknown; shapes?: unknown }
      return answer.ok === true && Array.isArray(answer.shapes) ? answer.shapes : null
    } catch {
      return null
    }
  }

  /** The outlines by key. `complete` is false when some couldn't be had, which may be otherwise the next time. */
  return async function shapesFor(needed: (ShapeRequest & { key: string })[]) {
    const shapes = new Map<string, GlyphShape>()
    const missing = needed.filter(({ key }) => {
      const shape = known.get(key)
      if (shape) shapes.set(key, shape)
      return !shape
    })
    let complete = true
    for (let i = 0; i < missing.length; i += BATCH) {
      const batch = missing.slice(i, i + BATCH)
      const requests = batch.map(({ key, ...request }) => request)
      const answer = (await answerTo(requests)) ?? (await answerTo(requests)) ?? []
      batch.forEach(({ key }, n) => {
        const shape = answer[n]
        if (!isShape(shape)) complete = false
        else {
          shapes.set(key, shape)
          known.set(key, shape)
        }
      })
    }
    if (known.size > MOST) for (const key of [...known.keys()].slice(0, DROPPED)) known.delete(key)
    return { shapes, complete }
  }
}
