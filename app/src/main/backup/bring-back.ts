// What a backup holds that this computer lacks or has only the beginning of, and the copying back of it. For the worker.

import { mkdirSync, unlinkSync } from 'node:fs'
import { basename, join, resolve } from 'node:path'
import { PersonError } from '../../common/errors.ts'
import type { Job } from '../../common/thread-jobs.ts'
import { isCutShort } from './cut-short.ts'
import { LEDGER, lacksSales, ledgersIn } from './ledgers.ts'
import { readManifest } from './manifest.ts'
import { COPY, NO_BACKUP } from './names.ts'
import { fromFile, type Tree, tree } from './tree.ts'
import type { Comparison, Look, Source } from './types.ts'
import { MOST_WARNINGS, reasonOf } from './update-copy.ts'
import { isFolder, lookAt } from './walk.ts'

export interface Asked {
  /** A copy, or the folder that holds one. */
  folder: string
  places: Source[]
}

export type RestoreNews = { done: number; total: number } | { warning: string }

interface Missing {
  key: string
  place: Source
  /** From the kind's own folder. */
  path: string
}

const FILES_A_NEWS = 25

/** On Windows a colon names a drive or a stream, and dots and blanks at a name's end are dropped. */
const LEADS_AWAY = process.platform === 'win32' ? /^[. ]*$|[:\0]/ : /^\.{0,2}$|\0/

const staysInside = (path: string) => !path.split(/[/\\]/).some(part => LEADS_AWAY.test(part))

const rootIn = (folder: string) =>
  basename(folder) !== COPY && isFolder(join(folder, COPY)) ? join(folder, COPY) : folder

/** A voice is the files of one name, anything else a folder; '' for the notes that lie beside those folders. */
function thingOf(key: string) {
  const [kind, name, below] = key.split('/')
  if (below) return `${kind}/${name}`
  if (kind === 'voices') return `${kind}/${name.split('.')[0]}`
  return kind === 'sales' ? key : ''
}

/** What is here was cut short. A ledger that broke is for the sales module. */
const isBeginning = (copy: Tree, key: string, here: string) =>
  key !== LEDGER && !!lookAt(here)?.isFile() && !!copy.file(key) && isCutShort(here, copy.at(key))

function findMissing({ folder, places }: Asked) {
  const root = rootIn(resolve(folder))
  const copy = tree(root)
  const manifest = readManifest(copy)
  if (!manifest) throw new PersonError(NO_BACKUP)

  const kinds: Comparison['kinds'] = {}
  const things = new Set<string>()
  const missing: Missing[] = []
  for (const [key, { size }] of manifest.entries) {
    const place = places.find(({ kind }) => key.startsWith(`${kind}/`))
    const path = place ? key.slice(place.kind.length + 1) : ''
    if (!place || !staysInside(path)) continue
    const here = `${place.folder}/${path}`
    const found = lookAt(here)
    const isHere = !!found && !(found.size < size && isBeginning(copy, key, here))
    // A link in the file's stead counts as missing, so that the person hears that it couldn't be brought back.
    if (!isHere && !lookAt(copy.at(key))) continue
    const standing = (kinds[place.kind] ??= { have: 0, missing: 0, things: 0 })
    if (isHere) {
      standing.have++
      continue
    }
    const thing = thingOf(key)
    if (thing && !things.has(thing)) standing.things++
    things.add(thing)
    standing.missing++
    missing.push({ key, place, path })
  }
  return { root, copy, at: manifest.at, kinds, missing }
}

/** A ledger that is here counts as missing too while the copy holds sales that it never had. */
function findLacking(asked: Asked) {
  const found = findMissing(asked)
  const { copy, kinds, missing } = found
  const place = asked.places.find(({ kind }) => kind === 'sales')
  if (!place || !kinds.sales || missing.some(({ key }) => key === LEDGER)) return found
  const path = basename(LEDGER)
  if (!lacksSales(join(place.folder, path), ledgersIn(copy))) return found
  const { have, things } = kinds.sales
  kinds.sales = { have: Math.max(0, have - 1), missing: kinds.sales.missing + 1, things: things + 1 }
  missing.push({ key: LEDGER, place, path })
  return found
}

export function compare(asked: Asked): Comparison {
  const { root, at, kinds, missing } = findLacking(asked)
  const pairs = missing.map(({ key, place, path }) => ({ from: join(root, key), to: join(place.folder, path) }))
  return { ok: true, root, at, kinds, missing: pairs }
}

export function look(asked: Asked): Look {
  const { root, at, kinds, missing } = findLacking(asked)
  return { ok: true, folder: root, at, kinds, missing: missing.length }
}

/** A thing shows in the lists by the file at the top of its folder, which so comes when all below it is there. */
const deepestFirst = (missing: Missing[]) =>
  missing.map(file => ({ ...file, depth: file.path.split('/').length })).sort((a, b) => b.depth - a.depth)

/** `ledgers` are for the sales module, which alone writes to a ledger that is here. */
export function bringBack({ stop, ...asked }: Asked & { stop: Int32Array }, job: Job<RestoreNews>) {
  const { copy, missing } = findMissing(asked)
  const homes = new Map<Source, Tree>()
  const made = { copied: 0, failed: 0 }

  function homeOf(place: Source) {
    if (!homes.has(place)) {
      mkdirSync(place.folder, { recursive: true })
      homes.set(place, tree(place.folder))
    }
    return homes.get(place)!
  }

  for (const [before, { key, place, path }] of deepestFirst(missing).entries()) {
    if (Atomics.load(stop, 0)) return { ...made, ledgers: [], hasLedgerCome: false }
    try {
      if (!copy.file(key)) throw new Error('The backup holds no plain file of that name.')
      const home = homeOf(place)
      if (home.file(path) && isBeginning(copy, key, home.at(path))) unlinkSync(home.at(path))
      if (home.add(path, fromFile(copy.at(key)))) made.copied++
    } catch (error) {
      if (++made.failed <= MOST_WARNINGS)
        job.progress({ warning: `A file couldn’t be brought back: ${reasonOf(error)}` })
    }
    if ((before + 1) % FILES_A_NEWS === 0) job.progress({ done: before + 1, total: missing.length })
  }
  const hasLedgerCome = missing.some(({ key }) => key === LEDGER)
  return { ...made, ledgers: ledgersIn(copy), hasLedgerCome }
}
