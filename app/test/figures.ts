// For benches that count over many books or random histories: what they were asked for, chances that fall the same way each
// time, and one table of what was counted.

import { existsSync } from 'node:fs'

export const asked = process.argv.slice(2)
/** Each thing that went wrong is told. */
export const isLong = asked.includes('-v')
/** What is to be looked at alone; '' for all. */
export const wanted = asked.find(word => word !== '-v' && !existsSync(word)) ?? ''

const END = 2 ** 31 - 1
let state = 1
export function seed(number: number) {
  state = number % END
}
export const chance = () => (state = (state * 48271) % END) / END
export const below = (end: number) => Math.floor(chance() * end)
export const pick = <One>(list: readonly One[]) => list[below(list.length)]

const table: Record<string, Record<string, number>> = {}
/** Adds to these rows, and to that of all. */
export function count(rows: string[], counts: Record<string, number>) {
  for (const name of [...rows, 'all']) {
    const row = (table[name] ??= {})
    for (const [what, more] of Object.entries(counts)) row[what] = (row[what] ?? 0) + more
  }
}
export function showCounts() {
  const { all, ...rows } = table
  console.table({ ...rows, all })
}
