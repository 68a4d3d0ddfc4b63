// The ledger's file: every sales line in one JSON object, read whole and written whole.

import { mkdirSync, renameSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { messageOf, PersonError } from '../../common/errors.ts'
import { writeFileAtomic } from '../../common/files/atomic-file.ts'
import { isNewer, parseFile, savedByNewer } from '../../common/files/form-version.ts'
import { FORMATS, type SalesRow } from '../../common/records/sales-row.ts'
import { isRecord } from '../../common/values.ts'

export const MAX_ROWS = 200_000
export const FULL =
  'Your sales hold 200,000 lines at most, and this would take them past that. Take out a report you no longer need, then try again.'
export const NOT_READ = 'Your sales couldn’t be read.'
const NOT_SAVED = 'Your sales couldn’t be saved. Check that this computer’s disk isn’t full, then try again.'

export const isTitleId = (id: string) => /^r[a-z0-9]{6,24}$/.test(id)

export interface Line extends SalesRow {
  id: string
  /** The report it came with; "hand" for every line written by hand. */
  importId: string
  /** What tells it from every other line. */
  key: string
  /** The title it is tied to, or ''. */
  recId: string
  store: string
  /** Only on lines written by hand, as is `at`. */
  note?: string
  /** When it was written in, in ms. */
  at?: number
}

/** A report that was brought in. */
export interface Import {
  id: string
  file: string
  store: string
  /** The lines it added when it came in, and their earliest and latest dates. */
  rows: number
  from: string
  to: string
  at: number
  /** What the person was told when it came in. */
  notes?: string[]
}

export interface Ledger {
  rows: Line[]
  imports: Import[]
  ties: Map<string, string>
  /** The ids of the reports and single lines that the person took out, which no backup brings back. */
  takenOut: Set<string>
  /** The keys of all lines; made when first needed. */
  keys?: Set<string>
}

const UNEVEN = /^\s|\s$|\s\s|[^\S ]|[\0-\x1f\x7f]/

/** Text as the ledger keeps it: one line, without control characters. */
export function line(value: unknown, most: number) {
  const text = typeof value === 'string' ? value : typeof value === 'number' ? String(value) : ''
  const even = UNEVEN.test(text)
    ? text
        .replace(/[\0-\x1f\x7f]+/g, ' ')
        .replace(/\s+/g, ' ')
        .trim()
    : text
  return even.length > most ? even.slice(0, most) : even
}

const amount = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : 0)
const matching = (value: unknown, pattern: RegExp) => (typeof value === 'string' && pattern.test(value) ? value : '')
const DAY = /^\d{4}-\d\d(?:-\d\d)?$/

function cleanLine(row: Record<string, unknown>): Line {
  const recId = line(row.recId, 40)
  const cleaned: Line = {
    id: line(row.id, 60),
    importId: line(row.importId, 40),
    key: line(row.key, 60),
    recId: isTitleId(recId) ? recId : '',
    store: line(row.store, 24) || 'other',
    date: matching(row.date, DAY),
    title: line(row.title, 300),
    author: line(row.author, 200),
    bookId: line(row.bookId, 40),
    format: FORMATS.find(format => format === row.format) ?? 'other',
    market: line(row.market, 80),
    units: amount(row.units),
    returned: amount(row.returned),
    free: amount(row.free),
    pages: amount(row.pages),
    royalty: amount(row.royalty),
    currency: matching(row.currency, /^[A-Z]{3}$/),
  }
  const note = line(row.note, 300)
  if (note) cleaned.note = note
  if (row.at !== undefined) cleaned.at = amount(row.at)
  return cleaned
}

/** As the ledger keeps them, of the sentences given. */
export const notesOf = (sentences: readonly unknown[]) =>
  sentences
    .filter(note => typeof note === 'string')
    .map(note => line(note, 400))
    .filter(Boolean)
    .slice(0, 4)

function cleanImport(entry: Record<string, unknown>): Import {
  const notes = Array.isArray(entry.notes) ? notesOf(entry.notes) : []
  return {
    id: line(entry.id, 40),
    file: line(entry.file, 200),
    store: line(entry.store, 24) || 'other',
    rows: amount(entry.rows),
    from: matching(entry.from, DAY),
    to: matching(entry.to, DAY),
    at: amount(entry.at),
    ...(notes.length ? { notes } : {}),
  }
}

