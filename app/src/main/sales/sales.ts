// What the person's books sold and earned: added up from the reports that the stores give them and from sales they write
// in by hand. It all stays on this computer.

import { join } from 'node:path'
import { messageOf, PersonError } from '../../common/errors.ts'
import type { Cancelled, Refusal } from '../../common/result.ts'
import { isRecord, stringOf } from '../../common/values.ts'
import type { Context } from '../context.ts'
import { requestGuard } from '../core/guard.ts'
import type { Saved } from '../publish/manuscript/manuscript.ts'
import type { HandSale, WrittenSale } from './by-hand.ts'
import { chooseReports, MAX_BYTES, type Offered, reportName, TOO_LARGE, UNREADABLE } from './files.ts'
import { type FileReply, isGroupKey, refused } from './jobs.ts'
import { MAX_ROWS } from './ledger.ts'
import { addUp, type Narrowing, type SalesState } from './sums.ts'
import { ledgerThread } from './thread.ts'
import { lookUp, titlesAmong } from './titles.ts'

export { idKey, titleKey } from './keys.ts'
export type { FileReply, HandSale, Narrowing, SalesState, WrittenSale }

/** `files` in the order given, the failed ones too; the sums are over all of them. */
export interface BroughtIn {
  ok: true
  files: FileReply[]
  added: number
  skipped: number
}

export interface Sales {
  /** The added-up sales, at once. */
  state(asked?: Narrowing): SalesState | Refusal
  /** Of one title. */
  forRecord(recId: string): SalesState | Refusal
  /** To wait for before `state`, where there is time: a large ledger is then read off the main thread. */
  ready(): Promise<void>
  /** Adds the lines of these ledger files that the sales never had, and gives how many. The caller tells the window. */
  takeIn(files: readonly string[]): Promise<number>
  readonly FILE: string
  readonly MAX_ROWS: number
}

declare module '../context.ts' {
  interface Context {
    sales: Sales
  }
  interface Api {
    'sales.state': (asked?: Narrowing) => SalesState | Refusal
    'sales.import': () => BroughtIn | Cancelled | Refusal
    /** A file dropped on the window; its bytes are taken over. */
    'sales.importBytes': (name: string, bytes: Uint8Array) => BroughtIn | Refusal
    'sales.add': (sale: HandSale) => { ok: true; id: string } | Refusal
    /** The sales written by hand, of all titles; the latest first. */
    'sales.byHand': () => { ok: true; sales: WrittenSale[] } | Refusal
    /** A report's lines ("hand": those written by hand), or one line. */
    'sales.remove': (what: { importId?: string; id?: string }) => { ok: true; removed: number } | Refusal
    /** The lines of a title group are that title; with '' they are none of the person's. */
    'sales.tie': (groupKey: string, recId: string) => { ok: true; rows: number } | Refusal
    /** Takes such a tie back, by the same group key. */
    'sales.untie': (groupKey: string) => { ok: true; rows: number } | Refusal
    'sales.export': () => Saved
    'sales.clear': () => { ok: true; removed: number } | Refusal
  }
  interface Events {
    /** Any change of the sales. */
    sales: { type: 'change' }
  }
}

/** Bytes in whichever form a request brings them; null when they are none. */
function bytesOf(value: unknown) {
  if (ArrayBuffer.isView(value)) return new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
  if (value instanceof ArrayBuffer) return new Uint8Array(value)
  if (!Array.isArray(value)) return null
  if (value.length > MAX_BYTES) throw new PersonError(TOO_LARGE)
  return value.every(byte => Number.isInteger(byte) && byte >= 0 && byte < 256) ? Uint8Array.from(value) : null
}

