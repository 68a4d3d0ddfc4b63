import { isId, isRecord } from './project-files.ts'
import { isChapter } from './project-read.ts'
import type { Chapter, Snapshot } from './records.ts'

export const isSnapshot = (value: unknown): value is Snapshot =>
  isRecord(value) &&
  isRecord(value.project) &&
  Array.isArray(value.project.chapters) &&
  isRecord(value.chapters) &&
  Object.entries(value.chapters).every(([cid, chapter]) => isId(cid) && isChapter(chapter))

/** Makes an object hold exactly what another holds, so that everyone who has it sees the change. */
export function become<T extends object>(target: T, source: T) {
  for (const key of Object.keys(target)) if (!Object.hasOwn(source, key)) Reflect.deleteProperty(target, key)
  return Object.assign(target, source)
}

/** Turns a chapter into what it was, but for the takes recorded since. */
export function restoreChapter(now: Chapter, was: Chapter) {
  const current = new Map([...(now.gone ?? []), ...now.lines].map(line => [line.id, line]))
  const lines = was.lines.map(line => {
    const held = current.get(line.id)
    if (!held) return line
    current.delete(line.id)
    const since = new Map(held.takes.map(take => [take.n, take]))
    const takes = line.takes.map(take => {
      const same = since.get(take.n)
      since.delete(take.n)
      // Recorded anew under an old number: the file holds the new recording.
      return same && same.at !== take.at ? same : take
    })
    return become(held, { ...line, takes: [...takes, ...since.values()] })
  })
  const gone = [...current.values()].filter(line => line.takes.length)
  return become(now, { ...was, lines, gone })
}
