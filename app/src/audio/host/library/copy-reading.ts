// Reads a book as the account library keeps it. Whatever the copy holds, only what belongs in an audiobook comes out.

import { promisify } from 'node:util'
import { gunzip, gzip } from 'node:zlib'
import { PersonError } from '../../../common/errors.ts'
import { isNewer, savedByNewer } from '../../../common/files/form-version.ts'
import { isRecord, listOf, recordOf, stringOf } from '../../../common/values.ts'
import { isId } from '../../book/project/project-files.ts'
import { wholeRecord } from '../../book/project/project-read.ts'
import type { Chapter, Line } from '../../book/project/records.ts'
import { APP, sharedOf } from './copy-form.ts'

/** Ten times a very long book. */
const LARGEST_COPY = 256 * 1024 * 1024

const unreadable = () => new PersonError('That book couldn’t be read.')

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
  const { id, title, paragraphs, taken, scenes, attribution, manual, unsure, lines } = recordOf(copy)
  const speakers = (table: unknown) => Object.entries(recordOf(table))
  return {
    id: idOf(id),
    title: stringOf(title),
    paragraphs: listOf(paragraphs).map(stringOf),
    ...((taken === null || typeof taken === 'string') && { taken }),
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

/** Of the states that led to the copy, its own last. */
const statesOf = (copy: Record<string, unknown>) => {
  const own = Number(recordOf(copy.project).updated) || 0
  return [...listOf(copy.line).filter(state => typeof state === 'number' && state !== own), own] as number[]
}

interface Aside {
  data: unknown
  /** What the library knows the book by. */
  key: string
  /** What it has of the book under further names, and when each was changed. */
  others: { pid: string; updated: number }[]
  /** Of the copy that comes in its place. */
  line: number[]
}

/**
 * Another computer's copy as a book of its own, and its name. It takes the place of one that either of the two was made
 * from: else two computers that both go on with a book would leave one more there with every turn. Null for what nobody
 * could bring here any more.
 */
export async function copyAside({ data, key, others, line }: Aside) {
  const copy = recordOf(await unpacked(data).catch(() => null))
  if (!isRecord(copy.project)) return null
  const states = [...line, ...statesOf(copy)]
  const id = others.find(({ updated }) => states.includes(updated))?.pid ?? `${key}kept${states.at(-1)!.toString(36)}`
  const text = JSON.stringify({ ...copy, project: { ...copy.project, id } })
  return { pid: id, data: (await promisify(gzip)(text)).toString('base64') }
}

/** `key` is what the library knows the book by. */
export async function readCopy(data: unknown, key: string) {
  const copy = recordOf(await unpacked(data))
  const { app, project, chapters: copies } = copy
  if (app !== APP || !isRecord(project)) throw unreadable()
  if (isNewer(copy) || isNewer(project)) throw savedByNewer('This audiobook was')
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
    library: { pid: key, savedAt: Date.now(), savedUpdated: updated, line: statesOf(copy) },
  })
  if (!record || new Set(chapters.map(({ id }) => id.toLowerCase())).size < chapters.length) throw unreadable()
  return { record, chapters }
}
