// Cover projects on disk, a folder each. Every change is synchronous: nothing may come between an artwork's file and its
// entry, or the sweep of another save would delete the file.

import {
  closeSync,
  copyFileSync,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  readSync,
  rmSync,
} from 'node:fs'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { PersonError } from '../../common/errors.ts'
import { writeFileAtomic } from '../../common/files/atomic-file.ts'
import { ANY, isNewer, savedByNewer } from '../../common/files/form-version.ts'
import { readJson } from '../../common/files/json-file.ts'
import { isRecord, recordOf, stringOf } from '../../common/values.ts'
import { cleanDoc, isArtName, isCoverId, MOST_ARTS } from './clean.ts'
import type { AddedArt, ArtEntry, CoverDoc, CoverRow } from './types.ts'
import { randomTail } from './value-rules.ts'

const gone = () => new PersonError('That cover is no longer here.', { code: 'gone' })

const damaged = () =>
  new PersonError('This cover can’t be opened: its file is damaged. Its pictures are still in its folder.', {
    code: 'damaged',
  })

/** The pictures last put on a Write book and on an audiobook. */
export const WORN = { square: 'for-book-square.jpg', tall: 'for-book.jpg', audiobook: 'for-audiobook.jpg' }

const PROJECT = 'project.json'
const THUMB = 'thumb.jpg'
const JPEG_ADDRESS = 'data:image/jpeg;base64,'
const LONGEST_THUMB = 400_000

/** For what a cover can do without. */
export function ifPossible<Made>(work: () => Made) {
  try {
    return work()
  } catch {
    return undefined
  }
}

const namesIn = (folder: string) => ifPossible(() => readdirSync(folder)) ?? []

/** So many covers are read before anything else gets its turn. */
const TURN = 12
/** Bytes that hold all that a list shows, whatever the alphabet. */
const HEAD = 64 * 1024
const ARTS = ',"arts":['

type Summary = CoverDoc & { hasArt: boolean }

/** What a project's file says before its artworks and lettering; null when it isn't written in our order. */
function headOf(file: string) {
  return (
    ifPossible(() => {
      const handle = openSync(file, 'r')
      try {
        const bytes = Buffer.alloc(HEAD)
        const text = bytes.toString('utf8', 0, readSync(handle, bytes, 0, HEAD, 0))
        // No text can hold the mark: its quotation marks would be written with a stroke before them.
        const end = text.indexOf(ARTS)
        const head: unknown = end < 0 ? null : JSON.parse(`${text.slice(0, end)}}`)
        return isRecord(head) && 'art' in head ? head : null
      } finally {
        closeSync(handle)
      }
    }) ?? null
  )
}

/** Room for one more: the oldest goes for good, but never the one in use, and the person's own pictures last. */
function withRoom({ arts, art }: CoverDoc) {
  if (arts.length < MOST_ARTS) return arts
  const others = arts.filter(({ file }) => file !== art)
  const leaving = others.find(({ own }) => !own) ?? others[0]
  return arts.filter(entry => entry !== leaving)
}

