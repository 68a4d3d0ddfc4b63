// Work of one computer never takes the place of what another one put into the copy: that is kept beside it first, under a
// second name, as one more thing that can be brought back. For the worker.

import type { Stats } from 'node:fs'
import type { Entries } from './manifest.ts'
import { cameBefore, comesFrom, copiedLine, lineOf, markOf, noteLine, stateOf } from './states.ts'
import { isRecordFile, ownFiles, readThing, recordIn, type Thing } from './things.ts'
import { fromFile, fromText, sameAs, type Tree, tree } from './tree.ts'
import type { Kind, Source } from './types.ts'
import { lookAt, namesIn, walk } from './walk.ts'

/** All second names of a thing begin alike, with these 8 letters. */
const family = (part: string) => part[0] + markOf(part).slice(0, 7)

/** Finds the one of these things that a second name was given for. Each is marked once: there may be many. */
export function firstsAmong(names: readonly string[]) {
  const firsts = new Map(names.map(name => [family(name), name]))
  return (second: string) => firsts.get(second.slice(0, 8))
}

/** Always the same for the same state. */
export const secondName = (part: string, state: string) => family(part) + markOf(state).slice(0, 7)

/**
 * A thing as it is under its second name. What left the first one, as an export or to a library, is not the second's; nor
 * are a title's things, for each belongs to one title.
 */
export function secondOf(thing: Thing, id: string): Thing {
  const gone = { library: undefined, lastExport: undefined, abs: undefined, parts: undefined }
  const text = JSON.stringify({ ...JSON.parse(thing.text), id, ...gone })
  return { ...thing, text, noted: copiedLine(thing) }
}

/** What the copy lists of a thing under second names. */
export const secondsIn = (copy: Tree, entries: Entries, kind: Kind, part: string) =>
  namesIn(copy.at(kind)).flatMap(name => {
    const key = `${kind}/${recordIn(kind, name)}`
    const second = name.startsWith(family(part)) && entries.has(key) && readThing(copy, key)
    return second ? { ...second, name } : []
  })

export const isHeld = (state: string, things: Thing[]) => things.some(thing => copiedLine(thing).includes(state))

const isSameFile = (one: Stats | undefined, other: Stats | undefined) =>
  !!one && one.ino === other?.ino && one.size === other.size && one.mtimeMs === other.mtimeMs

/** It is listed when it is whole. False when the run was stopped before. */
function keepAside(copy: Tree, entries: Entries, kind: Kind, part: string, theirs: Thing, mayGoOn: () => boolean) {
  const line = copiedLine(theirs)
  const seconds = secondsIn(copy, entries, kind, part)
  if (isHeld(line.at(-1)!, seconds)) return true
  // Two computers that both go on with a thing would else leave one more there with every turn. With a second that nobody
  // went on with, the state that it was kept in is the last but one: then came its new name.
  const outdated = seconds.find(second => line.includes(copiedLine(second).at(-2)!))
  const name = outdated?.name ?? secondName(part, line.at(-1)!)
  const isOwn = ownFiles(copy.at(kind), part, new Map())
  const files = walk(copy.at(kind), part).filter(({ path }) => isOwn(path) && `${kind}/${path}` !== theirs.path)
  const [records, others] = [true, false].map(isRecord => files.filter(({ path }) => isRecordFile(path) === isRecord))
  const kept: string[] = []
  for (const { path } of [...others, ...records]) {
    if (!mayGoOn()) return false
    const [key, from] = [`${kind}/${name}${path.slice(part.length)}`, `${kind}/${path}`]
    if (!isSameFile(copy.file(key), copy.file(from))) copy.put(key, sameAs(copy.at(from)))
    kept.push(key)
  }
  const second = secondOf(theirs, name)
  const record = `${kind}/${recordIn(kind, name)}`
  noteLine(copy, record, [...(outdated ? copiedLine(outdated) : []), ...lineOf(second)])
  copy.put(record, fromText(second.text))
  for (const key of [...kept, record]) {
    const { size, mtimeMs } = lookAt(copy.at(key))!
    entries.set(key, { size, mtime: Math.trunc(mtimeMs) })
  }
  return true
}

/** Whether files of a thing may go into the copy. What the thing wasn't made from is kept aside there first. */
export function makeRoom(copy: Tree, entries: Entries, { kind, folder }: Source, part: string, mayGoOn: () => boolean) {
  const record = recordIn(kind, part)
  const here = tree(folder)
  const theirs = readThing(copy, `${kind}/${record}`)
  if (!theirs || !here.file(record)) return true
  const own = readThing(here, record)
  // What broke here was made from nothing.
  if (own) {
    if (comesFrom(own, theirs)) return true
    if (cameBefore(own, theirs)) return false
    // Older work. Two computers that went apart and then rest would else take each other's place with every run.
    if (isHeld(stateOf(own), [theirs, ...secondsIn(copy, entries, kind, part)])) return false
  }
  return keepAside(copy, entries, kind, part, theirs, mayGoOn)
}

/** Less of a book than this may be its author's own cuts. */
const MOST_OF_IT = 0.9

/** The words of a book, before older ones or far fewer take their place: an account may have been set back too. */
export function keepWords(copy: Tree, path: string, text: string, updated: number) {
  const file = copy.file(path)
  if (!file) return
  const isOlder = updated > 0 && updated < file.mtimeMs
  if (!isOlder && Buffer.byteLength(text) >= file.size * MOST_OF_IT) return
  const mark = markOf(`${file.size} ${file.mtimeMs}`).slice(0, 8)
  copy.add(path.replace(/\.md$/, `.kept-${mark}.md`), fromFile(copy.at(path)))
}
