// Paragraphs that a chapter has twice, in the same order: a scene that was pasted again, or one that was written anew
// with the old one left in.

import { gather } from '../../book-rules/gather.ts'

/** A stretch of paragraphs that stand in the text before, by their numbers; `to` is not in it. */
export interface Passage {
  from: number
  to: number
  /** Where it stands first. */
  first: number
  /** Some of its neighbours stand beside the first copy too, but not all: which version stays only the person knows. */
  isRevised: boolean
  /** How many copies there are. */
  copies: number
}

/** Earlier places of a line that are tried: “Yes,” he said may stand in hundreds. */
const MOST_TRIED = 12
/** Paragraphs that may differ between two stretches of one scene. */
const GAP = 8

/** The longest passage from a place on that stands before it; of several the nearest. */
function passageAt(keys: readonly string[], from: number, places: readonly number[]) {
  if (keys[from] === keys[from - 1]) return { first: from - 1, to: from + 1 }
  let best: Pick<Passage, 'first' | 'to'> | undefined
  for (const first of places.slice(-MOST_TRIED).reverse()) {
    let length = 1
    while (first + length < from && from + length < keys.length && keys[first + length] === keys[from + length])
      length++
    if (!best || length > best.to - from) best = { first, to: from + length }
  }
  return best
}

/** Of the paragraphs of a chapter, each by its words; `counts` says of which a repeat means something. */
export function repeatedPassages(keys: readonly string[], counts: (paragraph: number) => boolean): Passage[] {
  const seen = new Map<string, number[]>()
  const passages: Passage[] = []
  for (let from = 0; from < keys.length; ) {
    const found = passageAt(keys, from, seen.get(keys[from]) ?? [])
    const to = found?.to ?? from + 1
    if (found && keys.slice(from, to).some((_, n) => counts(from + n)))
      passages.push({ from, to, first: found.first, isRevised: false, copies: 2 })
    for (; from < to; from++) gather(seen, keys[from], from)
  }
  const isOneScene = (one: Passage, next?: Passage) =>
    !!next &&
    next.from > one.to &&
    next.from - one.to <= GAP &&
    Math.abs(next.from - next.first - (one.from - one.first)) <= GAP
  for (const [n, passage] of passages.entries()) {
    const { from, to } = passage
    const counted = keys.slice(from, to).findIndex((_, at) => counts(from + at))
    passage.copies = seen.get(keys[from + counted])?.length ?? 2
    passage.isRevised = (n > 0 && isOneScene(passages[n - 1], passage)) || isOneScene(passage, passages[n + 1])
  }
  return passages
}
