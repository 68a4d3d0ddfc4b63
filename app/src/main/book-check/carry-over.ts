// The short half of a rule run: what the rules found now, joined with all that still holds of what was there before.

import { sigShare } from '../../common/same-chapters.ts'
import { gather } from '../book-rules/gather.ts'
import { conflicts, giveOwnWords, giveToAi, hasChange, LINE_TRIES } from './findings.ts'
import type { Scanned } from './scan-book.ts'
import { tableOf } from './store.ts'
import type { BookFinding, Check, CheckedChapter } from './types.ts'

/** The stored findings that have a change worth keeping, each in its chapter's present place and newly judged. */
function worthKeeping(check: Check, chapters: CheckedChapter[], judged: Scanned['judged']) {
  const places = new Map(chapters.map(({ id }, at) => [String(id), at]))
  return check.findings.flatMap(stored => {
    if (!stored.fix || !(stored.edited || stored.ai || stored.by === 'ai')) return []
    const chapter = places.get(String(check.chapters[stored.chapter]?.id)) ?? stored.chapter
    const judgement = judged.get(stored.id)
    // It may have been written while the scan ran.
    if (stored.edited || judgement?.was !== stored.fix) return [{ ...stored, chapter }]
    return judgement.now ? [{ ...stored, chapter, ...judgement.now }] : []
  })
}

/** Gives the changes that were written for rule findings to the findings that now stand for them. */
function carryChanges(found: BookFinding[], written: BookFinding[]) {
  if (!written.length) return found
  const keyOf = ({ chapter, at, quote, hash }: BookFinding) => `${chapter} ${at} ${hash} ${quote}`
  const byPlace = new Map<string, BookFinding[]>()
  for (const finding of found) gather(byPlace, keyOf(finding), finding)
  const byId = new Map(found.map(finding => [finding.id, finding]))
  const served = new Set<BookFinding>()

  function heirOf(old: BookFinding) {
    // Two rules may point at one sentence: a rewrite must not land on the one that offers a cut.
    const there = (byPlace.get(keyOf(old)) ?? []).filter(finding => !served.has(finding))
    const heir = there.find(({ kind }) => kind === old.kind) ?? there.find(({ ai }) => ai || old.edited)
    if (heir || !old.edited) return heir
    // The verdict follows the id through any edit of the chapter, so the words that it was given for must too.
    const same = byId.get(old.id)
    return same && !served.has(same) ? same : undefined
  }

  for (const old of written) {
    const heir = heirOf(old)
    if (!heir) continue
    served.add(heir)
    heir.id = old.id
    if (old.edited) giveOwnWords(heir, old.fix)
    else heir.fix = old.fix
  }
  const inherited = new Set([...served].map(({ id }) => id))
  return found.filter(finding => served.has(finding) || !inherited.has(finding.id))
}

function onePerId(findings: BookFinding[]) {
  const ids = new Set<string>()
  return findings.filter(({ id }) => !ids.has(id) && ids.add(id))
}

/** Of continuity changes for the same place, the last stays. */
function onePerPlace(findings: BookFinding[]) {
  const placeOf = ({ chapter, at }: BookFinding) => `${chapter} ${at}`
  const last = new Map(findings.filter(({ kind }) => kind === 'continuity').map(one => [placeOf(one), one]))
  return findings.filter(finding => finding.kind !== 'continuity' || last.get(placeOf(finding)) === finding)
}

/** A chapter that was only touched up keeps its note and its continuity read. */
function followSlightEdits(check: Check, chapters: CheckedChapter[]) {
  const stored = new Map(check.chapters.map(chapter => [String(chapter.id), chapter]))
  for (const { id, hash, words, sig } of chapters) {
    const old = stored.get(String(id))
    if (!old || old.hash === hash) continue
    if (Math.abs(words - old.words) > Math.max(20, old.words / 20) || sigShare(old.sig, sig) < 0.85) continue
    const note = check.notes[id]
    if (note?.hash === old.hash) note.hash = hash
    if (check.read[id] === old.hash) check.read[id] = hash
  }
}

/** Puts a scan's chapters and findings into the check. */
export function carryOver(check: Check, chapters: CheckedChapter[], scanned: Scanned) {
  const kept = worthKeeping(check, chapters, scanned.judged)
  const forRules = kept.filter(({ by }) => by !== 'ai')
  const found = carryChanges(scanned.findings, forRules)
  for (const finding of found)
    if (finding.ai && !finding.fix && (check.lineTries[finding.id] ?? 0) >= LINE_TRIES) finding.ai = false
  const ofTheAi = kept.filter(({ by, chapter, hash }) => by === 'ai' && hash && chapters[chapter]?.hash === hash)
  const findings = conflicts(onePerPlace(onePerId([...found, ...ofTheAi])))

  const handed = findings.filter(({ id }) => check.aiAsked[id])
  for (const finding of handed) if (finding.quote && !finding.ai && !finding.cut) giveToAi(finding)
  check.aiAsked = tableOf(handed.map(({ id }) => [id, true] as const))

  // A yes was a yes to certain words: where those are gone, the finding is open again.
  check.decided = tableOf(
    findings.flatMap(finding => {
      const verdict = check.decided[finding.id]
      return verdict === 'no' || (verdict === 'yes' && hasChange(finding)) ? [[finding.id, verdict] as const] : []
    }),
  )
  followSlightEdits(check, chapters)
  check.chapters = chapters
  check.findings = findings
}
