// Each thing carries the line of its own states, oldest first, in a file beside its record. The line goes into the copy
// and comes back with the thing, so of two states anybody can tell whether one was made from the other, and no clock is
// asked. For the worker.

import { createHash } from 'node:crypto'
import { parseJson } from '../../common/files/json.ts'
import { workInCheck } from '../../common/records/written-title.ts'
import { isRecordFile, lineFile, readThing, type Thing, textIn } from './things.ts'
import { fromText, type Tree } from './tree.ts'
import { namesIn, walk } from './walk.ts'

const MOST_STATES = 500

export function markOf(...texts: string[]) {
  const hash = createHash('sha1')
  for (const text of texts) hash.update(text)
  return hash.digest('hex').slice(0, 16)
}

/** They change without the thing's own record, as an audiobook's chapters do. The copy also has some that it let go. */
function otherRecords({ files, path, text }: Thing) {
  const isOwn = (name: string) => isRecordFile(name) && (!/\d/.test(name) || text.includes(name.replace('.json', '')))
  const folder = path.slice(0, path.lastIndexOf('/') + 1)
  const found = [folder, `${folder}chapters/`].flatMap(below =>
    namesIn(files.at(below))
      .filter(isOwn)
      .map(name => below + name),
  )
  return found.filter(other => other !== path).sort()
}

/** A look at a title's check is no change of it. */
function workIn(files: Tree, path: string) {
  const text = textIn(files, path)
  if (!path.endsWith('/check.json')) return text
  const { decided, read } = workInCheck(parseJson(text))
  return JSON.stringify([Object.entries(decided).sort(), ...read.map(chapters => Object.keys(chapters).sort())])
}

/** Begins with the mark of the thing's own record. */
export const stateOf = (thing: Thing) =>
  markOf(thing.text) + markOf(...otherRecords(thing).map(path => workIn(thing.files, path)))

/** To the state that a thing is in now. */
export const lineOf = (thing: Thing) => [...thing.noted, stateOf(thing)]

/** Of a thing in a copy, as far as it fits the record there: a run that was killed may have noted more than it copied. */
export function copiedLine(theirs: Thing) {
  const end = theirs.noted.findLastIndex(state => state.startsWith(markOf(theirs.text))) + 1
  return end ? theirs.noted.slice(0, end) : [stateOf(theirs)]
}

/** It gets its place just before the record does. */
const prepareLine = (files: Tree, record: string, line: string[]) =>
  files.prepare(lineFile(record), fromText([...new Set(line)].slice(-MOST_STATES).join('\n')))

export const noteLine = (files: Tree, record: string, line: string[]) => prepareLine(files, record, line).keep()

/** Notes the state in which a thing goes into the copy, and makes its line ready to go along. */
export function takeLine(own: Thing, copy: Tree, key: string) {
  const line = lineOf(own)
  const theirs = readThing(copy, key)
  if (theirs && !theirs.noted.length) {
    const before = stateOf(theirs)
    // Another computer may have gone on from it without a line too: with one there, that would pass for other work.
    if (before === line.at(-1)) return null
    line.unshift(before)
  }
  try {
    noteLine(own.files, own.path, line)
  } catch {
    // A full disk here must not keep the backup from being made.
  }
  return prepareLine(copy, key, line)
}

const soundsOf = ({ files, path }: Thing) => walk(files.at(path.replace(/[^/]*$/, 'audio'))).length

/**
 * Whether the other was made from this one, where neither has a line yet. A recording doesn't move `updated`; who
 * changes the text or the voice has the earlier sounds still, and who began anew has next to none.
 */
export const cameBefore = (one: Thing, other: Thing) =>
  !one.noted.length &&
  !other.noted.length &&
  one.updated <= other.updated &&
  (one.recorded <= other.recorded || (one.updated < other.updated && soundsOf(one) <= 2 * soundsOf(other)))

/** Whether what is here was made from what the copy has. */
export function comesFrom(own: Thing, theirs: Thing) {
  if (cameBefore(theirs, own)) return true
  const state = copiedLine(theirs).at(-1)!
  return own.noted.includes(state) || stateOf(own) === state
}
