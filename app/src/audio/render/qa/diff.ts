import { sharedAfter } from '../../../common/records/shared-words.ts'

/** One word that both lists have, or the words between two such: what was written and what was heard. */
export interface Step {
  kind: 'equal' | 'diff'
  a: string[]
  b: string[]
}

/** The steps that turn one list of words into another. */
export function diffWords(a: readonly string[], b: readonly string[]) {
  const shared = sharedAfter(a, b)
  const steps: Step[] = []
  let open: Step | null = null
  for (let i = 0, j = 0; i < a.length || j < b.length; ) {
    if (i < a.length && a[i] === b[j]) {
      steps.push({ kind: 'equal', a: [a[i++]], b: [b[j++]] })
      open = null
      continue
    }
    if (!open) steps.push((open = { kind: 'diff', a: [], b: [] }))
    const writtenFirst = j === b.length || (i < a.length && shared(i + 1, j) >= shared(i, j + 1))
    if (writtenFirst) open.a.push(a[i++])
    else open.b.push(b[j++])
  }
  return steps
}

/** Single letters to put in, take out or change. */
export function distance(a: string, b: string) {
  let row = Array.from({ length: b.length + 1 }, (_, n) => n)
  for (let i = 1; i <= a.length; i++) {
    const next = [i]
    for (let j = 1; j <= b.length; j++)
      next.push(Math.min(next[j - 1] + 1, row[j] + 1, row[j - 1] + (a[i - 1] === b[j - 1] ? 0 : 1)))
    row = next
  }
  return row[b.length]
}
