// A text that went on changing in two places since they parted: what was changed in only one of them is taken from there.

import { sharedAfter } from '../../../common/records/shared-words.ts'
import { matchTexts, risingPairs } from './quote-keys.ts'

interface Sentence {
  text: string
  /** Whether it begins a paragraph. */
  opens: boolean
  /** The blanks before it; null where nothing tells them. */
  gap: string | null
}

/** A sentence of the text as it will be. */
interface Own extends Sentence {
  /** Its place in the text from before; -1 for one that was added here. */
  was: number
}

const cutter = new Intl.Segmenter('und', { granularity: 'sentence' })

/** The cutter leaves these with the sentence before where no blank stands between. Before a blank they close „Ja!“. */
const OPENING_MARKS = /[「『（【《〈“‘„«]+$/

export function sentencesOf(paragraph: string) {
  const sentences: Sentence[] = []
  let [gap, marks] = ['', '']
  for (const { segment } of cutter.segment(paragraph)) {
    const whole = marks + segment.trimEnd()
    marks = OPENING_MARKS.exec(segment)?.[0] ?? ''
    const text = whole.slice(0, whole.length - marks.length)
    if (text) sentences.push({ text, opens: false, gap })
    if (text) gap = ''
    gap += segment.slice(segment.trimEnd().length)
  }
  if (marks && sentences.length) sentences[sentences.length - 1].text += gap + marks
  return sentences
}

/** A text's paragraphs and its sentences; `starts` are the places of the paragraphs' first ones. */
function cutText(paragraphs: readonly string[], known: Map<string, Sentence[]>) {
  const starts: number[] = []
  const sentences: Sentence[] = []
  for (const paragraph of paragraphs) {
    const cut = known.get(paragraph) ?? sentencesOf(paragraph)
    known.set(paragraph, cut)
    starts.push(sentences.length)
    for (const [n, sentence] of cut.entries())
      sentences.push(n ? { ...sentence } : { ...sentence, opens: true, gap: null })
  }
  return { paragraphs, starts: [...starts, sentences.length], sentences }
}
type Cut = ReturnType<typeof cutText>

/** So many pairs of sentences are compared letter by letter; in a longer stretch they are taken in order. */
const MOST_COMPARED = 900
/** Unlike ones share about half of their letters. */
const ALIKE = 0.65

function likeness(one: string, other: string) {
  const [a, b] = [one, other].map(text => Array.from(text.toLowerCase().slice(0, 200)))
  return sharedAfter(a, b)(0, 0) / Math.max(a.length, b.length)
}

export const isAlike = (one: string, other: string) => likeness(one, other) >= ALIKE

/** Which sentence of a changed stretch became which: the ones that are alike, and between them one after another. */
function reworded(was: readonly Sentence[], now: readonly Sentence[]) {
  const pairs: [was: number, now: number][] = []
  const inOrder = (from: number, to: number, at: number, end: number) => {
    for (let n = 0; from + n < to && at + n < end; n++) pairs.push([from + n, at + n])
  }
  let [from, at] = [0, 0]
  if (was.length !== now.length && was.length * now.length <= MOST_COMPARED)
    for (const [place, { text }] of now.entries()) {
      const shares = was.slice(from).map(each => likeness(each.text, text))
      const most = Math.max(...shares)
      if (most < ALIKE) continue
      const found = from + shares.indexOf(most)
      inOrder(from, found, at, place)
      pairs.push([found, place])
      ;[from, at] = [found + 1, place + 1]
    }
  inOrder(from, was.length, at, now.length)
  return pairs
}

/** For each sentence of `now`, its place in `base`, or -1; and whether it was taken out of the order there. */
function placesIn(base: Cut, now: Cut) {
  const places = now.sentences.map(() => -1)
  const textsIn = ({ sentences }: Cut, from: number, to: number) => sentences.slice(from, to).map(({ text }) => text)
  let [p, q] = [0, 0]
  for (const [x, y] of [
    ...matchTexts(base.paragraphs, now.paragraphs),
    [base.paragraphs.length, now.paragraphs.length] as const,
  ]) {
    const [from, at] = [base.starts[p], now.starts[q]]
    const [to, end] = [base.starts[x], now.starts[y]]
    for (const [a, b] of matchTexts(textsIn(base, from, to), textsIn(now, at, end))) places[at + b] = from + a
    if (x < base.paragraphs.length) for (let n = to; n < base.starts[x + 1]; n++) places[end + n - to] = n
    ;[p, q] = [x + 1, y + 1]
  }

  const left = new Map<string, number>()
  const found = new Set(places)
  for (const [n, { text }] of base.sentences.entries()) if (!found.has(n)) left.set(text, left.has(text) ? -1 : n)
  for (const [n, { text }] of now.sentences.entries()) {
    const was = places[n] < 0 ? (left.get(text) ?? -1) : -1
    if (was < 0) continue
    left.delete(text)
    places[n] = was
    found.add(was)
  }

  for (let at = 0; at < places.length; at++) {
    if (places[at] >= 0) continue
    let end = at
    while (places[end] === -1) end++
    // What stood beside the same neighbour, wherever that is now.
    let from = at ? places[at - 1] + 1 : 0
    let to = from
    while (to < base.sentences.length && !found.has(to)) to++
    if (from === to && end < places.length) {
      from = to = places[end]
      while (from && !found.has(from - 1)) from--
    }
    for (const [a, b] of reworded(base.sentences.slice(from, to), now.sentences.slice(at, end))) {
      places[at + b] = from + a
      found.add(from + a)
    }
    at = end
  }
  const inOrder = new Set(risingPairs(places.flatMap((place, n) => (place < 0 ? [] : [[n, place]]))).map(([n]) => n))
  return { places, isMoved: (n: number) => places[n] >= 0 && !inOrder.has(n) }
}