export function sales(ctx: Context) {
  const { guarded, refusalFor } = requestGuard(ctx.logger, 'sales')
  const log = (message: string) => ctx.logger.log('error', 'sales', message)
  const FILE = join(ctx.USER_DATA, 'sales', 'ledger.json')
  const ledger = ledgerThread(FILE, log)
  const changed = () => ctx.send('sales', { type: 'change' })

  /** None while they can't be listed: what the person said about them is kept. */
  function titles() {
    try {
      return titlesAmong(ctx.records.all())
    } catch (error) {
      log(`the titles could not be listed: ${messageOf(error)}`)
      return []
    }
  }

  function state(asked?: unknown): SalesState | Refusal {
    try {
      return addUp(ledger.tally(), lookUp(titles()), asked)
    } catch (error) {
      return refusalFor(error)
    }
  }

  async function bringIn(report: Offered): Promise<FileReply> {
    if ('error' in report) return refused(report.name, report.error)
    let bytes: Uint8Array | null
    try {
      bytes = bytesOf(await report.bytes())
    } catch (error) {
      return refused(report.name, error instanceof PersonError ? error.message : UNREADABLE)
    }
    if (!bytes) return refused(report.name, UNREADABLE)
    if (bytes.length > MAX_BYTES) return refused(report.name, TOO_LARGE)
    try {
      return await ledger.run('bringIn', report.name, bytes, titles())
    } catch (error) {
      // The ledger itself could not be read or written: the reports after this one would fare no better.
      if (error instanceof PersonError) throw error
      // A file made to fill the memory ends the ledger's thread, and nothing else.
      log(`a report could not be read: ${(error instanceof Error && error.stack) || error}`)
      return refused(report.name, UNREADABLE)
    }
  }

  async function bringInAll(reports: readonly Offered[]): Promise<BroughtIn> {
    const files: FileReply[] = []
    for (const report of reports) files.push(await bringIn(report))
    const total = (count: 'added' | 'skipped') => files.reduce((sum, file) => sum + file[count], 0)
    const done = { ok: true, files, added: total('added'), skipped: total('skipped') } as const
    if (done.added) changed()
    return done
  }

  Object.assign(ctx.api, {
    'sales.state': guarded(async asked => {
      await ledger.ready()
      return state(asked)
    }),

    'sales.import': guarded(async () => {
      const reports = await chooseReports(ctx)
      return reports ? bringInAll(reports) : { ok: false, cancelled: true }
    }),

    'sales.importBytes': guarded((name, bytes) =>
      bringInAll([{ name: reportName(stringOf(name)), bytes: async () => bytes }]),
    ),

    'sales.add': guarded(async sale => {
      const id = await ledger.run('add', sale, titles())
      changed()
      return { ok: true, id }
    }),

    'sales.byHand': guarded(async () => ({ ok: true, sales: await ledger.run('byHand') })),

    'sales.remove': guarded(async what => {
      const { importId, id } = isRecord(what) ? what : {}
      const chosen = stringOf(importId) ? { importId: stringOf(importId) } : { id: stringOf(id) }
      if (chosen.id === '') throw new PersonError('Nothing was chosen to take out.')
      const done = await ledger.run('remove', chosen, titles())
      if (done.changed) changed()
      return { ok: true, removed: done.removed }
    }),

    'sales.tie': guarded(async (key, recId) => {
      if (!isGroupKey(stringOf(key))) throw new PersonError('Those lines couldn’t be found.')
      const rows = await ledger.run('tie', stringOf(key), stringOf(recId), titles())
      changed()
      return { ok: true, rows }
    }),

    'sales.untie': guarded(async key => {
      const rows = await ledger.run('untie', stringOf(key), titles())
      changed()
      return { ok: true, rows }
    }),

    'sales.export': guarded(async () => {
      const bytes = await ledger.run('list', titles())
      return ctx.manuscript.saveAs('Sales', 'csv', bytes)
    }),

    'sales.clear': guarded(async () => {
      const done = await ledger.run('clear')
      if (done.changed) changed()
      return { ok: true, removed: done.removed }
    }),
  } satisfies Context['api'])

  ctx.sales = {
    state,
    forRecord: recId => state({ recId: stringOf(recId) || '-' }),
    ready: () => ledger.ready(),
    takeIn: files => ledger.run('takeIn', files, titles()),
    FILE,
    MAX_ROWS,
  }
}
