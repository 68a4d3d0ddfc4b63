// A book as the account library keeps it: its text, cast and settings, without any recording. On the wire it is JSON,
// compressed, in Base64.

import { mkdirSync, rmSync } from 'node:fs'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { promisify } from 'node:util'
import { gunzip, gzip } from 'node:zlib'
import { PersonError } from '../../../common/errors.ts'
import { isRecord, listOf, recordOf, stringOf } from '../../../common/values.ts'
import { Project } from '../../book/project/project.ts'
import { isId } from '../../book/project/project-files.ts'
import { wholeRecord } from '../../book/project/project-read.ts'
import type { Chapter, Line, ProjectRecord } from '../../book/project/records.ts'

const APP = 'xandrel-audio'

/** Everything else of a project stays on its computer. */
const SHARED = [
  'version',
  'id',
  'title',
  'author',
  'narratorCredit',
  'created',
  'updated',
  'source',
  'settings',
  'cast',
  'pronounce',
  'credits',
  'description',
  'year',
] as const

/** Ten times a very long book. */
const LARGEST_COPY = 256 * 1024 * 1024

export interface BookCopy {
  record: ProjectRecord
  chapters: Chapter[]
}

const unreadable = () => new PersonError('That book couldn’t be read.')

const sharedOf = (record: Partial<Record<(typeof SHARED)[number], unknown>>) =>
  Object.fromEntries(SHARED.filter(name => record[name] !== undefined).map(name => [name, record[name]]))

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
  scenes = [],
  attribution = {},
  manual = {},
  unsure = [],
  lines,
}: Chapter) {
  return { id, title, paragraphs, scenes, attribution, manual, unsure, lines: lines.map(lineCopy) }
}

/**
 * The record is taken at once and the chapters one a turn, so that a long book holds nothing up. An edit in between is
 * followed by a save of its own.
 */
export async function packBook(project: Project) {
  const head = `{"app":"${APP}","v":1,"project":${JSON.stringify(sharedOf(project.data))},"chapters":[`
  const chapters: Buffer[] = []
  for (const { id } of [...project.data.chapters]) {
    await nextTurn()
    if (!project.data.chapters.some(entry => entry.id === id)) continue
    chapters.push(Buffer.from((chapters.length ? ',' : '') + JSON.stringify(chapterCopy(project.chapter(id)))))
  }
  const packed = await promisify(gzip)(Buffer.concat([Buffer.from(head), ...chapters, Buffer.from(']}')]))
  return packed.toString('base64')
}

const isText = (value: unknown) => typeof value === 'string'
const isPlace = (value: unknown): value is number => Number.isInteger(value) && Number(value) >= 0

/** Ids name files, so one that could lead elsewhere spoils the whole copy. */
function idOf(id: unknown) {
  if (!isId(id)) throw unreadable()
  return id
}

function lineOf(copy: unknown): Line {
  const { id, refs, voice, text, kind, style, notes, locked, say } = recordOf(copy)
  return {
    id: idOf(id),
    refs: listOf(refs)
      .map(recordOf)
      .flatMap(({ para, seg }) => (isPlace(para) && isPlace(seg) ? { para, seg } : [])),
    voice: stringOf(voice) || 'narrator',
    text: stringOf(text),
    kind: kind === 'quote' || kind === 'mixed' ? kind : 'narration',
    style: recordOf(style),
    notes: stringOf(notes),
    locked: locked === true,
    ...(stringOf(say) && { textOverride: stringOf(say) }),
    takes: [],
    take: -1,
  }
}

function chapterOf(copy: unknown): Chapter {
  const { id, title, paragraphs, scenes, attribution, manual, unsure, lines } = recordOf(copy)
  const speakers = (table: unknown) => Object.entries(recordOf(table))
  return {
    id: idOf(id),
    title: stringOf(title),
    paragraphs: listOf(paragraphs).map(stringOf),
    scenes: listOf(scenes).filter(isPlace),
    attribution: Object.fromEntries(speakers(attribution).map(([quote, key]) => [quote, stringOf(key)])),
    manual: Object.fromEntries(speakers(manual).map(([quote, key]) => [quote, stringOf(key) || null])),
    unsure: listOf(unsure).filter(isText),
    lines: listOf(lines).map(lineOf),
  }
}

async function unpacked(data: unknown): Promise<unknown> {
  try {
    const bytes = await promisify(gunzip)(Buffer.from(stringOf(data), 'base64'), { maxOutputLength: LARGEST_COPY })
    return JSON.parse(bytes.toString())
  } catch {
    throw unreadable()
  }
}

/** `key` is what the library knows the book by. */
export async function unpackBook(data: unknown, key: string): Promise<BookCopy> {
  const { app, project, chapters: copies } = recordOf(await unpacked(data))
  if (app !== APP || !isRecord(project)) throw unreadable()
  const chapters = listOf(copies).map(chapterOf)
  const updated = Number(project.updated) || 0
  const record = wholeRecord({
    ...sharedOf(project),
    id: idOf((stringOf(project.id) || key).replace(/[^a-z\d]/gi, '')),
    title: stringOf(project.title),
    author: stringOf(project.author),
    updated,
    cover: null,
    snapshots: [],
    chapters: chapters.map(({ id, title }) => ({ id, title, words: 0 })),
    library: { pid: key, savedAt: Date.now(), savedUpdated: updated },
  })
  if (!record || new Set(chapters.map(({ id }) => id.toLowerCase())).size < chapters.length) throw unreadable()
  return { record, chapters }
}

/** Into a folder that is not there yet. `project.json` comes last: until then no list shows the book. */
export async function writeBook(dir: string, { record, chapters }: BookCopy) {
  mkdirSync(dir)
  try {
    const project = new Project(dir, record)
    for (const chapter of chapters) {
      project.refreshFingerprints(chapter)
      project.saveChapter(chapter)
      await nextTurn()
    }
    project.save()
  } catch (error) {
    rmSync(dir, { recursive: true, force: true })
    throw error
  }
}
