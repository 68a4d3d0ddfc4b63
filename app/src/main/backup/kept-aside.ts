// What the copy holds may be newer than what comes from this computer: its disk may be an old system image's, or a
// second computer may share the folder. For the worker.

import { createHash } from 'node:crypto'
import type { Stats } from 'node:fs'
import type { Entries } from './manifest.ts'
import { isAhead, isNews, ownFiles, readThing, recordIn, secondName, secondRecord, type Thing } from './things.ts'
import { fromFile, fromText, sameAs, type Tree } from './tree.ts'
import type { Known, Source } from './types.ts'
import { lookAt, walk } from './walk.ts'

/**
 * Two computers that work on one thing and take turns at the folder would else leave one more there with every run: what
 * came from the same computer takes the place of what was kept of it before, unless somebody has that back.
 */
function nameAside(copy: Tree, entries: Entries, { kind, folder }: Source, part: string, by: string) {
  for (let turn = 0; ; turn++) {
    const name = secondName(part, `${by} ${turn}`)
    const record = `${kind}/${recordIn(kind, name)}`
    const entry = entries.get(record)
    const isFree = !copy.file(record) || (entry?.by === by && entry.was)
    if (isFree && !lookAt(`${folder}/${name}`)) return name
  }
}

const isSameFile = (one: Stats | undefined, other: Stats | undefined) =>
  !!one && one.ino === other?.ino && one.size === other.size && one.mtimeMs === other.mtimeMs

/** Under a second name it counts as one more thing that can be brought back. False when it was stopped. */
function keepThing(
  copy: Tree,
  entries: Entries,
  source: Source,
  part: string,
  thing: Thing,
  next: number,
  mayGoOn: () => boolean,
) {
  const { kind } = source
  const { by = '', put } = entries.get(`${kind}/${recordIn(kind, part)}`) ?? {}
  const name = nameAside(copy, entries, source, part, by)
  const record = `${kind}/${recordIn(kind, name)}`
  if (copy.file(record) && readThing(copy.at(record))?.updated === thing.updated) return true
  const note = (key: string, more = {}) => {
    const { size, mtimeMs } = lookAt(copy.at(key))!
    entries.set(key, { size, mtime: Math.trunc(mtimeMs), ...more })
  }
  const isOwn = ownFiles(copy.at(kind), part, new Map())
  for (const { path } of walk(copy.at(kind), part)) {
    if (!mayGoOn()) return false
    if (path === recordIn(kind, part) || !isOwn(path)) continue
    const key = `${kind}/${name}${path.slice(part.length)}`
    const from = copy.at(`${kind}/${path}`)
    if (!isSameFile(copy.file(key), lookAt(from))) copy.put(key, sameAs(from))
    note(key)
  }
  copy.put(record, fromText(secondRecord(thing, name)))
  note(record, { put: next, by, was: put })
  return true
}

/**
 * Before files of this computer take the place of the copy's: whether they may ('take'), are older work that was in the
 * copy before ('leave'), or have to wait, as it was stopped.
 */
export function keepNewer(
  copy: Tree,
  entries: Entries,
  source: Source,
  part: string,
  known: Known,
  next: number,
  mayGoOn: () => boolean,
): 'take' | 'leave' | 'wait' {
  const record = recordIn(source.kind, part)
  const key = `${source.kind}/${record}`
  const theirs = record && copy.file(key) ? readThing(copy.at(key)) : null
  const here = `${source.folder}/${record}`
  if (!theirs || !lookAt(here)) return 'take'
  const keep = () => (keepThing(copy, entries, source, part, theirs, next, mayGoOn) ? 'take' : 'wait')
  const own = readThing(here)
  // What broke here is no newer work.
  if (!own) return keep()
  const isUnseen = isNews(known, source.kind, key, entries.get(key)) && theirs.updated !== own.updated
  const judged = known.judged[source.kind] ?? 0
  // A clock that was set back tells nothing of what was changed since.
  const isUntouched = own.updated <= judged && judged <= Date.now()
  if (isUnseen && isUntouched && theirs.updated > own.updated) return 'leave'
  if (!isUnseen && !isAhead(theirs, own)) return 'take'
  return keep()
}

/** Less of a book than this may be its author's own cuts. */
const MOST_OF_IT = 0.9

/** The words of a book, before older ones or far fewer take their place: an account may have been set back too. */
export function keepWords(copy: Tree, path: string, text: string, updated: number) {
  const file = copy.file(path)
  if (!file) return
  const isOlder = updated > 0 && updated < file.mtimeMs
  if (!isOlder && Buffer.byteLength(text) >= file.size * MOST_OF_IT) return
  const mark = createHash('sha1').update(`${file.size} ${file.mtimeMs}`).digest('hex').slice(0, 8)
  copy.add(path.replace(/\.md$/, `.kept-${mark}.md`), fromFile(copy.at(path)))
}
