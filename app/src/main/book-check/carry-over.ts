// The short half of a rule run: what the rules found now, joined with all that still holds of what was there before.

import { isSlightEdit } from '../../common/records/same-chapters.ts'
import { keepIds, sameFindings } from '../../common/records/same-findings.ts'
import { beatsKey } from './brief.ts'
import { conflicts, giveOwnWords, giveToAi, hasChange, LINE_TRIES, rewritable } from './findings.ts'
import { chaptersNow, movedFindings } from './moved-findings.ts'
import type { Scanned } from './scan-book.ts'
import { tableOf } from './store.ts'
import type { BookFinding, Check, CheckedChapter } from './types.ts'

type ReadChapter = CheckedChapter & { text: string }

/** A stored finding, and the same as it stands in the book now. */
interface Kept {
  stored: BookFinding
  moved: BookFinding | undefined
}

const isWritten = ({ fix, edited, ai, by }: BookFinding) => !!fix && !!(edited || ai || by === 'ai')

/** The finding with its change newly judged; nothing when that no longer holds. */
function judgedAnew({ stored, moved }: Kept, judged: Scanned['judged']) {
  const judgement = judged.get(stored.id)
  // It may have been written while the scan ran.
  if (!moved || stored.edited || judgement?.was !== stored.fix) return moved
  return judgement.now ? { ...moved, ...judgement.now } : undefined
}

const offersTheSame = (one: BookFinding, now: BookFinding) =>
  isWritten(one) || (one.fix === now.fix && !one.cut === !now.cut)

/** Gives the changes that were written for rule findings, and their ids, to the findings that now stand for them. */
function carryChanges(found: BookFinding[], ofRules: readonly Kept[], judged: Scanned['judged']) {
  const stored = ofRules.map(kept => kept.stored)
  const moved = ofRules.map(kept => kept.moved)
  const heirs = sameFindings(stored, moved, found, offersTheSame)
  const served = new Set(heirs.values())
  const placeOf = ({ chapter, at, quote }: BookFinding) => `${chapter} ${at} ${quote}`
  const free = new Map(found.filter(({ ai }) => ai).map(finding => [placeOf(finding), finding]))

  for (const kept of ofRules) {
    if (!isWritten(kept.stored)) continue
    const now = judgedAnew(kept, judged)
    // The same sentence may be told of for another reason first.
    const other = now && free.get(placeOf(now))
    const heir = heirs.get(kept.stored) ?? (other && !served.has(other) ? other : undefined)
    if (!heir || !now) continue
    heirs.set(kept.stored, heir)
    served.add(heir)
    if (now.edited) giveOwnWords(heir, now.fix)
    else heir.fix = now.fix
  }
  return heirs
}

const OWN_WORDS = 'own-words'

/** Own words that were accepted, and whose place is gone, are there to be copied until their writer leaves them. */
function wordsLeft(
  kept: readonly Kept[],
  decided: Check['decided'],
  findings: readonly BookFinding[],
  book: readonly ReadChapter[],
) {
  const standing = new Set(findings.map(({ fix }) => fix))
  return kept.flatMap(({ stored }): BookFinding[] => {
    const { id, kind, group, fix, edited } = stored
    if (kind === OWN_WORDS) return decided[id] === 'no' ? [] : [stored]
    if (!edited || decided[id] !== 'yes' || standing.has(fix) || book.some(({ text }) => text.includes(fix))) return []
    const why = 'Your words, whose place in the book has changed or is gone'
    return [{ id, kind: OWN_WORDS, group, chapter: -1, at: -1, quote: fix, fix: '', why, ctx: null }]
  })
}

/** Of continuity changes for the same place, the last stays. */
function onePerPlace(findings: BookFinding[]) {
  const placeOf = ({ chapter, at }: BookFinding) => `${chapter} ${at}`
  const last = new Map(findings.filter(({ kind }) => kind === 'continuity').map(one => [placeOf(one), one]))
  return findings.filter(finding => finding.kind !== 'continuity' || last.get(placeOf(finding)) === finding)
}

/** A chapter that was only touched up, or has a new id, keeps its note and its continuity read; so do the brief's beats. */
function followSlightEdits(check: Check, chapters: CheckedChapter[], places: readonly number[]) {
  const { brief = '', beats = [] } = check
  let allSlight = chapters.length === check.chapters.length && !beats.some(({ state }) => state === 'written')
  for (const [at, old] of check.chapters.entries()) {
    const now = chapters[places[at]]
    const holds = !!now && (now.hash === old.hash || isSlightEdit(old, now))
    allSlight &&= holds && places[at] === at
    if (!holds) continue
    const note = check.notes[old.id]
    if (note?.hash === old.hash) check.notes[now.id] = { ...note, hash: now.hash }
    if (check.read[old.id] === old.hash) check.read[now.id] = now.hash
  }
  if (allSlight && check.beatsFor === beatsKey(brief, check.chapters)) check.beatsFor = beatsKey(brief, chapters)
}

/** Puts a scan's findings into the check, and the chapters that it read. */
export function carryOver(check: Check, read: ReadChapter[], scanned: Scanned) {
  // What is in the book is found there no more, or it is another one.
  const old = check.findings.filter(({ id }) => check.decided[id] !== 'done')
  const places = chaptersNow(check.chapters, read)
  const moved = movedFindings(old, check.chapters, read, check.decided)
  const kept = old.map((stored, n): Kept => ({ stored, moved: moved[n] }))

  const found = scanned.findings
  const heirs = carryChanges(
    found,
    kept.filter(({ stored }) => stored.by !== 'ai'),
    scanned.judged,
  )
  for (const finding of found)
    if (finding.ai && !finding.fix && (check.lineTries[finding.id] ?? 0) >= LINE_TRIES) finding.ai = false
  const ofTheAi = kept.filter(({ stored }) => stored.by === 'ai').flatMap(one => judgedAnew(one, scanned.judged) ?? [])
  const left = wordsLeft(kept, check.decided, [...found, ...ofTheAi], read)
  // The same slip elsewhere is another one than that which is in the book.
  keepIds(heirs, found, [...ofTheAi, ...left, ...check.applied.map(id => ({ id }))])
  const findings = conflicts(onePerPlace([...found, ...ofTheAi, ...left]))

  const handed = findings.filter(finding => check.aiAsked[finding.id] && (finding.fix || rewritable(finding)))
  for (const finding of handed) if (finding.quote && !finding.ai && !finding.cut) giveToAi(finding)
  check.aiAsked = tableOf(handed.map(({ id }) => [id, true] as const))

  // A yes was a yes to certain words: where those are gone, the finding is open again.
  check.decided = tableOf(
    findings.flatMap(finding => {
      const verdict = check.decided[finding.id]
      return verdict === 'no' || (verdict === 'yes' && hasChange(finding)) ? [[finding.id, verdict] as const] : []
    }),
  )
  const chapters = read.map(({ text: _, ...chapter }) => chapter)
  followSlightEdits(check, chapters, places)
  // A contradiction whose sentence reads otherwise now may be gone or not: the AI looks at that chapter again.
  for (const { stored, moved } of kept) {
    const chapter = chapters[places[stored.chapter]]
    if (stored.kind === 'continuity' && !moved && chapter) delete check.read[chapter.id]
  }
  check.chapters = chapters
  check.findings = findings
}
