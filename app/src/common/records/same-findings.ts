// Findings are known by their words: an edit, a chapter put before theirs or one cut in two changes where they stand, and
// nothing else about them.

import type { Finding } from './finding.ts'
import { type KnownChapter, placesNow } from './same-chapters.ts'

export interface ChapterNow extends KnownChapter {
  text: string
}

/** Where a finding stands now; `at` stays -1 when it is about a chapter as a whole or about the whole book. */
export interface Place {
  chapter: number
  at: number
}

type Known = Pick<Finding, 'kind' | 'chapter' | 'at' | 'quote' | 'ctx'>

/** A quote is only known again by so many characters, its own and those that still stand beside it. */
const ENOUGH = 24
/** The same in a chapter that the finding never was in. */
const ENOUGH_ELSEWHERE = 48
/** So many are enough by themselves where they stand only once, or fill their line. */
const ENOUGH_ALONE = 12
/** The words kept beside a finding reach as far, unless its line ends before. */
const REACH = 46

/** Characters: with another book in place of this one, thousands of findings would be looked for in all of it. */
const MOST_SEARCHED = 100_000_000

const splitsWord = (before = '', after = '') => /^[\p{L}\p{M}\p{Nd}]{2}$/u.test(before + after)

/** How many characters of `words` stand before a place, counted from their end. Words stay the same in italics or bold. */
function sharedBefore(words: string, text: string, at: number) {
  let n = 0
  for (let place = at - 1; n < words.length; n++, place--) {
    while (text[place] === '*') place--
    if (text[place] !== words[words.length - 1 - n]) break
  }
  return n
}

/** How many of them stand from a place on. */
function sharedAfter(words: string, text: string, at: number) {
  let n = 0
  for (let place = at; n < words.length; n++, place++) {
    while (text[place] === '*') place++
    if (text[place] !== words[n]) break
  }
  return n
}

/** The words beside a finding, without the marks for what was left out. */
export function beside({ ctx }: Pick<Finding, 'ctx'>) {
  return { before: ctx?.before.replace(/^…/, '') ?? '', after: ctx?.after.replace(/…$/, '') ?? '' }
}

const unmarked = (text: string) => text.replaceAll('*', '')

interface Spot extends Place {
  /** Of the characters that speak for it. */
  weight: number
  /** All that was kept of its line still stands beside it. */
  isKept: boolean
  /** And nothing else does. */
  isWhole: boolean
}

/** Characters, as many as they would be in letters: one of these says as much as two or three. */
function weightOf(text: string) {
  let weight = text.length
  for (let at = 0; at < text.length; at++) if (/[\u3040-\u9fff\uac00-\ud7af]/.test(text[at])) weight++
  return weight
}

/** Each place of a chapter where the quote stands as it did: with words beside it that speak for it, or alone. */
function spotsIn({ text }: ChapterNow, chapter: number, finding: Known) {
  const { quote, ctx } = finding
  const { before, after } = beside(finding)
  const [plainBefore, plainAfter] = [unmarked(before), unmarked(after)]
  const wasCut = splitsWord(before.at(-1), quote[0]) || splitsWord(quote.at(-1), after[0])
  const spots: Spot[] = []
  let [count, only] = [0, -1]
  for (let at = text.indexOf(quote); at >= 0; at = text.indexOf(quote, at + 1)) {
    const end = at + quote.length
    if (!wasCut && (splitsWord(text[at - 1], quote[0]) || splitsWord(quote.at(-1), text[end]))) continue
    count++
    only = at
    const left = sharedBefore(plainBefore, text, at)
    const right = sharedAfter(plainAfter, text, end)
    const isSame = !!ctx && left === plainBefore.length && right === plainAfter.length
    if (!isSame && 2 * (left + quote.length + right) < ENOUGH) continue
    const weight = weightOf(plainBefore.slice(plainBefore.length - left) + quote + plainAfter.slice(0, right))
    const isKept = isSame && weight >= ENOUGH_ALONE
    if (!isKept && weight < ENOUGH) continue
    const atStart = before.length >= REACH || (text[at - before.length - 1] ?? '\n') === '\n'
    const atEnd = after.length >= REACH || (text[end + after.length] ?? '\n') === '\n'
    spots.push({ chapter, at, weight, isKept, isWhole: isKept && atStart && atEnd })
  }
  const weight = weightOf(quote)
  if (count === 1 && !spots.length && weight >= ENOUGH_ALONE)
    spots.push({ chapter, at: only, weight, isKept: false, isWhole: false })
  return spots
}

/** What still stands in the same words comes before all that is only alike. */
const levelOf = ({ weight, isKept }: Spot) => weight + (isKept ? 4 * REACH : 0)
const MOST_RIVALS = 12

/** Findings that read the same in one chapter, and where their words may stand now. */
interface Alike {
  /** Those without a place, by number. */
  left: number[]
  spots: Spot[]
}

