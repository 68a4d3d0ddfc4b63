// Which findings the screen shows, and where.

import type { CheckState, ShownFinding } from '../../../main/book-check/types.ts'

export type Filter = 'open' | 'yes' | 'done' | 'all'

/** '' takes a verdict back. */
export type Said = 'yes' | 'no' | ''

const PASSES: Record<Filter, (finding: ShownFinding) => boolean> = {
  open: ({ verdict }) => !verdict,
  yes: ({ verdict }) => verdict === 'yes',
  done: ({ verdict }) => verdict === 'done' || verdict === 'no',
  all: () => true,
}

export const canAccept = ({ verdict, fix, cut }: ShownFinding) => !verdict && !!(fix || cut)

/** What "Fix all" takes unasked. A conflict needs a choice, and a missing beat adds to the story. */
export const readyIn = ({ findings }: CheckState) =>
  findings.filter(finding => canAccept(finding) && !finding.conflict && finding.kind !== 'brief')

export const toMake = (state: CheckState) => readyIn(state).length + state.counts.yes

export const readingLeft = ({ chapters, counts }: CheckState) =>
  counts.waiting > 0 || chapters.some(({ noted, read }) => !noted || !read)

/** The state as it will be once the main process has kept these verdicts. */
export function withVerdicts(state: CheckState, said: ReadonlyMap<string, { verdict: Said }>): CheckState {
  if (!said.size) return state
  const counts = { ...state.counts }
  const count = ({ verdict, note, fix, cut, ai }: ShownFinding, by: number) => {
    counts[verdict === 'done' ? 'applied' : verdict || (note ? 'notes' : 'open')] += by
    if (!verdict && (fix || cut || ai)) counts[fix || cut ? 'ready' : 'waiting'] += by
  }
  const findings = state.findings.map(finding => {
    const verdict = said.get(finding.id)?.verdict
    if (verdict === undefined || finding.verdict === 'done') return finding
    const now = { ...finding, verdict }
    count(finding, -1)
    count(now, 1)
    return now
  })
  return { ...state, findings, counts }
}

/** The groups that have rows, in their order, and the undecided notes apart. */
export function sorted({ findings, groups: order }: CheckState, filter: Filter) {
  const groups = new Map(order.map(name => [name, [] as ShownFinding[]]))
  const notes: ShownFinding[] = []
  for (const finding of findings.filter(PASSES[filter])) {
    if (finding.note && !finding.verdict) notes.push(finding)
    else if (groups.has(finding.group)) groups.get(finding.group)?.push(finding)
    else groups.set(finding.group, [finding])
  }
  return { groups: [...groups].filter(([, rows]) => rows.length), notes }
}
