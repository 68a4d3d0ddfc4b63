import { asHeard } from '../speech/as-heard.ts'
import { quoteParts } from '../speech/segment.ts'
import type { Chapter } from './records.ts'

/** An index in a list and the index of the same thing in its new form. */
type Pair = readonly [before: number, after: number]

/** The longest run of pairs that rises on both sides; the pairs given rise on the first. */
export function risingPairs(pairs: readonly Pair[]) {
  const ends: number[] = []
  const previous: number[] = []
  pairs.forEach(([, after], n) => {
    let low = 0
    let high = ends.length
    while (low < high) {
      const middle = (low + high) >> 1
      if (pairs[ends[middle]][1] < after) low = middle + 1
      else high = middle
    }
    previous[n] = low ? ends[low - 1] : -1
    ends[low] = n
  })
  const rising: Pair[] = []
  for (let n = ends.at(-1) ?? -1; n >= 0; n = previous[n]) rising.push(pairs[n])
  return rising.reverse()
}

/** Texts that stand in both lists, matched in order; one that comes more than once is matched by its neighbours. */
export function matchTexts(before: readonly string[], after: readonly string[]) {
  const pairs: Pair[] = []
  const match = (a: number, aEnd: number, b: number, bEnd: number) => {
    while (a < aEnd && b < bEnd && before[a] === after[b]) pairs.push([a++, b++])
    const tail: Pair[] = []
    while (a < aEnd && b < bEnd && before[aEnd - 1] === after[bEnd - 1]) tail.push([--aEnd, --bEnd])
    if (a < aEnd && b < bEnd) {
      const once = (texts: readonly string[], from: number, to: number) => {
        const places = new Map<string, number>()
        for (let n = from; n < to; n++) places.set(texts[n], places.has(texts[n]) ? -1 : n)
        return places
      }
      const there = once(after, b, bEnd)
      const both = Array.from(once(before, a, aEnd), ([text, n]): Pair => [n, there.get(text) ?? -1])
      const anchors = risingPairs(both.filter(([x, y]) => x >= 0 && y >= 0).sort((p, q) => p[0] - q[0]))
      for (const [x, y] of anchors) {
        match(a, x, b, y)
        pairs.push([x, y])
        a = x + 1
        b = y + 1
      }
      if (anchors.length) match(a, aEnd, b, bEnd)
    }
    for (const pair of tail.reverse()) pairs.push(pair)
  }
  match(0, before.length, 0, after.length)
  return pairs
}

interface Quote {
  key: string
  para: number
  text: string
}

const quotesIn = (paragraphs: readonly string[], from: number, to: number) =>
  paragraphs
    .slice(from, to)
    .flatMap((paragraph, n) =>
      quoteParts(paragraph).flatMap(({ q, text }): Quote[] =>
        q < 0 ? [] : [{ key: `${from + n}:${q}`, para: n, text: asHeard(text) }],
      ),
    )

function countByParagraph(quotes: readonly Quote[]) {
  const counts = new Map<number, number>()
  for (const { para } of quotes) counts.set(para, (counts.get(para) ?? 0) + 1)
  return counts
}

/** Paragraphs that stand only once in both texts and left their order. */
export function movedPairs(before: readonly string[], after: readonly string[], pairs: readonly Pair[]) {
  const [from, to] = [0, 1].map(side => new Set(pairs.map(pair => pair[side])))
  const left = (texts: readonly string[], stayed: ReadonlySet<number>) => {
    const places = new Map<string, number>()
    for (const [n, text] of texts.entries()) if (!stayed.has(n)) places.set(text, places.has(text) ? -1 : n)
    return places
  }
  const there = left(after, to)
  return Array.from(left(before, from), ([text, n]): Pair => [n, there.get(text) ?? -1]).filter(
    ([n, place]) => n >= 0 && place >= 0,
  )
}

/**
 * Keeps every quote with its speaker when a chapter's paragraphs change, since the keys count paragraphs and quotes.
 * `pairs` are the paragraphs that stayed. In a changed stretch the quotes that still stand keep their speaker; one
 * that was reworded keeps it where the stretch has the same paragraphs and quotes as before.
 */
export function carryQuotes(chapter: Chapter, after: readonly string[], pairs: readonly Pair[]) {
  const { paragraphs: before, attribution = {}, manual = {}, unsure = [] } = chapter
  if (!chapter.attribution && !chapter.manual && !chapter.unsure) return
  const left = movedPairs(before, after, pairs)
  const stayed = new Map([...pairs, ...left])
  const arrived = new Set(left.map(([, place]) => place))
  const moved = new Map<string, string[]>()
  const move = (from: Quote, to: Quote) => moved.set(from.key, [...(moved.get(from.key) ?? []), to.key])

  let [a, b] = [0, 0]
  for (const [x, y] of [...pairs, [before.length, after.length] as const]) {
    const old = quotesIn(before, a, x).filter(({ para }) => !stayed.has(a + para))
    const now = quotesIn(after, b, y).filter(({ para }) => !arrived.has(b + para))
    const alike = x - a === y - b
    const one = alike && x - a === 1
    const [oldCounts, counts] = [countByParagraph(old), countByParagraph(now)]
    const still = matchTexts(
      old.map(quote => quote.text),
      now.map(quote => quote.text),
    )
    let [i, j] = [0, 0]
    for (const [m, n] of [...still, [old.length, now.length] as const]) {
      if (alike && m - i === n - j)
        for (; i < m; i++, j++)
          if (old[i].para === now[j].para && (one || oldCounts.get(old[i].para) === counts.get(now[j].para)))
            move(old[i], now[j])
      // One person speaks in a paragraph, so a quote that was added or cut in two there is theirs.
      if (one && old.length && new Set(old.map(quote => attribution[quote.key])).size === 1)
        for (; j < n; j++) move(old[0], now[j])
      if (m < old.length) move(old[m], now[n])
      ;[i, j] = [m + 1, n + 1]
    }
    ;[a, b] = [x + 1, y + 1]
  }

  const keysNow = (key: string) => {
    const [para, q] = key.split(':')
    const place = stayed.get(Number(para))
    return place === undefined ? (moved.get(key) ?? []) : [`${place}:${q}`]
  }
  const carry = <T>(record: Record<string, T>) =>
    Object.fromEntries(Object.entries(record).flatMap(([key, value]) => keysNow(key).map(now => [now, value])))
  if (chapter.attribution) chapter.attribution = carry(attribution)
  if (chapter.manual) chapter.manual = carry(manual)
  if (chapter.unsure) chapter.unsure = unsure.flatMap(keysNow)
}

/** Where a chapter's scenes start after the paragraph at `at` became `count` paragraphs. */
export const moveScenes = (scenes: readonly number[], at: number, count: number, length: number) =>
  [...new Set(scenes.map(scene => (scene > at ? scene + count - 1 : scene)))].filter(
    scene => scene > 0 && scene < length,
  )