const inOrder = (one: Place, other: Place) => one.chapter - other.chapter || one.at - other.at
const nameOf = ({ chapter, at }: Place) => `${chapter} ${at}`

/** Groups with the places that any of them could take, joined where they could take each other's. */
function rivalsIn(claims: readonly (readonly [Alike, Place])[]) {
  type Rivals = { groups: Set<Alike>; spots: Map<string, Place> }
  const of = new Map<Alike | string, Rivals>()
  for (const [group, spot] of claims) {
    const name = nameOf(spot)
    const mine = of.get(group) ?? { groups: new Set([group]), spots: new Map() }
    const theirs = of.get(name) ?? { groups: new Set(), spots: new Map([[name, spot]]) }
    const [large, small] = mine.spots.size < theirs.spots.size ? [theirs, mine] : [mine, theirs]
    for (const each of small.groups) large.groups.add(each)
    for (const [each, place] of small.spots) large.spots.set(each, place)
    for (const each of [group, name, ...small.groups, ...small.spots.keys()]) of.set(each, large)
  }
  return new Set(of.values())
}

/**
 * For each of `findings`, made on the chapters `was`, its place in the chapters `now`; nothing when its words are gone or
 * can't be told from others. `places` is what `placesNow` says of the chapters. With `verdictOf`, a yes to one copy of a
 * repeated sentence never becomes a yes to another.
 */
export function findingsNow<Old extends Known>(
  findings: readonly Old[],
  was: readonly KnownChapter[],
  now: readonly ChapterNow[],
  places: readonly number[] = placesNow(was, now),
  verdictOf: (finding: Old) => string | undefined = () => undefined,
): (Place | undefined)[] {
  const result: (Place | undefined)[] = findings.map(() => undefined)
  const old = new Set(was.map(({ hash }) => hash))
  const changed = [...now.keys()].filter(chapter => !old.has(now[chapter].hash))
  let searched = 0

  /** Where a book says nearly the same time and again, the likeliest will do. */
  const likeliest = (spots: Alike['spots'], count: number) =>
    spots.length <= count + MOST_RIVALS
      ? spots
      : spots.sort((one, other) => levelOf(other) - levelOf(one)).slice(0, count + MOST_RIVALS)

  function spotsFor(finding: Known, count: number) {
    const home = places[finding.chapter] ?? -1
    const spots = home < 0 ? [] : spotsIn(now[home], home, finding)
    const isSure = ({ weight, isKept }: Spot) => isKept || weight >= ENOUGH_ELSEWHERE
    if (spots.filter(isSure).length >= count) return spots
    // Of a chapter cut in two, one half is another chapter now; one joined to another is in that.
    for (const other of changed) {
      if (other === home) continue
      searched += now[other].text.length
      if (searched > MOST_SEARCHED) break
      spots.push(
        ...spotsIn(now[other], other, finding).filter(({ weight, isWhole }) => isWhole || weight >= ENOUGH_ELSEWHERE),
      )
    }
    return spots
  }

  /** Gives places that read the same to findings that do, both in their order. */
  function share(left: readonly number[], spots: readonly Place[]) {
    const verdicts = new Set(left.map(n => verdictOf(findings[n])))
    // A copy was added or taken out, and nobody knows which.
    const isUnsure = left.length !== spots.length && verdicts.size > 1
    const sure = verdicts.has('no') ? 'no' : undefined
    const heirs = isUnsure ? left.filter(n => verdictOf(findings[n]) === sure) : left
    let from = 0
    for (const [done, n] of heirs.entries()) {
      const distance = (spot: number) => Math.abs(spots[spot].at - findings[n].at)
      // Those after it need a place too.
      const last = Math.max(from, spots.length - (heirs.length - done))
      let nearest = from
      for (let spot = from; spot <= last && spot < spots.length; spot++)
        if (distance(spot) < distance(nearest)) nearest = spot
      if (!spots[nearest]) return
      result[n] = { chapter: spots[nearest].chapter, at: spots[nearest].at }
      from = nearest + 1
    }
  }

  /** What reads most like it comes first, so that none takes the place of another that is still there. */
  function settle(groups: readonly Alike[], taken: Set<string>) {
    const claims = groups.flatMap(group => group.spots.map(spot => [group, spot] as const))
    const levels = new Map(claims.map(([, spot]) => [levelOf(spot), [] as typeof claims]))
    for (const claim of claims) levels.get(levelOf(claim[1]))?.push(claim)
    for (const [, level] of [...levels].sort(([one], [other]) => other - one)) {
      const open = level.filter(([{ left }, spot]) => left.length && !taken.has(nameOf(spot)))
      for (const { groups, spots } of rivalsIn(open)) {
        const left = [...groups].flatMap(group => group.left.splice(0))
        share(
          left.sort((one, other) => inOrder(findings[one], findings[other])),
          [...spots.values()].sort(inOrder),
        )
        for (const name of spots.keys()) taken.add(name)
      }
    }
  }

  const kinds = new Map<string, { present: Map<string, Alike>; gone: Map<string, Alike> }>()
  const first = new Map<string, number>()
  /** Two rules may tell of the same words: they have one place, and leave the next copy its own. */
  const twins: [n: number, first: number][] = []
  for (const [n, finding] of findings.entries()) {
    const { kind, chapter, at, quote } = finding
    const place = places[chapter] ?? -1
    if (at < 0 || !quote) result[n] = place >= 0 || chapter < 0 ? { chapter: place, at } : undefined
    else if (place >= 0 && now[place].hash === was[chapter].hash) result[n] = { chapter: place, at }
    else {
      const words = JSON.stringify([kind, chapter, at, quote])
      const twin = chapter < 0 ? undefined : first.get(words)
      if (twin !== undefined) {
        twins.push([n, twin])
        continue
      }
      first.set(words, n)
      const { present, gone } = kinds.get(kind) ?? { present: new Map(), gone: new Map() }
      kinds.set(kind, { present, gone })
      const alike = chapter < 0 ? gone : present
      const key = JSON.stringify([chapter, quote, beside(finding)])
      const group = alike.get(key) ?? { left: [], spots: [] }
      alike.set(key, group)
      group.left.push(n)
    }
  }
  for (const { present, gone } of kinds.values()) {
    const taken = new Set<string>()
    const [here, back] = [present, gone].map(alike => [...alike.values()])
    for (const group of [...here, ...back]) {
      const count = group.left.length
      group.spots = likeliest(spotsFor(findings[group.left[0]], count), count)
    }
    settle(here, taken)
    // What was gone comes back where there is no doubt which it is.
    const isSure = ({ left, spots }: Alike) => left.length === 1 && spots.length === 1
    settle(back.filter(isSure), taken)
  }
  for (const [n, twin] of twins) result[n] = result[twin]
  return result
}

