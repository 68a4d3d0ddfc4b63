import type { ChapterText, Finding } from '../../common/records/finding.ts'
import { freshIds } from './ids.ts'
import { KINDS, type Kind } from './kinds.ts'
import { around } from './text.ts'

/** Where the rules put what they find. */
export interface Report {
  /** `at` -1 is the chapter as a whole, `chapter` -1 the whole book. */
  add(
    kind: Kind,
    chapter: number,
    at: number,
    quote: string,
    why: string,
    extra?: Partial<Pick<Finding, 'fix' | 'soft' | 'cut' | 'count'>>,
  ): void
}

export function reportOn(chapters: readonly ChapterText[]): Report & { findings: Finding[] } {
  const findings: Finding[] = []
  const freshId = freshIds()
  return {
    findings,
    add(kind, chapter, at, quote, why, extra = {}) {
      const fix = extra.fix ?? ''
      findings.push({
        id: freshId(kind, chapter, quote, fix, why),
        kind,
        group: KINDS[kind][0],
        chapter,
        at,
        quote,
        fix,
        why,
        ctx: chapter >= 0 && at >= 0 ? around(chapters[chapter].text, at, quote.length) : null,
        ...extra,
      })
    },
  }
}
