// What the check found, by group, and the verdicts on it. The rows look as the book check's do.

import type { CheckView, Verdict } from '../../../main/publish/manuscript/types.ts'
import { btn, h, icon } from '../../kit/elements.ts'
import { badge, note } from '../../kit/rows.ts'
import { segments } from '../../kit/segments.ts'
import { QF } from '../../lib.ts'
import { group } from '../kit/fields.ts'
import { grouped } from '../kit/figures.ts'
import { chapterName, GROUPS } from './check-words.ts'
import { changeState } from './known.ts'
import type { Filter, Visit } from './visit.ts'

type Found = CheckView['findings'][number]

const AT_FIRST = 60
const FILTERS = [
  ['open', 'To decide'],
  ['yes', 'Accepted'],
  ['no', 'Left'],
  ['all', 'All'],
] as const

const under = (findings: Found[], filter: Filter) =>
  findings.filter(({ verdict }) => filter === 'all' || (verdict || 'open') === filter)

const hasChange = ({ fix, cut }: Found) => !!fix || !!cut

async function decide({ desk }: Visit, findings: Found[], verdict: Verdict) {
  const ids = findings.map(({ id }) => id)
  const answer = await changeState(desk, QF.call('pub.checkDecide', desk.rec.id, ids, verdict))
  if (!answer?.ok) QF.toast('That couldn’t be kept. Try again.')
}

async function leaveAll(visit: Visit, findings: Found[]) {
  const leaves = await QF.sheet({
    title: `Leave all ${grouped(findings.length)} as they are?`,
    text: 'They move to “Left”. You can bring any of them back.',
    buttons: [{ label: 'Cancel' }, { label: 'Leave them', kind: 'primary', value: true }],
  })
  if (leaves) await decide(visit, findings, 'no')
}

function wordsOf(finding: Found) {
  const { ctx, quote, fix } = finding
  if (!ctx) return quote ? h('p.finding-words', h('mark', quote)) : null
  const hit = h(hasChange(finding) ? 'del' : 'mark', ctx.hit)
  // Alone, or after a sentence's own end, the mark for what is left out only stutters.
  const [before, after] = [ctx.before.replace(/^…$/, ''), ctx.after.replace(/(^|[.!?]["”’]?)…$/, '$1')]
  return h('p.finding-words', before, hit, fix && h('ins', fix), after)
}

function actionsOf(visit: Visit, finding: Found, about: string) {
  const { verdict, fix, cut, gone } = finding
  const say = (classes: string, label: string, said: Verdict, title?: string) =>
    btn(classes, said === 'yes' ? 'check' : null, label, () => decide(visit, [finding], said), {
      title,
      'aria-describedby': about,
    })
  if (verdict) {
    const taken = cut ? 'Will be taken out' : fix ? 'Accepted' : 'Dealt with'
    const accepted = gone ? badge('No longer fits the text', 'warn', 'circle-alert') : badge(taken, 'good', 'check')
    return [verdict === 'yes' ? accepted : badge('Left as it is', '', 'x'), say('sm quiet', 'Undo', '')]
  }
  return [
    hasChange(finding)
      ? say('sm', cut ? 'Take it out' : 'Accept', 'yes', 'It goes into the corrected copy and every file made here')
      : say('sm', 'Dealt with', 'yes', 'You have changed it in your book yourself'),
    say('sm quiet', 'Leave it', 'no', 'It is right as it is'),
  ]
}

function findingRow(visit: Visit, state: CheckView, finding: Found) {
  const { id, why, chapter, soft, verdict, gone } = finding
  const where = gone ? 'No longer in the book' : chapterName(state, chapter) || 'The whole book'
  const about = `why-${id}`
  return h(
    'li.finding',
    { class: `${soft ? 'soft' : ''} ${verdict && `said-${verdict}`}` },
    h('div.finding-head', { id: about }, h('b', why), ' ', h('small', where)),
    wordsOf(finding),
    h('div.finding-actions', actionsOf(visit, finding, about)),
  )
}

function findingGroup(visit: Visit, state: CheckView, name: string, findings: Found[]) {
  const isOpen = !visit.folded.has(name)
  const undecided = under(findings, 'open')
  const slips = name === 'Slips' ? undecided.filter(hasChange) : []
  const shown = visit.whole.has(name) ? findings : findings.slice(0, AT_FIRST)
  function fold() {
    if (!visit.folded.delete(name)) visit.folded.add(name)
    visit.paint()
  }
  function showRest() {
    visit.whole.add(name)
    visit.paint()
  }
  const head = h(
    'header',
    h(
      'div',
      h(
        'button.pub-fold',
        { type: 'button', 'aria-expanded': String(isOpen), onclick: fold },
        icon(isOpen ? 'chevron-down' : 'chevron-right', 'sm'),
        h('b', name),
        ' ',
        h('span.count', grouped(findings.length)),
      ),
      h('p.pub-note', GROUPS.get(name)),
    ),
    slips.length > 1 &&
      btn('sm', 'check-check', `Accept all ${grouped(slips.length)}`, () => decide(visit, slips, 'yes')),
    undecided.length > 3 && btn('sm quiet', null, 'Leave all', () => leaveAll(visit, undecided)),
  )
  const rest = findings.length - shown.length
  return h(
    'div.pub-found',
    { role: 'group', 'aria-label': name },
    head,
    isOpen && [
      h(
        'ul.rows',
        shown.map(finding => findingRow(visit, state, finding)),
      ),
      rest > 0 && btn('sm', null, `Show ${grouped(rest)} more`, showRest),
    ],
  )
}

const allWell = (title: string, text: string) => note('good', [h('b', title), h('p.dim', text)])

function noneUnder(filter: Filter, accepted: number) {
  if (filter !== 'open') return h('p.pub-note', 'Nothing here.')
  return allWell(
    'Everything is decided',
    accepted ? `${grouped(accepted)} accepted. They go into the corrected copy below.` : 'Nothing is waiting for you.',
  )
}

export function whatItFound(visit: Visit, state: CheckView) {
  const { findings, counts, more } = state
  if (!findings.length) {
    const text = 'No slips, nothing left behind. The AI’s read above looks for what rules cannot see.'
    return group('What it found', null, allWell('Nothing found', text))
  }
  const filters = FILTERS.map(([id, name]) => ({ id, label: `${name} ${grouped(under(findings, id).length)}` }))
  const listed = under(findings, visit.filter)
  const groups = [...new Set([...GROUPS.keys(), ...listed.map(({ group }) => group)])].map(name => {
    const own = listed.filter(finding => finding.group === name)
    return own.length > 0 && findingGroup(visit, state, name, own)
  })
  return group(
    'What it found',
    'Accept a fix and it goes into the corrected copy. “Leave it” says it is right as written.',
    segments('Which findings to show', filters, visit.filter, filter => Object.assign(visit, { filter }).paint()),
    listed.length ? groups : noneUnder(visit.filter, counts.yes),
    more > 0 && h('p.pub-note', `And ${grouped(more)} more. Decide some of these and check again to see the rest.`),
  )
}
