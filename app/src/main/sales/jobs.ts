// Everything that is done with the ledger's lines. Each job runs from start to end without a pause, but for the reading
// of a report, which comes before the ledger is touched.

import { PersonError } from '../../common/errors.ts'
import { type BroughtIn, bringIn } from './bring-in.ts'
import { addByHand, writtenSales } from './by-hand.ts'
import { keptTally } from './kept-tally.ts'
import { isTitleId, type Ledger, type Line, type Log, ledgerFile } from './ledger.ts'
import { joined, knownIn } from './other-ledger.ts'
import { parse } from './reports/index.ts'
import { HAND } from './reports/stores.ts'
import { savedList } from './saved-list.ts'
import { type Tally, tallyOf } from './tally.ts'
import { groupKey, isFixed, lookUp, type Title, type Titles, tieKeys, tieOf, titleOf } from './titles.ts'

/** What became of one report. */
export interface FileReply extends Partial<Omit<BroughtIn, 'added' | 'skipped'>> {
  /** The file's name. */
  file: string
  ok: boolean
  /** Empty when the file was refused before it was read. */
  store: string
  storeName: string
  added: number
  skipped: number
  /** The sentence for the person; only when `ok` is false. */
  error?: string
}

export const refused = (file: string, error: string): FileReply => ({
  file,
  ok: false,
  store: '',
  storeName: '',
  added: 0,
  skipped: 0,
  error,
})

/** Gives every line that is not fixed its title again, for titles come, go and change. */
function retie({ rows, ties }: Ledger, titles: Titles) {
  for (const line of rows) if (!isFixed(line)) line.recId = tieOf(line, ties, titles)
}

/** The ledger with only these of its lines. A report that goes whole is remembered by its own id. */
function keeping({ rows: before, imports, ties, takenOut: earlier }: Ledger, rows: Line[]): Ledger {
  const stays = new Set(rows)
  const left = new Set(rows.map(({ importId }) => importId))
  const takenOut = new Set(earlier)
  for (const line of before) {
    if (!stays.has(line)) takenOut.add(line.importId === HAND.id || left.has(line.importId) ? line.id : line.importId)
  }
  return { rows, imports: imports.filter(({ id }) => left.has(id)), ties, takenOut }
}

/** What lines and books were tied to before the person tied them. */
interface Tied {
  lines: Map<string, string>
  ties: Map<string, string | undefined>
}

export function ledgerJobs(path: string, log: Log) {
  const file = ledgerFile(path, log)
  /** By group key. It is offered for seconds, so none of it outlasts the suite. */
  const beforeTie = new Map<string, Tied>()
  let counted: { ledger: Ledger; stamp: string; tally: Tally } | null = null

  function save(ledger: Ledger, titles: readonly Title[]) {
    retie(ledger, lookUp(titles))
    file.save(ledger)
  }

  return {
    /** The sums' material, with the stamp of the file it belongs to. */
    tally() {
      const ledger = file.load()
      const stamp = file.stamp()
      if (counted?.ledger !== ledger || counted.stamp !== stamp) {
        counted = { ledger, stamp, tally: tallyOf(ledger) }
        keptTally(path).keep(stamp, counted.tally, ledger.rows.length)
      }
      return { stamp, tally: counted.tally }
    },

    async bringIn(name: string, bytes: Uint8Array, titles: readonly Title[]): Promise<FileReply> {
      const report = await parse(name, bytes)
      if (!report.ok) return refused(name, report.error)
      const { store, storeName } = report
      const ledger = file.load()
      try {
        const { warnings, ...done } = bringIn(ledger, name, report, titles)
        if (done.added) save(ledger, titles)
        return { file: name, ok: true, store, storeName, ...done, ...(warnings.length ? { warnings } : {}) }
      } catch (error) {
        if (!(error instanceof PersonError) || error.code !== 'full') throw error
        return { ...refused(name, error.message), store, storeName }
      }
    },

    add(sale: unknown, titles: readonly Title[]) {
      const ledger = file.load()
      const { id } = addByHand(ledger, sale, titles)
      save(ledger, titles)
      return id
    },

    byHand: () => writtenSales(file.load()),

    /** Adds the lines of other ledgers that this one never had; gives how many. */
    takeIn(files: readonly string[], titles: readonly Title[]) {
      const others = knownIn(files)
      // The one here may be a newer suite's too, and nothing is to be done with it.
      if (!others.length) return 0
      const ledger = file.load()
      const whole = joined(ledger, others)
      if (!whole) return 0
      save(whole, titles)
      return whole.rows.length - ledger.rows.length
    },

    /** Takes a report's lines out, or one line; gives how many went, and whether anything changed. */
    remove(what: { importId: string } | { id: string }, titles: readonly Title[]) {
      const ledger = file.load()
      const goes = 'importId' in what ? (['importId', what.importId] as const) : (['id', what.id] as const)
      const rows = ledger.rows.filter(line => line[goes[0]] !== goes[1])
      const rest = keeping(ledger, rows)
      const removed = ledger.rows.length - rows.length
      const changed = removed > 0 || rest.imports.length < ledger.imports.length
      if (changed) save(rest, titles)
      return { removed, changed }
    },

    /** These lines are that title, or with '' none of the person's; gives how many they are. */
    tie(key: string, recId: string, titles: readonly Title[]) {
      const ledger = file.load()
      const known = lookUp(titles)
      if (recId && !known.byId.has(recId)) throw new PersonError('That title is no longer here.')
      const lines = ledger.rows.filter(line => {
        const title = titleOf(line, isFixed(line) ? line.recId : '', ledger.ties, known)
        return groupKey(line, title, known) === key
      })
      if (!lines.length) throw new PersonError('Those lines are no longer in your sales.')
      const before: Tied = { lines: new Map(), ties: new Map() }
      for (const line of lines) {
        before.lines.set(line.id, line.recId)
        for (const book of tieKeys(line, known)) {
          if (!before.ties.has(book)) before.ties.set(book, ledger.ties.get(book))
          ledger.ties.set(book, recId)
        }
        line.recId = recId
      }
      save(ledger, titles)
      beforeTie.set(key, before)
      return lines.length
    },

    /** Takes a tie back, by the group key that its lines had before. */
    untie(key: string, titles: readonly Title[]) {
      const before = beforeTie.get(key)
      if (!before) throw new PersonError('That can no longer be taken back.')
      beforeTie.delete(key)
      const ledger = file.load()
      for (const [book, recId] of before.ties) {
        if (recId === undefined) ledger.ties.delete(book)
        else ledger.ties.set(book, recId)
      }
      for (const line of ledger.rows) line.recId = before.lines.get(line.id) ?? line.recId
      save(ledger, titles)
      return before.lines.size
    },

    /** Takes every line out. What the person said about their titles stays. */
    clear() {
      const ledger = file.load()
      const removed = ledger.rows.length
      const changed = removed > 0 || ledger.imports.length > 0
      if (changed) file.save(keeping(ledger, []))
      return { removed, changed }
    },

    /** The ledger as a spreadsheet's file. */
    list(titles: readonly Title[]) {
      const ledger = file.load()
      if (!ledger.rows.length) throw new PersonError('There are no sales to save yet.')
      return new TextEncoder().encode(savedList(ledger, titles))
    },
  }
}

export const isGroupKey = (key: string) =>
  /^[ti]:.{1,200}$/s.test(key) || (key.startsWith('r:') && isTitleId(key.slice(2)))

export type LedgerJobs = ReturnType<typeof ledgerJobs>
