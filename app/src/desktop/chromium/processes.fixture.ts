// What processes cost, for the benches.

import { readFileSync } from 'node:fs'

const TICKS_A_SECOND = 100

export const say = (name: string, value: number, unit: string) =>
  console.log(`${name}: ${Math.round(value * 100) / 100} ${unit}`)

export const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]

/** One that has ended meanwhile counts nothing. */
const sum = (ids: number[], read: (id: number) => number) =>
  ids.reduce((total, id) => {
    try {
      return total + read(id)
    } catch {
      return total
    }
  }, 0)

/** Seconds of a core used so far. */
export const coreSeconds = (ids: number[]) =>
  sum(ids, id => {
    const stat = readFileSync(`/proc/${id}/stat`, 'utf8')
    const [user, system] = stat
      .slice(stat.lastIndexOf(')') + 2)
      .split(' ')
      .slice(11, 13)
    return (Number(user) + Number(system)) / TICKS_A_SECOND
  })

/** Shared pages counted once. */
export const megabytes = (ids: number[]) =>
  sum(ids, id => Number(/^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${id}/smaps_rollup`, 'utf8'))?.[1] ?? 0) / 1000)
