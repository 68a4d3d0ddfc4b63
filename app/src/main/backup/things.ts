// The copy is a mirror of files, but a person has things: a cover, a title, an audiobook. For the worker.

import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { readJson } from '../../common/files/json-file.ts'
import { isRecord, recordOf, stringOf } from '../../common/values.ts'
import type { Kind, Known, Source } from './types.ts'
import { namesIn, type Stamp, walk } from './walk.ts'

/** What a thing's folder says of it. */
const RECORDS: Partial<Record<Kind, string>> = {
  covers: 'project.json',
  titles: 'record.json',
  audiobooks: 'project.json',
}

export interface Thing {
  title: string
  updated: number
  /** Sentences that are recorded. */
  recorded: number
  /** Files of sound, whatever the record says. */
  sounds: number
  /** The Library's keys of what is this title. */
  parts: string[]
  record: Record<string, unknown>
}

/** A thing's records name its other files, and are written after them. */
export const isRecordFile = (path: string) => path.endsWith('.json')

/** The part of a kind's folder that a file lies in; '' for the files beside those folders. */
export const partOf = (path: string) => path.slice(0, Math.max(0, path.indexOf('/')))

export const recordIn = (kind: Kind, part: string) => (part && RECORDS[kind] ? `${part}/${RECORDS[kind]}` : '')

/** Those that are still being made, each named by a file in a folder of its own. */
export const inTheMaking = ({ making }: Source) => new Set(making ? namesIn(making) : [])

const numberOf = (value: unknown) => (typeof value === 'number' ? value : 0)

/** Null when nothing there can be read. */
export function readThing(file: string): Thing | null {
  const record = readJson(file)
  if (!isRecord(record)) return null
  const audio = join(dirname(file), 'audio')
  return {
    title: stringOf(record.title),
    updated: numberOf(record.updated),
    recorded: numberOf(recordOf(record.progress).done),
    sounds: namesIn(audio).reduce((sum, chapter) => sum + namesIn(join(audio, chapter)).length, 0),
    parts: Object.values(recordOf(record.parts)).map(stringOf).filter(Boolean),
    record,
  }
}

/**
 * Also when the other one was only opened since, or begun anew from its words: what was recorded can't be had from it.
 * Half of it may have been taken out by the person.
 */
export const isAhead = (one: Thing, other: Thing) =>
  one.updated > other.updated || (one.recorded > 2 * other.recorded && one.sounds > 2 * other.sounds)

/** Whether a thing's record in the copy may have come from elsewhere since this computer last saw it. */
export const isNews = ({ until, ahead }: Known, kind: Kind, key: string, stamp: Stamp | undefined) =>
  ahead.includes(key) || (stamp?.put ?? 0) > (until[kind] ?? 0)

/** The name of a thing beside the one that it was: always the same for the same `state`. */
export function secondName(part: string, state: string | number) {
  const mark = createHash('sha1').update(`${part} ${state}`).digest('hex').slice(0, 14)
  return part[0] + mark
}

/**
 * The record of a thing under its second name. What left the first one, as an export or to a library, is not the
 * second's; nor are a title's things, for each belongs to one title.
 */
export const secondRecord = ({ record }: Thing, id: string) =>
  JSON.stringify({ ...record, id, library: undefined, lastExport: undefined, abs: undefined, parts: undefined })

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
