// The rule check of a title's manuscript, and the person's verdicts on what it found.

import type { Source } from '../../../common/book-record.ts'
import type { Context } from '../../context.ts'
import { titleOf } from '../title.ts'
import { apart } from './apart.ts'
import type { CheckFiles, CheckState } from './check-file.ts'
import { continuity } from './continuity.ts'
import { hashesOf, type Sources, sourceKey } from './source.ts'

/** What the manuscript's parts share. */
export interface Desk {
  ctx: Context
  sources: Sources
  checks: CheckFiles
}

const MOST_VERDICTS = 5000

const onlyOf = <T>(map: ReadonlyMap<string, T>, keys: ReadonlySet<string>) =>
  new Map([...map].filter(([key]) => keys.has(key)))

/** Of `read` when the source was just read, else of a fresh read. What the AI found in unchanged chapters stays. */
export async function runCheck(desk: Desk, id: string, read?: Source): Promise<CheckState> {
  const { ctx, sources, checks } = desk
  const record = titleOf(ctx, id)
  const source = read ?? (await sources.source(record, true))
  const scanned = await apart.run('scan', source.chapters)
  // The person may have chosen another manuscript meanwhile.
  if (sourceKey(titleOf(ctx, id)) !== sourceKey(record)) return runCheck(desk, id)

  const old = checks.load(id)
  const hashes = hashesOf(source)
  const present = new Set(hashes)
  const facts = onlyOf(old.facts, present)
  const proofread = old.findings.flatMap(finding => {
    const chapter = finding.kind === 'proof' ? hashes.indexOf(finding.hash ?? '') : -1
    return chapter < 0 ? [] : { ...finding, chapter }
  })
  const findings = [...scanned.findings, ...proofread, ...continuity(facts, source.chapters, hashes)]
  const state: CheckState = {
    ranAt: Date.now(),
    source: { kind: source.kind, name: source.name },
    chapters: source.chapters.map(({ title }, at) => ({
      title,
      hash: hashes[at],
      words: scanned.stats.perChapter[at],
    })),
    stats: scanned.stats,
    findings,
    decided: onlyOf(old.decided, new Set(findings.map(finding => finding.id))),
    proof: onlyOf(old.proof, present),
    facts,
    factsAt: old.factsAt,
  }
  checks.keep(id, state)
  return state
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
