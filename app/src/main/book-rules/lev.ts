import { gather } from './gather.ts'

/**
 * The edits of one letter that turn a text into another: put in, taken out, replaced, or swapped with its neighbour.
 * Exact up to `limit`; above it the answer is only some larger number.
 */
export function lev(a: string, b: string, limit: number): number {
  if (a === b) return 0
  const tooMany = limit + 1
  if (Math.abs(a.length - b.length) > limit) return tooMany
  let older: number[] = []
  let old = Array.from({ length: b.length + 1 }, (_, j) => j)
  let oldLeast = 0
  for (let i = 1; i <= a.length; i++) {
    const row = [i]
    let least = i
    for (let j = 1; j <= b.length; j++) {
      let edits = Math.min(old[j] + 1, row[j - 1] + 1, old[j - 1] + (a[i - 1] === b[j - 1] ? 0 : 1))
      if (i > 1 && j > 1 && a[i - 1] === b[j - 2] && a[i - 2] === b[j - 1]) edits = Math.min(edits, older[j - 2] + 1)
      row.push(edits)
      least = Math.min(least, edits)
    }
    if (Math.min(least, oldLeast) > limit) return tooMany
    older = old
    old = row
    oldLeast = least
  }
  return old[b.length]
}

/** Longer "words" are no names but something pasted. */
const LONGEST = 40

/**
 * Finds the words one edit away from a given one, by their place in the list, without comparing each with each: two
 * such words share a spelling once a letter is left out.
 */
export function neighbours(words: readonly string[]) {
  const spellings = (word: string) =>
    word.length > LONGEST ? [] : new Set([word, ...Array.from(word, (_, i) => word.slice(0, i) + word.slice(i + 1))])
  const shelf = new Map<string, number[]>()
  words.forEach((word, index) => {
    for (const spelling of spellings(word)) gather(shelf, spelling, index)
  })
  return (word: string) => {
    const found = new Set([...spellings(word)].flatMap(spelling => shelf.get(spelling) ?? []))
    return [...found].filter(index => lev(word, words[index], 1) === 1).sort((a, b) => a - b)
  }
}