const isTie = ([key, id]: [string, unknown]): boolean =>
  /^[tfi]:./s.test(key) && key.length <= 210 && typeof id === 'string' && (id === '' || isTitleId(id))

/** Whatever a file held, in the form that the rest relies on. */
export function clean(read: unknown): Ledger {
  const { rows, imports, ties, takenOut } = isRecord(read) ? read : {}
  const lines: Line[] = []
  for (const row of Array.isArray(rows) ? rows : []) {
    if (lines.length === MAX_ROWS) break
    const cleaned = isRecord(row) ? cleanLine(row) : null
    if (cleaned?.id && cleaned.importId && cleaned.key && cleaned.date) lines.push(cleaned)
  }
  return {
    rows: lines,
    imports: (Array.isArray(imports) ? imports : [])
      .filter(isRecord)
      .map(cleanImport)
      .filter(({ id }) => id),
    ties: new Map(Object.entries(isRecord(ties) ? ties : {}).filter(isTie) as [string, string][]),
    takenOut: new Set((Array.isArray(takenOut) ? takenOut : []).map(id => line(id, 60)).filter(Boolean)),
  }
}

export const isMissing = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ENOENT'

/** Time and size of the file, by which another hand's change shows; '' without one. Throws when it can't be told. */
export function stampOf(file: string) {
  const stat = statSync(file, { throwIfNoEntry: false })
  return stat ? `${stat.mtimeMs} ${stat.size}` : ''
}

export type Log = (message: string) => void

/** The ledger in memory as long as the file is the one it was read from or last written to. */
export function ledgerFile(file: string, log: Log) {
  let held: { ledger: Ledger; stamp: string } | null = null
  /** The file holds no JSON and could not be moved: nothing may be written over it. */
  let stuck = false

  function setAside() {
    try {
      renameSync(file, join(dirname(file), `ledger.unreadable-${Date.now().toString(36)}.json`))
      stuck = false
    } catch (error) {
      stuck = !isMissing(error)
    }
  }

  /**
   * A file that is locked or fails for a moment is left alone: the sales are then not to be had, and not empty. Only
   * text that is no JSON is set aside.
   */
  function read() {
    let stored: unknown
    try {
      stored = parseFile(file)
    } catch (cause) {
      if (isMissing(cause)) return clean(null)
      const isBroken = cause instanceof SyntaxError
      log(`the ledger could not be read${isBroken ? ' and was set aside' : ''}: ${messageOf(cause)}`)
      if (!isBroken) throw new PersonError(NOT_READ, { cause, retry: true })
      setAside()
      return clean(null)
    }
    if (isNewer(stored)) throw savedByNewer('Your sales were', 'open them')
    return clean(stored)
  }

  function stamp() {
    try {
      return stampOf(file)
    } catch (cause) {
      throw new PersonError(NOT_READ, { cause, retry: true })
    }
  }

  return {
    load() {
      const now = stamp()
      if (held?.stamp === now) return held.ledger
      held = null
      stuck = false
      const ledger = read()
      held = { ledger, stamp: now }
      return ledger
    },

    /** A change that could not be written is gone from memory too: the next use reads what the disk holds. */
    save(ledger: Ledger) {
      const { rows, imports, ties } = ledger
      const takenOut = ledger.takenOut.size ? [...ledger.takenOut] : undefined
      held = null
      try {
        if (stuck) setAside()
        if (stuck) throw new Error('The unreadable ledger is still in its place.')
        mkdirSync(dirname(file), { recursive: true })
        writeFileAtomic(file, JSON.stringify({ v: 1, rows, imports, ties: Object.fromEntries(ties), takenOut }))
        held = { ledger, stamp: stampOf(file) }
      } catch (cause) {
        log(`the ledger could not be saved: ${messageOf(cause)}`)
        throw new PersonError(NOT_SAVED, { cause })
      }
    },
    /** Of the file that the memory copy belongs to. */
    stamp: () => held?.stamp ?? '',
  }
}
