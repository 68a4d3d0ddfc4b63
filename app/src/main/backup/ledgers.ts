// All sales are one file, so a ledger that is here says nothing of whether the backup's sales are. For the worker.

import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { knownIn, ledgerIn, neverHad } from '../sales/other-ledger.ts'
import { fromFile, type Tree } from './tree.ts'
import { isFolder } from './walk.ts'

export const LEDGER = 'sales/ledger.json'

/** An earlier one that was kept, or one that a service renamed since two computers had written theirs at once. */
export const isOtherLedger = (name: string) => /^ledger.+\.json$/.test(name)

/** The copy's other ledgers, then its newest. */
export function ledgersIn(copy: Tree) {
  const names = isFolder(copy.at('sales')) ? readdirSync(copy.at('sales')) : []
  const kept = names.filter(isOtherLedger).map(name => `sales/${name}`)
  return [...kept, LEDGER].filter(key => copy.file(key)).map(copy.at)
}

/** What a newer suite has saved lacks nothing, and is not added to another one. */
export function lacksSales(own: string, ledgers: string[]) {
  const ledger = ledgerIn(own)
  return !!ledger && neverHad(ledger, knownIn(ledgers)).length > 0
}

/**
 * Before `own` takes its place: the copy's ledger stays, under another name, when it holds sales that `own` never had, or
 * nobody here can tell.
 */
export function keepLedger(copy: Tree, own: string) {
  const file = copy.at(LEDGER)
  if (!copy.file(LEDGER)) return
  const [mine, theirs] = [own, file].map(ledgerIn)
  if (mine && theirs && !neverHad(mine, [theirs]).length) return
  // Named by what it holds: two computers that take turns at one folder would else add one with every run.
  const mark = createHash('sha1').update(readFileSync(file)).digest('hex').slice(0, 12)
  copy.add(`sales/ledger.kept-${mark}.json`, fromFile(file))
}
