// Single sentences after recording: their takes, the listener's marks, and how each is said.

import { PersonError } from '../../../common/errors.ts'
import { stringOf } from '../../../common/values.ts'
import { chosenTake } from '../../book/project/line-sound.ts'
import type { Chapter } from '../../book/project/records.ts'
import { between, type Check, checked, orNone, placeIn, textsOf, textUpTo, yesOrNo } from '../checks.ts'
import type { StudioCore } from '../core.ts'
import { lineIn } from '../projects/edits.ts'
import { wholeBook } from '../projects/shelf.ts'
import { inChapter } from '../projects/views.ts'
import { paceFactors } from '../voices/pace.ts'

const LONGEST_MARK = 500

function takeOf({ lines }: Chapter, lineId: unknown) {
  const line = lines.find(({ id }) => id === lineId)
  return line && chosenTake(line)
}

export const chooseTake = (studio: StudioCore, pid: unknown, cid: unknown, lineId: unknown, take: unknown) =>
  inChapter(studio, pid, cid, (book, chapter) => {
    const line = chapter.lines.find(({ id }) => id === lineId)
    const place = placeIn(take, line?.takes.length ?? 0)
    if (!line || place < 0) throw new PersonError('That take is gone.')
    line.take = place
    book.saveLines(chapter)
  })

export const okayLine = (studio: StudioCore, pid: unknown, cid: unknown, lineId: unknown) =>
  inChapter(studio, pid, cid, (book, chapter) => {
    const take = takeOf(chapter, lineId)
    if (!take) return
    take.okayed = true
    delete take.mark
    book.saveLines(chapter)
  })

export const markLine = (
  studio: StudioCore,
  pid: unknown,
  cid: unknown,
  lineId: unknown,
  on: unknown,
  note?: unknown,
) =>
  inChapter(studio, pid, cid, (book, chapter) => {
    const take = takeOf(chapter, lineId)
    if (!take) throw new PersonError('That sentence isn’t recorded yet.')
    if (on) take.mark = { at: Date.now(), note: stringOf(note).slice(0, LONGEST_MARK) }
    else delete take.mark
    book.saveLines(chapter)
  })

export async function heardLines(studio: StudioCore, pid: unknown, cid: unknown, lineIds: unknown) {
  const book = await wholeBook(studio, pid)
  const chapter = book.chapter(cid)
  const heard = new Set(textsOf(lineIds))
  const fresh = chapter.lines
    .flatMap(line => (heard.has(line.id) && chosenTake(line)) || [])
    .filter(take => !take.listened)
  for (const take of fresh) take.listened = Date.now()
  if (fresh.length) book.saveLines(chapter)
  const { listened, seconds, marked } = book.stats(chapter.id, paceFactors(book))
  return { listened, seconds, marked, changed: fresh.length > 0 }
}

/** 0 clears a setting, as null does. */
const setting = <Value>(check: Check<Value>) => orNone(value => (value === 0 ? null : check(value)))

const STYLE = {
  speed: setting(between(0.5, 2)),
  instruct: setting(textUpTo(1000)),
  pauseBefore: setting(between(0, 30)),
  pauseAfter: setting(between(0, 30)),
  seedShift: setting(between(-1e6, 1e6)),
  steady: setting(yesOrNo),
}

export const lineStyle = (
  studio: StudioCore,
  pid: unknown,
  cid: unknown,
  lineId: unknown,
  patch?: unknown,
  locked?: unknown,
) =>
  inChapter(studio, pid, cid, (book, chapter) => {
    const line = lineIn(chapter, lineId)
    const style = Object.entries({ ...line.style, ...checked(patch, STYLE) })
    line.style = Object.fromEntries(style.filter(([, value]) => value))
    if (locked !== undefined && locked !== null) line.locked = !!locked
    book.saveLines(chapter)
  })

export const lineSay = (studio: StudioCore, pid: unknown, cid: unknown, lineId: unknown, text: unknown) =>
  inChapter(studio, pid, cid, (book, chapter) => {
    const line = lineIn(chapter, lineId)
    const say = stringOf(text).trim()
    if (say && say !== line.text) line.textOverride = say
    else delete line.textOverride
    book.saveLines(chapter)
  })