/** `changed` is called after every change. */
export function coverStore(root: string, changed: () => void) {
  /** By project: artworks added since a page last fetched it, which a save of that page's older copy must not drop. */
  const unseen = new Map<string, string[]>()

  function dirOf(id: string) {
    if (!isCoverId(id)) throw gone()
    return join(root, id)
  }

  const fileOf = (id: string, name: string) => join(dirOf(id), name)

  /** Also what a newer suite has saved, for the lists. */
  function stored(id: string) {
    const value = isCoverId(id) && readJson(fileOf(id, PROJECT), null, ANY)
    return isRecord(value) ? value : null
  }

  function read(id: string) {
    const value = stored(id)
    return value && !isNewer(value) ? cleanDoc(value, id) : null
  }

  /** Throws the person's sentence when there is none. */
  function existing(id: unknown) {
    const doc = read(stringOf(id))
    if (!doc && isNewer(stored(stringOf(id)))) throw savedByNewer('This cover was')
    if (!doc) throw isCoverId(id) && existsSync(fileOf(id, PROJECT)) ? damaged() : gone()
    return doc
  }

  /** Answers the project as it was written. */
  function write(project: CoverDoc, updated = Date.now()) {
    const doc = cleanDoc({ ...project, updated }, project.id)
    mkdirSync(dirOf(doc.id), { recursive: true })
    writeFileAtomic(fileOf(doc.id, PROJECT), JSON.stringify(doc))
    changed()
    return doc
  }

  function sweep({ id, arts }: CoverDoc) {
    for (const name of namesIn(dirOf(id)))
      if (isArtName(name) && !arts.some(({ file }) => file === name)) ifPossible(() => rmSync(fileOf(id, name)))
  }

  /** Until its first change it was `updated` when it was `created`. */
  function create(seed: unknown) {
    const created = Date.now()
    const id = `c${created.toString(36)}${randomTail(4)}`
    return write(cleanDoc({ ...recordOf(seed), created, arts: [], design: null, designs: [] }, id), created)
  }

  /** Without artworks and lettering: they are nearly all of a file, and no list shows them. */
  function summary(id: string) {
    const value = isCoverId(id) && (headOf(fileOf(id, PROJECT)) ?? stored(id))
    if (!value) return []
    const { arts, design, designs, ...head } = value
    return [{ ...cleanDoc(head, id), hasArt: isArtName(value.art) }]
  }

  const newestFirst = (rows: Summary[]) => rows.sort((a, b) => b.updated - a.updated)
  const summaries = () => newestFirst(namesIn(root).flatMap(summary))

  const thumbOf = (id: string) => ifPossible(() => JPEG_ADDRESS + readFileSync(fileOf(id, THUMB), 'base64')) ?? ''

  /** Without artwork and lettering it was only begun, and its picture is an empty ground: no book wears that. */
  const isMade = ({ id, hasArt }: Summary) => hasArt || isRecord(stored(id)?.design)

  function rowOf(summary: Summary): CoverRow {
    const { id, title, author, genre, size, updated, book, also, hasArt } = summary
    return {
      id,
      title: title || 'Untitled cover',
      ...{ author, genre, size, updated, book, also, hasArt },
      thumb: isMade(summary) ? thumbOf(id) : '',
    }
  }

  const list = (most?: number) => summaries().slice(0, most).map(rowOf)

  /** The same, with everything else let in between. */
  async function listInTurns(most?: number) {
    const rows: Summary[] = []
    for (const id of namesIn(root)) {
      rows.push(...summary(id))
      if (rows.length % TURN === 0) await setImmediate()
    }
    const shown: CoverRow[] = []
    for (const row of newestFirst(rows).slice(0, most)) {
      shown.push(rowOf(row))
      if (shown.length % TURN === 0) await setImmediate()
    }
    return shown
  }

  function forBook(bookId: string | number) {
    const made = summaries().filter(({ book }) => book?.ws === 'write' && book.id === String(bookId))
    return made.flatMap(({ id }) => [fileOf(id, WORN.square), fileOf(id, WORN.tall)]).find(existsSync) ?? ''
  }

  function newArtName(id: string) {
    for (let at = Date.now(); ; at++) {
      const name = `art-${at.toString(36)}.png`
      if (!existsSync(fileOf(id, name))) return name
    }
  }

  /** Makes it the artwork in use of the project as it is now. */
  function addArtwork(id: string, png: Uint8Array, facts: Omit<ArtEntry, 'file' | 'at'>): AddedArt & { title: string } {
    const before = existing(id)
    const file = newArtName(id)
    writeFileAtomic(fileOf(id, file), png)
    // Drawn for an editor that was left, it would be listed as the empty ground that it was begun on.
    if (!before.art && !before.design) ifPossible(() => rmSync(fileOf(id, THUMB), { force: true }))
    const doc = write({ ...before, art: file, arts: [...withRoom(before), { ...facts, file, at: Date.now() }] })
    unseen.set(id, [...(unseen.get(id) ?? []), file])
    sweep(doc)
    return { ok: true, art: doc.arts.at(-1)!, arts: doc.arts, title: doc.title }
  }

  function keepThumb(id: string, address: unknown) {
    const base64 = stringOf(address).startsWith(JPEG_ADDRESS) ? stringOf(address).slice(JPEG_ADDRESS.length) : ''
    if (base64.length < LONGEST_THUMB && /^[A-Za-z0-9+/=]+$/.test(base64))
      ifPossible(() => writeFileAtomic(fileOf(id, THUMB), Buffer.from(base64, 'base64')))
  }

  /**
   * The editor's whole copy. It can drop an artwork that it has seen, and never add one; who wears the cover is noted here
   * alone, maybe while a copy from before is open.
   */
  function save(id: unknown, copy: unknown, thumb: unknown) {
    const before = existing(id)
    // Cleaned, it would be an empty cover, and the sweep would take every artwork.
    if (!isRecord(copy)) throw new Error('A cover was sent to be saved without its project.')
    const { created, book, also } = before
    const given = cleanDoc({ ...copy, created, book, also }, before.id)
    const isIn = (arts: ArtEntry[], name: string) => arts.some(({ file }) => file === name)
    const kept = given.arts.filter(({ file }) => isIn(before.arts, file))
    const missed = before.arts.filter(({ file }) => unseen.get(before.id)?.includes(file) && !isIn(kept, file))
    const doc = write({ ...given, arts: [...kept, ...missed] })
    unseen.set(
      doc.id,
      missed.map(({ file }) => file),
    )
    if (!missed.length) unseen.delete(doc.id)
    sweep(doc)
    keepThumb(doc.id, thumb)
    return doc
  }

  /** Painted after its project was left. A project that has changed since has a newer one, or will have. */
  function repaint(id: unknown, updated: unknown, thumb: unknown) {
    const doc = existing(id)
    if (doc.updated !== updated) return
    keepThumb(doc.id, thumb)
    changed()
  }

  function duplicate(from: unknown) {
    const source = existing(from)
    const { id, created } = create(source)
    const arts = source.arts.filter(({ file }) => existsSync(fileOf(source.id, file)))
    try {
      for (const { file } of arts) copyFileSync(fileOf(source.id, file), fileOf(id, file))
      ifPossible(() => copyFileSync(fileOf(source.id, THUMB), fileOf(id, THUMB)))
      return write({ ...source, id, created, arts })
    } catch (error) {
      // Whoever has a copy may delete the original: it is whole, or there is none.
      rmSync(dirOf(id), { recursive: true, force: true })
      throw error
    }
  }

  return {
    ...{
      dirOf,
      fileOf,
      read,
      existing,
      write,
      create,
      list,
      listInTurns,
      forBook,
      addArtwork,
      save,
      repaint,
      duplicate,
    },
    /** A page has fetched the project, with every artwork added so far. */
    seen: (id: string) => unseen.delete(id),
  }
}

export type CoverStore = ReturnType<typeof coverStore>
