// What the copy holds may be newer than what comes from this computer: its disk may be an old system image's, or a
// second computer may share the folder. For the worker.

import { createHash } from 'node:crypto'
import type { Entries } from './manifest.ts'
import { isAhead, ownFiles, readThing, recordIn, secondName, secondRecord, type Thing } from './things.ts'
import { fromFile, fromText, sameAs, type Tree } from './tree.ts'
import type { Known, Source } from './types.ts'
import { lookAt, walk } from './walk.ts'

/** Under a second name it counts as one more thing that can be brought back. False when it was stopped. */
function keepThing(copy: Tree, entries: Entries, { kind }: Source, part: string, thing: Thing, mayGoOn: () => boolean) {
  const name = secondName(part, thing)
  const record = `${kind}/${recordIn(kind, name)}`
  if (copy.file(record)) return true
  const note = (key: string) => {
    const { size, mtimeMs } = lookAt(copy.at(key))!
    entries.set(key, { size, mtime: Math.trunc(mtimeMs) })
  }
  const isOwn = ownFiles(copy.at(kind), part, new Map())
  for (const { path } of walk(copy.at(kind), part)) {
    if (!mayGoOn()) return false
    if (path === recordIn(kind, part) || !isOwn(path)) continue
    const key = `${kind}/${name}${path.slice(part.length)}`
    copy.add(key, sameAs(copy.at(`${kind}/${path}`)))
    note(key)
  }
  copy.add(record, fromText(secondRecord(thing, name)))
  note(record)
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
  mayGoOn: () => boolean,
): 'take' | 'leave' | 'wait' {
  const record = recordIn(source.kind, part)
  const key = `${source.kind}/${record}`
  const theirs = record && copy.file(key) ? readThing(copy.at(key)) : null
  const own = theirs && readThing(`${source.folder}/${record}`)
  if (!own) return 'take'
  const until = known.until[source.kind] ?? 0
  if (theirs.updated > own.updated && own.updated <= until) return 'leave'
  const isNews = known.ahead.includes(key) || (entries.get(key)?.put ?? 0) > until
  const isUnseen = isNews && theirs.updated !== own.updated
  if (!isUnseen && !isAhead(theirs, own)) return 'take'
  return keepThing(copy, entries, source, part, theirs, mayGoOn) ? 'take' : 'wait'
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
