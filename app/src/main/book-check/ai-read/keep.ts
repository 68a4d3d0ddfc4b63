import { isSlightEdit, wordSig } from '../../../common/records/same-chapters.ts'
import type { HeldBook } from '../desk.ts'
import { movedFindings } from '../moved-findings.ts'
import type { Check } from '../types.ts'
import { placeIn, type ReadChapter } from './read.ts'

/**
 * Writes what was made of a chapter into the check. `now` is the book as the rules last read it: a read takes hours, and
 * the person may have touched the chapter up meanwhile. Of one that was written anew nothing is kept.
 */
export function keepOf(
  check: Check,
  chapter: ReadChapter,
  now: HeldBook | undefined,
  work: (check: Check, place: number) => void,
) {
  const same = placeIn(check, chapter)
  if (same >= 0) return work(check, same)

  const place = check.chapters.findIndex(({ id }) => String(id) === String(chapter.id))
  const [checked, text] = [check.chapters[place], now?.chapters[place]?.text]
  const was = { ...chapter, sig: wordSig(chapter.text) }
  if (!checked || text === undefined || now?.chapters[place].hash !== checked.hash || !isSlightEdit(was, checked))
    return
  const before = new Set(check.findings)
  work(check, place)
  const added = check.findings.filter(finding => !before.has(finding)).map(finding => ({ ...finding, chapter: 0 }))
  const moved = movedFindings(added, [was], [{ ...checked, text }]).flatMap(one => one ?? [])
  check.findings = [
    ...check.findings.filter(finding => before.has(finding)),
    ...moved.map(finding => ({ ...finding, chapter: place })),
  ]
  const note = check.notes[chapter.id]
  if (note?.hash === chapter.hash) note.hash = checked.hash
  if (check.read[chapter.id] === chapter.hash) check.read[chapter.id] = checked.hash
}
