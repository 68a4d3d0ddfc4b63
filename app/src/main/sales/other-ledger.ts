// A ledger from elsewhere, such as a backup's: which of its lines this one never had, and their taking in.

import { PersonError } from '../../common/errors.ts'
import { isNewer, parseFile } from '../../common/files/form-version.ts'
import { keySet } from './bring-in.ts'
import { countedAnotherWay, summedAnotherWay } from './double-count.ts'
import { clean, FULL, isMissing, type Ledger, type Line, MAX_ROWS, notesOf } from './ledger.ts'
import { HAND } from './reports/stores.ts'

const TWICE =
  'When this came back from a backup, your sales already held another report of the same book and time. If both cover the same sales they are now counted twice: take one of the two out.'

/**
 * Changes nothing. Empty when the file is missing or no JSON, and null when a newer suite has saved it; throws when it
 * can't be read.
 */
export function ledgerIn(file: string) {
  try {
    const stored = parseFile(file)
    return isNewer(stored) ? null : clean(stored)
  } catch (error) {
    if (isMissing(error) || error instanceof SyntaxError) return clean(null)
    throw error
  }
}

/** Without those that a newer suite has saved. */
export const knownIn = (files: readonly string[]) => files.flatMap(file => ledgerIn(file) ?? [])

const takenOutOf = (ledgers: readonly Ledger[]) => new Set(ledgers.flatMap(({ takenOut }) => [...takenOut]))

/** Each sale once, and none that the person took out on purpose: it may have been counted twice. */
export function neverHad(ledger: Ledger, others: readonly Ledger[]) {
  const keys = keySet(ledger)
  const takenOut = takenOutOf([ledger, ...others])
  const lines = new Map<string, Line>()
  for (const line of others.flatMap(({ rows }) => rows)) {
    const isKnown = keys.has(line.key) || lines.has(line.key) || takenOut.has(line.id) || takenOut.has(line.importId)
    if (!isKnown) lines.set(line.key, line)
  }
  return [...lines.values()]
}

/** The reports among `lines` that may count sales which this ledger alone has: told as when one is brought in by hand. */
function maybeTwice({ rows }: Ledger, others: readonly Ledger[], lines: readonly Line[]) {
  // A line that both have is no sign of a double count.
  const shared = new Set(others.flatMap(({ rows }) => rows.map(({ key }) => key)))
  const own = rows.filter(({ key }) => !shared.has(key))
  const ofReports = own.filter(({ importId }) => importId !== HAND.id)
  const reports = [...new Set(lines.map(({ importId }) => importId))]
  return reports.filter(id => {
    const came = lines.filter(({ importId }) => importId === id)
    return countedAnotherWay(own, came) || summedAnotherWay(ofReports, came)
  })
}

/** The ledger with those lines, their reports and what was said of their titles; null when there are none. */
export function joined(ledger: Ledger, others: readonly Ledger[]): Ledger | null {
  const lines = neverHad(ledger, others)
  if (!lines.length) return null
  if (ledger.rows.length + lines.length > MAX_ROWS) throw new PersonError(FULL)
  const cameWith = new Set(lines.map(({ importId }) => importId))
  const reports = others.flatMap(({ imports }) => imports).filter(({ id }) => cameWith.has(id))
  const twice = maybeTwice(ledger, others, lines)
  const noted = reports.map(report =>
    twice.includes(report.id) ? { ...report, notes: notesOf([TWICE, ...(report.notes ?? [])]) } : report,
  )
  const imports = new Map([...noted, ...ledger.imports].map(report => [report.id, report]))
  return {
    rows: [...lines, ...ledger.rows],
    imports: [...imports.values()].sort((a, b) => a.at - b.at),
    ties: new Map([...others, ledger].flatMap(({ ties }) => [...ties])),
    takenOut: takenOutOf([ledger, ...others]),
  }
}
