// The rule check of a title's manuscript, and the person's verdicts on what it found.

import type { Source } from '../../../common/records/book-record.ts'
import { placesNow } from '../../../common/records/same-chapters.ts'
import type { Context } from '../../context.ts'
import { titleOf } from '../title.ts'
import { apart } from './apart.ts'
import { carryOver } from './carry-over.ts'
import { movePictures } from './chapter-pictures.ts'
import { type CheckFiles, type CheckState, lostFixesOf } from './check-file.ts'
import { knownOf } from './other-books.ts'
import { hashesOf, type Sources, sourceKey } from './source.ts'

/** What the manuscript's parts share. */
export interface Desk {
  ctx: Context
  sources: Sources
  checks: CheckFiles
}

const MOST_VERDICTS = 5000

export interface BookNow {
  source: Source
  /** Of this very text. */
  state: CheckState
}

/** Of `read` when the source was just read, else of a fresh read. */
export async function runCheck(desk: Desk, id: string, read?: Source): Promise<BookNow> {
  const { ctx, sources, checks } = desk
  const record = titleOf(ctx, id)
  const source = read ?? (await sources.source(record, true))
  const { findings, stats, sigs } = await apart.run('scan', source.chapters)
  // The person may have chosen another manuscript meanwhile.
  const now = titleOf(ctx, id)
  if (sourceKey(now) !== sourceKey(record)) return runCheck(desk, id)

  const hashes = hashesOf(source)
  const chapters = source.chapters.map((chapter, at) => ({
    ...chapter,
    hash: hashes[at],
    words: stats.perChapter[at],
    sig: sigs[at],
  }))
  const { old, heads } = knownOf(checks, now, chapters)
  const places = placesNow(old.chapters, chapters)
  const state: CheckState = {
    ...old,
    ...carryOver(old, chapters, places, findings),
    ranAt: Date.now(),
    of: sourceKey(record),
    source: { kind: source.kind, name: source.name },
    chapters: chapters.map(({ text: _, ...chapter }) => chapter),
    stats,
  }
  checks.keep(id, state)
  movePictures(ctx, id, old.chapters, chapters, heads)
  return { source, state }
}

/** Anything but 'yes' and 'no' takes a verdict back. */
export function decide({ checks }: Desk, id: string, which: unknown, verdict: unknown) {
  const state = checks.load(id)
  const named = new Set<unknown>(Array.isArray(which) ? which.slice(0, MOST_VERDICTS) : [which])
  const findings = state.findings.filter(finding => named.has(finding.id))
  for (const finding of findings) {
    if (verdict === 'yes' || verdict === 'no') state.decided.set(finding.id, verdict)
    else state.decided.delete(finding.id)
  }
  if (findings.length) checks.keep(id, state)
  return state
}

/** A file was saved, and the person told how many accepted fixes could not go into it. */
export function toldOfLost({ checks }: Desk, id: string) {
  const state = checks.load(id)
  for (const finding of lostFixesOf(state)) finding.gone = 'told'
  checks.keep(id, state)
}