/** They tell of a word's use through the whole book, and stand where it is used first. */
const OF_THE_BOOK = ['name', 'spelling', 'worn']

const withoutCounts = (why: string) => why.replace(/\d[\d.,]*/g, '#')

/** What a finding is about. Of a whole chapter, the quote is its name, and the reason counts what every edit changes. */
const topic = ({ kind, quote, why, title }: Finding, { chapter, at }: Place) =>
  [kind, chapter, at, at < 0 && !title ? withoutCounts(why) : quote].join(' ')

export const offersTheSame = (one: Finding, other: Finding) => one.fix === other.fix && !one.cut === !other.cut

/**
 * For each of the `old` findings, the one of a new scan that is the same, given the places that `findingsNow` answered.
 * `holds` says whether what the old one offers still counts for the new one.
 */
export function sameFindings<Old extends Finding, New extends Finding>(
  old: readonly Old[],
  places: readonly (Place | undefined)[],
  found: readonly New[],
  holds: (one: Old, now: New) => boolean = offersTheSame,
) {
  const listed = new Map<string, New[]>()
  const list = (key: string, finding: New) =>
    listed
      .set(key, listed.get(key) ?? [])
      .get(key)
      ?.push(finding)
  const ofTheBook = ({ kind, quote }: Finding) => `${kind} ${quote.toLowerCase()}`
  for (const finding of found) {
    list(topic(finding, finding), finding)
    if (OF_THE_BOOK.includes(finding.kind)) list(ofTheBook(finding), finding)
  }
  const pairs = new Map<Old, New>()
  const served = new Set<New>()
  function pair(one: Old, key: string) {
    const same = listed.get(key)?.find(finding => !served.has(finding) && holds(one, finding))
    if (!same) return
    pairs.set(one, same)
    served.add(same)
  }
  for (const [n, one] of old.entries()) {
    const place = places[n]
    if (place) pair(one, topic(one, place))
  }
  for (const one of old) if (!pairs.has(one) && OF_THE_BOOK.includes(one.kind)) pair(one, ofTheBook(one))
  return pairs
}

/** Gives each finding the id that it had, as verdicts go by ids; no other has that id, nor one of `others`. */
export function keepIds(
  pairs: ReadonlyMap<Finding, Finding>,
  found: readonly Finding[],
  others: readonly Pick<Finding, 'id'>[] = [],
) {
  const heirs = new Set(pairs.values())
  const taken = new Set(others.map(({ id }) => id))
  for (const [{ id }, now] of pairs) {
    now.id = id
    taken.add(id)
  }
  for (const finding of found) {
    if (heirs.has(finding)) continue
    const { id } = finding
    for (let n = 1; taken.has(finding.id); n++) finding.id = `${id}~${n}`
    taken.add(finding.id)
  }
}
