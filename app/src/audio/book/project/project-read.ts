import { basename, join } from 'node:path'
import { ANY, isNewer } from '../../../common/files/form-version.ts'
import { openJson, readJson } from '../../../common/files/json-file.ts'
import { isRecord, stringOf } from '../../../common/values.ts'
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

const recordFile = (dir: string) => join(dir, 'project.json')
const asProject = (stored: unknown) => (isRecord(stored) ? (stored as Partial<ProjectRecord>) : null)

export const readProject = (dir: string) => asProject(readJson(recordFile(dir)))

/** The same for whoever opens the book: throws the sentence about one that a newer suite has saved. */
export const openProject = (dir: string) => asProject(openJson(recordFile(dir), 'This audiobook was'))

/** A stored record as the project works with it; null when it is none. */
export function wholeRecord(stored: Partial<ProjectRecord> | null): ProjectRecord | null {
  if (!stored || !Array.isArray(stored.chapters) || !stored.chapters.every(isRecord)) return null
  const records = <T>(list: T[] | undefined) => (Array.isArray(list) ? list.filter(isRecord) : []) as T[]
  return {
    ...stored,
    settings: completed(isRecord(stored.settings) ? stored.settings : {}),
    cast: records(stored.cast),
    pronounce: records(stored.pronounce),
    snapshots: records(stored.snapshots),
  } as ProjectRecord
}

const isLine = (value: unknown) =>
  isRecord(value) && typeof value.text === 'string' && Array.isArray(value.takes) && value.takes.every(isRecord)

export const isChapter = (value: unknown): value is Chapter =>
  isRecord(value) &&
  Array.isArray(value.paragraphs) &&
  value.paragraphs.every(text => typeof text === 'string') &&
  Array.isArray(value.lines) &&
  value.lines.every(isLine)

export function readChapter(file: string, id: string) {
  const chapter = openJson(file, 'This chapter was')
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
  translated: book.source?.kind === 'translation',
  listenUrl: String(book.library?.shareUrl ?? ''),
  engine: book.settings?.engine ?? null,
  series: book.series ?? '',
  seriesNumber: book.seriesNumber ?? '',
  narrator: book.settings?.voices?.narrator ?? null,
  progress: book.progress ?? null,
  libraryPid: book.library?.pid || book.id || '',
  savedAt: book.library?.savedAt ?? 0,
})

/** Of a book that a newer suite has saved, the row only has what names it, and says so. */
export function listedIn(dir: string): (ReturnType<typeof rowOf> & { newer?: true }) | null {
  const stored = readJson(recordFile(dir), null, ANY)
  const book = asProject(stored)
  if (!book || !isNewer(stored)) return book && rowOf(book)
  const { title, author, updated, source, cover } = book
  const named = { title: stringOf(title) || 'Untitled', author: stringOf(author), cover: stringOf(cover) || null }
  return { ...rowOf({ ...named, id: basename(dir), updated: Number(updated) || 0, source }), newer: true }
}
