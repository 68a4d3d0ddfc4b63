// A book as the account library keeps it: its text, cast and settings, without any recording. On the wire it is JSON,
// compressed, in Base64.

import { mkdirSync, rmSync } from 'node:fs'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import { thread } from '../../../common/thread.ts'
import { recordOf } from '../../../common/values.ts'
import { Project } from '../../book/project/project.ts'
import type { Chapter, Line, ProjectRecord } from '../../book/project/records.ts'
import type { Jobs } from './copy.worker.ts'
import { APP, sharedOf } from './copy-form.ts'

const reader = thread<Jobs>('audio/host/library/copy.worker.ts')

export interface BookCopy {
  record: ProjectRecord
  chapters: Chapter[]
}

const lineCopy = ({ id, refs, voice, text, kind, style, notes, locked, textOverride }: Line) => ({
  id,
  refs,
  voice,
  text,
  kind,
  style: style ?? {},
  notes: notes ?? '',
  locked: !!locked,
  ...(textOverride && { say: textOverride }),
})

function chapterCopy({
  id,
  title,
  paragraphs,
  taken,
  scenes = [],
  attribution = {},
  manual = {},
  unsure = [],
  lines,
}: Chapter) {
  return { id, title, paragraphs, taken, scenes, attribution, manual, unsure, lines: lines.map(lineCopy) }
}

/**
 * The record is taken at once and the chapters one a turn, so that a long book holds nothing up. An edit in between is
 * followed by a save of its own.
 */
export async function packBook(project: Project) {
  const line = JSON.stringify(recordOf(project.data.library).line ?? [])
  const head = `{"app":"${APP}","v":1,"line":${line},"project":${JSON.stringify(sharedOf(project.data))},"chapters":[`
  const chapters: Buffer[] = []
  for (const { id } of [...project.data.chapters]) {
    await nextTurn()
    if (!project.data.chapters.some(entry => entry.id === id)) continue
    chapters.push(Buffer.from((chapters.length ? ',' : '') + JSON.stringify(chapterCopy(project.chapter(id)))))
  }
  const packed = await promisify(gzip)(Buffer.concat([Buffer.from(head), ...chapters, Buffer.from(']}')]))
  return packed.toString('base64')
}

/** See `copyAside`. */
export const setAside = (asked: Parameters<Jobs['aside']>[0]) => reader.run('aside', asked)

/** `key` is what the library knows the book by. */
export async function unpackBook(data: unknown, key: string): Promise<BookCopy> {
  const { record, chapters: texts } = await reader.run('read', { data, key })
  const chapters: Chapter[] = []
  for (const text of texts) {
    chapters.push(JSON.parse(text))
    await nextTurn()
  }
  return { record, chapters }
}

/** Into a folder that is not there yet. `project.json` comes last: until then no list shows the book. */
export async function writeBook(dir: string, { record, chapters }: BookCopy) {
  mkdirSync(dir)
  try {
    const project = new Project(dir, record)
    for (const chapter of chapters) {
      // A copy doesn't say which version cut its lines.
      project.bringUpToDate(chapter)
      project.saveChapter(chapter)
      await nextTurn()
    }
    project.save()
  } catch (error) {
    rmSync(dir, { recursive: true, force: true })
    throw error
  }
}
