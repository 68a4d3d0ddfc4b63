// The copy is a mirror of files, but a person has things: a cover, a title, an audiobook. For the worker.

import { readFileSync } from 'node:fs'
import { parseJson } from '../../common/files/json.ts'
import { isRecord, recordOf, stringOf } from '../../common/values.ts'
import type { Tree } from './tree.ts'
import type { Kind, Source } from './types.ts'
import { namesIn, walk } from './walk.ts'

/** What a thing's folder says of it. */
const RECORDS: Partial<Record<Kind, string>> = {
  covers: 'project.json',
  titles: 'record.json',
  audiobooks: 'project.json',
}

export interface Thing {
  /** Where it was read: on this computer or in a copy. */
  files: Tree
  /** Of its own record, in those files. */
  path: string
  text: string
  /** What the file beside it says of its states: see `states.ts`. */
  noted: string[]
  title: string
  updated: number
  /** Sentences that are recorded. */
  recorded: number
  /** The Library's keys of what is this title. */
  parts: string[]
}

/** A thing's records name its other files, and are written after them. */
export const isRecordFile = (path: string) => path.endsWith('.json')

/** The part of a kind's folder that a file lies in; '' for the files beside those folders. */
export const partOf = (path: string) => path.slice(0, Math.max(0, path.indexOf('/')))

export const recordIn = (kind: Kind, part: string) => (part && RECORDS[kind] ? `${part}/${RECORDS[kind]}` : '')

/** Those that are still being made, each named by a file in a folder of its own. */
export const inTheMaking = ({ making }: Source) => new Set(making ? namesIn(making) : [])

const numberOf = (value: unknown) => (typeof value === 'number' ? value : 0)

/** '' for what can't be read, or is no plain file reached through real folders. */
export function textIn({ file, at }: Tree, path: string) {
  try {
    return file(path) ? readFileSync(at(path), 'utf8') : ''
  } catch {
    return ''
  }
}

export const lineFile = (record: string) => record.replace(/[^/]*$/, '.states')

/** Null when nothing there can be read. */
export function readThing(files: Tree, path: string): Thing | null {
  const text = textIn(files, path)
  const record = parseJson(text)
  if (!isRecord(record)) return null
  return {
    files,
    path,
    text,
    noted: textIn(files, lineFile(path)).split('\n').filter(Boolean),
    title: stringOf(record.title),
    updated: numberOf(record.updated),
    recorded: numberOf(recordOf(record.progress).done),
    parts: Object.values(recordOf(record.parts)).map(stringOf).filter(Boolean),
  }
}

/** Records first those that name others: a thing's own, then its chapters'. */
const outermostFirst = (one: string, other: string) => one.split('/').length - other.split('/').length

/**
 * Tells which of a thing's files belong to it as it is here. A take or a picture is one of many, with a number in its
 * name: it was let go unless some record still names it. `lost` answers by path what a record that is gone here says in
 * the copy: where it belongs to the thing, so does what it names.
 */
export function ownFiles(folder: string, part: string, lost: ReadonlyMap<string, () => string>) {
  const named = new Set<string>()
  const hear = (record: string) => {
    for (const [, name] of record.matchAll(/"([\w.-]{1,120})"/g)) named.add(name)
  }
  const isOwn = (path: string) => {
    const name = path.slice(path.lastIndexOf('/') + 1)
    return !/\d/.test(name) || named.has(name) || named.has(name.replace(/\.\w+$/, ''))
  }
  for (const { path } of walk(folder, part).filter(({ path }) => isRecordFile(path)))
    hear(readFileSync(`${folder}/${path}`, 'utf8'))
  for (const path of [...lost.keys()].sort(outermostFirst)) if (isOwn(path)) hear(lost.get(path)!())
  return isOwn
}
