import { isNewer, savedByNewer } from '../../../common/files/form-version.ts'
import { openJson } from '../../../common/files/json-file.ts'
import { isRecord } from '../../../common/values.ts'
import { keepGone } from './gone-lines.ts'
import { chooseFitting } from './line-sound.ts'
import { isId } from './project-files.ts'
import { isChapter, wholeRecord } from './project-read.ts'
import type { Chapter, ProjectRecord } from './records.ts'

const areChapters = (value: unknown): value is Record<string, Chapter> =>
  isRecord(value) && Object.entries(value).every(([cid, chapter]) => isId(cid) && isChapter(chapter))

/** A kept state with every chapter that its book lists; null when the file is gone or broken. */
export function readSnapshot(file: string) {
  const saved = openJson(file, 'This snapshot was')
  if (!isRecord(saved) || !isRecord(saved.project) || !areChapters(saved.chapters)) return null
  // Brought back, it would make a newer book of this one.
  if (isNewer(saved.project)) throw savedByNewer('This snapshot was')
  const project = wholeRecord(saved.project as Partial<ProjectRecord>)
  const { chapters } = saved
  return project?.chapters.every(({ id }) => Object.hasOwn(chapters, id)) ? { project, chapters } : null
}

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
    // A sentence that was not recorded then has no choice to go back to: it keeps the one made since.
    const take = line.takes.length ? line.take : held.take
    become(held, { ...line, takes: [...takes, ...since.values()], take })
    // It was to record then, and has been recorded just so since.
    if (!line.takes.some(({ fp }) => fp === line.fp)) chooseFitting(held, line.fp ?? '')
    return held
  })
  become(now, { ...was, lines })
  keepGone(now, [...current.values()])
  return now
}
