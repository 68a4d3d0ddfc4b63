import { join } from 'node:path'
import { isRecord, readJson } from './project-files.ts'
import { type Chapter, DEFAULT_SETTINGS, type ProjectRecord, type Settings } from './records.ts'

/** Settings with the defaults for what they lack. */
export function completed(stored: Partial<Settings> | undefined): Settings {
  const defaults = structuredClone(DEFAULT_SETTINGS)
  return {
    ...defaults,
    ...stored,
    voices: { ...defaults.voices, ...stored?.voices },
    pauses: { ...defaults.pauses, ...stored?.pauses },
  }
}

export function readProject(dir: string) {
  const record = readJson(join(dir, 'project.json'), null)
  return isRecord(record) ? (record as Partial<ProjectRecord>) : null
}

export const isChapter = (value: unknown): value is Chapter =>
  isRecord(value) && Array.isArray(value.paragraphs) && Array.isArray(value.lines)

export function readChapter(file: string, id: string) {
  const chapter = readJson(file, null)
  return isChapter(chapter) ? Object.assign(chapter, { id }) : null
}

/** One row of the Library. */
export const rowOf = (book: Partial<ProjectRecord>) => ({
  id: book.id ?? '',
  title: book.title ?? '',
  author: book.author ?? '',
  updated: book.updated ?? 0,
  chapters: book.chapters?.length ?? 0,
  cover: book.cover ?? null,
  fromBook: book.source?.kind === 'xandrel-text' && book.source.id ? String(book.source.id) : '',
  listenUrl: String(book.library?.shareUrl ?? ''),
  engine: book.settings?.engine ?? null,
  series: book.series ?? '',
  seriesNumber: book.seriesNumber ?? '',
  narrator: book.settings?.voices?.narrator ?? null,
  progress: book.progress ?? null,
  libraryPid: book.library?.pid || book.id || '',
  savedAt: book.library?.savedAt ?? 0,
})
