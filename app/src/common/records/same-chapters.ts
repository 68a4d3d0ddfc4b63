// Chapters are known by their words: a prologue, a new title or a moved chapter changes their numbers, not them.

/** FNV-1a. Signatures are stored, so this must never change. */
function hashOf(text: string) {
  let hash = 2_166_136_261
  for (const character of text) hash = Math.imul(hash ^ character.charCodeAt(0), 16_777_619)
  return hash >>> 0
}

/**
 * A sample of a chapter's wording, small enough to keep: about one in eight of its runs of three words. It tells a
 * slight edit from a rewrite.
 */
export function wordSig(text: string) {
  const words = text.toLowerCase().match(/[\p{L}\p{Nd}'’]{1,100000}/gu) ?? []
  const kept = new Set<string>()
  for (let at = 2; at < words.length; at++) {
    const hash = hashOf(`${words[at - 2]} ${words[at - 1]} ${words[at]}`)
    if (hash % 8 === 0) kept.add(hash.toString(36))
  }
  return [...kept]
}

function sigShare(old: readonly string[], now: readonly string[]) {
  const held = new Set(old)
  return now.length ? now.filter(entry => held.has(entry)).length / Math.max(old.length, now.length) : 0
}

/** What a chapter was known by when it was last read. */
export interface KnownChapter {
  /** Of its whole text, whichever hash the room keeps. */
  hash: string
  sig: readonly string[]
  title?: string
}

/** A smaller share of common wording is two chapters of one author. */
const LEAST_SHARE = 0.25

/** "Chapter 3", "IV." and the like say where a chapter stands, not which it is. */
const NUMBERED = /^(?:\p{L}+\.? )?(?:\p{Nd}+|(?=[clxvi])c{0,3}(?:xc|xl|l?x{0,3})(?:ix|iv|v?i{0,3}))[.:]?$/u

function titleOf({ title = '' }: KnownChapter) {
  const plain = title.toLowerCase().replace(/\s+/g, ' ').trim()
  return NUMBERED.test(plain) ? '' : plain
}

/** Whether the chapter was only touched up, so that what was made of the whole of it still holds. */
export function isSlightEdit(old: { words: number; sig: readonly string[] }, now: typeof old) {
  const fewWords = Math.abs(now.words - old.words) <= Math.max(20, old.words / 20)
  return fewWords && sigShare(old.sig, now.sig) >= 0.85
}

/** For each of `old`, its place in `now`: by its whole text, else by likeness, else by a title that only it has; -1 when it is gone. */
export function placesNow(old: readonly KnownChapter[], now: readonly KnownChapter[]) {
  const places = old.map(() => -1)
  const free = new Set(now.keys())
  const take = (at: number, place: number) => {
    places[at] = place
    free.delete(place)
  }
  const open = () => places.flatMap((place, at) => (place < 0 ? [at] : []))

  const byHash = new Map<string, number[]>()
  for (const [place, { hash }] of now.entries()) byHash.set(hash, [...(byHash.get(hash) ?? []), place])
  for (const [at, { hash }] of old.entries()) {
    const place = byHash.get(hash)?.shift()
    if (place !== undefined) take(at, place)
  }

  // By entry: to compare every chapter with every other would take too long in a serial of two thousand.
  const holders = new Map<string, number[]>()
  for (const place of free)
    for (const entry of now[place].sig)
      holders
        .set(entry, holders.get(entry) ?? [])
        .get(entry)
        ?.push(place)
  const pairs = open().flatMap(at => {
    const common = new Map<number, number>()
    for (const place of old[at].sig.flatMap(entry => holders.get(entry) ?? []))
      common.set(place, (common.get(place) ?? 0) + 1)
    return [...common].map(([place, n]) => ({
      at,
      place,
      share: n / Math.max(old[at].sig.length, now[place].sig.length),
    }))
  })
  for (const { at, place, share } of pairs.sort((a, b) => b.share - a.share))
    if (share >= LEAST_SHARE && places[at] < 0 && free.has(place)) take(at, place)

  for (const at of open()) {
    const title = titleOf(old[at])
    const named = [...free].filter(place => titleOf(now[place]) === title)
    if (title && named.length === 1 && open().filter(other => titleOf(old[other]) === title).length === 1)
      take(at, named[0])
  }
  return places
}

/** So many of a chapter's first samples tell where it begins now. */
const OPENING = 6
/** A place that holds so much of the old wording is the chapter itself, wherever a first paragraph went. */
const WHOLE = 0.75

/**
 * Tells where the beginning of a chapter of `old` stands in `now`, for what stands at its head: a chapter that was cut into
 * several begins the first of them, and one that what follows was joined to still begins it. -1 when it is gone; `places`
 * are those of `placesNow`.
 */
export function headsNow(old: readonly KnownChapter[], now: readonly KnownChapter[], places: readonly number[]) {
  const samples: Set<string>[] = []
  const shareIn = (place: number, sig: readonly string[]) => {
    samples[place] ??= new Set(now[place].sig)
    return sig.filter(entry => samples[place].has(entry)).length / sig.length
  }
  return (at: number) => {
    const { hash, sig } = old[at]
    const place = places[at]
    if (place >= 0 && (!sig.length || now[place].hash === hash || shareIn(place, sig) >= WHOLE)) return place
    const opening = sig.slice(0, OPENING)
    const begun = opening.length ? now.findIndex((_, n) => shareIn(n, opening) > 0.5) : -1
    if (begun >= 0 || place >= 0) return begun >= 0 ? begun : place
    const title = titleOf(old[at])
    const named = now.flatMap((chapter, n) => (title && titleOf(chapter) === title ? [n] : []))
    return named.length === 1 && old.filter(chapter => titleOf(chapter) === title).length === 1 ? named[0] : -1
  }
}
