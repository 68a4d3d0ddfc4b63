// One finding: why, where, its words as they are and as they would be, and what can be said to it.

import type { CheckState, ShownFinding } from '../../../main/book-check/types.ts'
import { btn, type Child, h, iconBtn } from '../../kit/elements.ts'
import { badge } from '../../kit/rows.ts'
import { decide, ownWords } from './actions.ts'
import { whereOf } from './check-words.ts'
import type { Said } from './sorting.ts'
import type { Visit } from './visit.ts'
import { type Run, wordChanges } from './word-changes.ts'

const marked = (runs: Run[]) => runs.map(({ text, changed }) => (changed ? h('span.differs', text) : text))

function replaced(old: string, now: string): Child {
  const [out, put] = wordChanges(old, now)
  return [h('del', marked(out)), h('ins', marked(put))]
}

const paragraphs = (text: string) =>
  h(
    'ins.paragraphs',
    text.split(/\n+/).map(paragraph => h('span', paragraph)),
  )

/** Beside a sentence's own end, or with no word of its own, the mark for what is left out only stutters. */
const wordsAfter = (after: string) => after.replace(/(^|[.!?…]["”’]?)…$/, '$1')
const wordsBefore = (before: string) => (before === '…' ? '' : before)

function wordsOf({ kind, title, quote, fix, cut, ctx }: ShownFinding): Child {
  if (title) return fix ? replaced(quote, fix) : h('mark', quote)
  if (kind === 'grow' || kind === 'brief') {
    // The person's own version may have reworded the paragraph too.
    if (!fix.startsWith(quote)) return [ctx && h('del', ctx.hit), paragraphs(fix)]
    return [ctx?.hit, paragraphs(fix.slice(quote.length).trim())]
  }
  if (!ctx) return quote && h('mark', quote)
  return [
    wordsBefore(ctx.before),
    fix ? replaced(ctx.hit, fix) : h(cut ? 'del' : 'mark', ctx.hit),
    wordsAfter(ctx.after),
  ]
}

function actionsOf(visit: Visit, state: CheckState, finding: ShownFinding, about: string): Child {
  const { verdict, fix, cut, ai } = finding
  const described = { 'aria-describedby': about }
  const say = (what: Said) => () => decide(visit, [finding], what)
  if (verdict === 'done') return badge('In the book', 'good', 'check-check')
  if (verdict)
    return [
      verdict === 'yes' ? badge('Accepted', 'good', 'check') : badge('Left as it is'),
      btn('sm quiet', null, 'Undo', say(''), described),
    ]
  const edit = { ...described, 'aria-label': 'Edit' }
  return [
    fix || cut
      ? [
          btn('sm', 'check', 'Accept', say('yes'), described),
          iconBtn('pencil', 'Change the new words yourself', () => ownWords(visit, finding), edit),
        ]
      : ai && h('small.dim', state.running ? 'The AI will suggest words' : 'Needs the AI'),
    btn('sm quiet', null, 'Leave it', say('no'), { ...described, title: 'It is right as it is' }),
  ]
}

export function findingRow(visit: Visit, state: CheckState, finding: ShownFinding) {
  const { id, why, soft, verdict, conflict } = finding
  const about = `why-${id}`
  const words = wordsOf(finding)
  return h(
    'li.finding',
    {
      'data-finding': id,
      class: [soft && 'soft', conflict && 'conflict', verdict && `said-${verdict}`].filter(Boolean).join(' '),
    },
    h('div.finding-head', { id: about }, h('b', why), ' ', h('small', whereOf(state, finding))),
    !!words && h('p.finding-words', words),
    h('div.finding-actions', actionsOf(visit, state, finding, about)),
  )
}
