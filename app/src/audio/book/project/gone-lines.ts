// Recorded lines that have left a chapter's text. They stay in its file, and when the same words are said by the same
// speaker again, the line comes back whole: its takes, its delivery and its lock.

import { asHeard } from '../speech/as-heard.ts'
import { sayingOf } from '../speech/segment.ts'
import { chooseFitting, chosenTake } from './line-sound.ts'
import { isAlike } from './merge-texts.ts'
import type { Chapter, Line } from './records.ts'

type Said = Pick<Line, 'text' | 'voice'>

/** Hands out lines by their words and speaker, equal ones in their order. */
export function lineStock(lines: readonly Line[]) {
  const stock = new Map<string, Line[]>()
  for (const line of lines.toReversed()) {
    const alike = stock.get(sayingOf(line))
    if (alike) alike.push(line)
    else stock.set(sayingOf(line), [line])
  }
  return {
    take: (wanted: Said) => stock.get(sayingOf(wanted))?.pop(),
    rest() {
      const left = new Set([...stock.values()].flat())
      return lines.filter(line => left.has(line))
    },
  }
}

/** What the person set on a line, and not the book. */
function ownOf({ style, notes, locked, textOverride }: Line): Partial<Line> {
  return {
    ...(Object.keys(style ?? {}).length > 0 && { style }),
    ...(notes && { notes }),
    ...(locked && { locked }),
    ...(textOverride && { textOverride }),
  }
}

export const isWorkedOn = (line: Line) => Object.keys(ownOf(line)).length > 0

/**
 * A sentence that was reworded keeps its pause, its speed and its direction, unless it is recorded by now. `pairs` are the
 * places of the lines that stayed. Answers whether there was any.
 */
export function carryStyles(before: readonly Line[], now: readonly Line[], pairs: readonly (readonly number[])[]) {
  let found = false
  let [a, b] = [0, 0]
  for (const [x, y] of [...pairs, [before.length, now.length]]) {
    const between = now.slice(b, y)
    // With fewer or more of them nobody knows which became which.
    const was = x - a === between.length ? before.slice(a, x) : []
    for (const [n, { text, voice, style }] of was.entries()) {
      const line = between[n]
      if (!Object.keys(style ?? {}).length || isWorthKeeping(line)) continue
      if (voice !== line.voice || !isAlike(text, line.text)) continue
      line.style = { ...style }
      found = true
    }
    ;[a, b] = [x + 1, y + 1]
  }
  return found
}

/** Recorded, or worked on by the person. */
const isWorthKeeping = (line: Line) => line.takes.length > 0 || isWorkedOn(line)

/** The latest to leave come first, each time's in the order of the text. */
export function keepGone(chapter: Chapter, lines: readonly Line[]) {
  const gone = lines.filter(isWorthKeeping)
  if (gone.length) chapter.gone = gone
  else delete chapter.gone
}

/**
 * No line is to record while one that says the same is gone with its takes. That may be when another place lost it, when
 * a snapshot from before its recording comes back, or in a book from before takes were kept.
 */
export function giveTakesBack(chapter: Chapter) {
  const gone = chapter.gone?.filter(line => line.takes.length) ?? []
  if (!gone.length) return false
  const stock = lineStock(gone)
  const lines = chapter.lines.map(line => {
    const recorded = line.takes.length ? undefined : stock.take(line)
    return recorded ? Object.assign(recorded, ownOf(line), { refs: line.refs, kind: line.kind, text: line.text }) : line
  })
  const back = new Set(lines)
  if (!gone.some(line => back.has(line))) return false
  chapter.lines = lines
  keepGone(chapter, chapter.gone?.filter(line => !back.has(line)) ?? [])
  return true
}

/**
 * Of two sentences with the same words one may have been recorded in a voice that the other never had. When that one is
 * gone and the other is to sound just so, they change places. So a sentence that is given to somebody else with the same
 * voice, as when two characters turn out to be one, costs no recording.
 */
export function swapInFitting(chapter: Chapter) {
  const { gone = [], lines } = chapter
  // With a fitting take of its own, another one was chosen by hand.
  const isOpen = (line: Line) =>
    !line.locked && (!chosenTake(line) || !line.takes.some(({ fp, mute }) => fp === line.fp && !mute))
  if (!gone.length || !lines.some(isOpen)) return false
  const soundOf = ({ text }: Line, fp = '') => `${asHeard(text)}\0${fp}`
  // One without a choice has lost its sound.
  const fitting = new Map(
    gone
      .filter(chosenTake)
      .flatMap(line => line.takes.flatMap(take => (take.mute ? [] : [[soundOf(line, take.fp), line] as const]))),
  )
  const left = new Set(gone)
  chapter.lines = lines.map(line => {
    const back = isOpen(line) ? fitting.get(soundOf(line, line.fp)) : undefined
    if (!back || !left.delete(back)) return line
    const { refs, kind, voice, text, style, notes, locked, textOverride, spoken, fp } = line
    // Said as it was when it left, it has its delivery and its lock again; a line of its own keeps what was set on it.
    const comesWhole = back.fp === fp && !isWorthKeeping(line)
    Object.assign(back, { refs, kind, voice, text }, !comesWhole && { style, notes, locked, textOverride, spoken, fp })
    chooseFitting(back, fp ?? '')
    left.add(Object.assign(line, { style: {}, notes: '', textOverride: undefined }))
    return back
  })
  if (gone.every(line => left.has(line))) return false
  keepGone(chapter, [...left])
  return true
}