/** Takes out what was removed there; a stretch in which something was changed here stays. */
function removeGone(list: readonly Own[], base: Cut, kept: ReadonlySet<number>, reworded: ReadonlySet<number>) {
  const gone = new Set<Own>()
  const at = new Map(list.map((own, n) => [own.was, n]))
  for (let from = 0; from < base.sentences.length; from++) {
    if (kept.has(from)) continue
    let to = from
    while (to < base.sentences.length && !kept.has(to)) to++
    // Beside a reworded sentence it may have been joined to that one.
    const [first, end] = [reworded.has(from - 1) ? from - 1 : from, reworded.has(to) ? to + 1 : to]
    const places = Array.from({ length: end - first }, (_, n) => at.get(first + n) ?? []).flat()
    const stretch = places.length ? list.slice(Math.min(...places), Math.max(...places) + 1) : []
    if (stretch.every(({ was, text }) => was >= 0 && text === base.sentences[was].text))
      for (const own of stretch) if (own.was >= from && own.was < to) gone.add(own)
    from = to
  }
  return list.filter(own => !gone.has(own))
}

/** A mark after which a script without blanks goes on at once. */
const NO_BLANK = /[。．！？｡」』]$/

function joined(list: readonly Own[]) {
  const paragraphs: string[] = []
  let before = ''
  for (const { text, opens, gap } of list) {
    if (opens || !paragraphs.length) paragraphs.push(text)
    else paragraphs[paragraphs.length - 1] += (gap ?? (NO_BLANK.test(before) ? '' : ' ')) + text
    before = text
  }
  return paragraphs
}

/**
 * The paragraphs of `own` with the changes made from `base` to `theirs`. Where both changed the same sentence, `own` is
 * kept.
 */
export function mergeParagraphs(base: readonly string[], own: readonly string[], theirs: readonly string[]) {
  const isSame = (a: readonly string[], b: readonly string[]) => a.length === b.length && a.every((p, n) => p === b[n])
  if (isSame(base, own)) return [...theirs]
  if (isSame(base, theirs) || isSame(own, theirs)) return [...own]

  const known = new Map<string, Sentence[]>()
  const [was, here, there] = [base, own, theirs].map(paragraphs => cutText(paragraphs, known))
  const mine = placesIn(was, here)
  const others = placesIn(was, there)
  const kept = new Set(others.places)
  const list = removeGone(
    here.sentences.map((sentence, n) => ({ ...sentence, was: mine.places[n] })),
    was,
    kept,
    new Set(others.places.filter((place, n) => place >= 0 && there.sentences[n].text !== was.sentences[place].text)),
  )
  const held = new Map(list.flatMap(each => (each.was < 0 ? [] : [[each.was, each]])))
  const movedHere = new Set(mine.places.filter((_, n) => mine.isMoved(n)))

  const stayed = new Set(mine.places)
  /** Whether something of the paragraph that a sentence stood in is still here. */
  const isIn = (place: number) => {
    const paragraph = was.starts.findLastIndex(start => start <= place)
    for (let n = was.starts[paragraph]; n < was.starts[paragraph + 1]; n++) if (stayed.has(n)) return true
    return false
  }

  /** After which sentence the next one belongs. */
  let at = -1
  for (let first = 0; first < there.sentences.length; ) {
    let end = first + 1
    while (end < there.sentences.length && !there.sentences[end].opens) end++
    const paragraph = there.sentences.slice(first, end).map((sentence, n) => {
      const place = others.places[first + n]
      const own = held.get(place)
      const before = was.sentences[place]?.text
      const isOther = !own && before !== sentence.text && (place < 0 || likeness(sentence.text, before) < ALIKE)
      return { sentence, place, isOther, own, isMoved: others.isMoved(first + n) }
    })
    // What was added to a paragraph that was taken out here stays out with it.
    const isOut =
      paragraph.some(({ isOther }) => !isOther) &&
      paragraph.every(({ place, own }) => !own && (place < 0 || !isIn(place)))
    let isOpen = false
    for (const { sentence, place, isOther, own, isMoved } of isOut ? [] : paragraph) {
      const { text, opens, gap } = sentence
      if (own) {
        const before = was.sentences[place]
        if (isMoved && !movedHere.has(place)) {
          const from = list.indexOf(own)
          list.splice(from, 1)
          if (from <= at) at--
          list.splice(++at, 0, Object.assign(own, { opens: opens || !isOpen }))
        } else {
          if (!movedHere.has(place)) at = Math.max(at, list.indexOf(own, at + 1))
          // It may open a paragraph there only because what stays here was taken out before it.
          const isLeftOver = opens && held.has(place - 1) && !kept.has(place - 1)
          if (own.opens === before.opens && !isLeftOver) own.opens = opens
          if (own.gap === before.gap) own.gap = gap
        }
        if (own.text === before.text) own.text = text
      } else if (isOther) {
        let next = at + 1
        while (list[next]?.was === -1) next++
        const added = list.slice(at + 1, next)
        // One that was reworded here before it was taken out there may come back there.
        const same = added.find(each => each.text === text) ?? added.find(each => likeness(each.text, text) >= ALIKE)
        if (same) at = list.indexOf(same, at + 1)
        else {
          // What was added here to the paragraph before belongs to that.
          while (opens && list[at + 1]?.was === -1 && !list[at + 1].opens) at++
          list.splice(++at, 0, { text, opens: opens || !isOpen, gap, was: -2 })
        }
      } else continue
      isOpen = true
    }
    first = end
  }
  return joined(list)
}
