/** The place of the first number above `value` in a sorted list. */
export function firstAbove(sorted: readonly number[], value: number) {
  let low = 0
  let high = sorted.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (sorted[middle] > value) high = middle
    else low = middle + 1
  }
  return low
}

/** Stretches of a text, kept in order and joined where they meet, so that a place is looked up fast. */
export function stretches() {
  const starts: number[] = []
  const ends: number[] = []
  return {
    /** Whether any of them shares a character with this one. */
    meets(from: number, to: number) {
      const next = firstAbove(ends, from)
      return next < starts.length && starts[next] < to
    },
    /** Whether one of them has it whole. */
    holds(from: number, to: number) {
      const next = firstAbove(ends, from)
      return next < starts.length && starts[next] <= from && to <= ends[next]
    },
    add(from: number, to: number) {
      const first = firstAbove(ends, from)
      let past = first
      while (past < starts.length && starts[past] < to) past++
      const joined = past > first
      starts.splice(first, past - first, joined ? Math.min(from, starts[first]) : from)
      ends.splice(first, past - first, joined ? Math.max(to, ends[past - 1]) : to)
    },
  }
}
