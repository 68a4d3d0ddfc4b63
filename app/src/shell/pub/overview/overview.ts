// How far a title has come, what it is made of, and its launch.

import { refusal, WENT_WRONG } from '../../../common/result.ts'
import { btn, h, icon } from '../../kit/elements.ts'
import { badge } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import type { StepFacts } from '../../pub-rules/launch.ts'
import { QF_PUB } from '../../pub-rules/lib.ts'
import { type Desk, pubSections } from '../desk.ts'
import { field, group, head } from '../kit/fields.ts'
import { when } from '../kit/figures.ts'
import { leaveForList } from '../kit/leave.ts'
import { coverIdOf, pubCoverFor } from './cover-for.ts'
import { partRows, takeAwaited } from './parts.ts'

declare module '../../lib.ts' {
  interface Forge {
    pubCoverFor: typeof pubCoverFor
  }
}

function stepRows(desk: Desk, facts: StepFacts) {
  const steps = QF_PUB.steps(desk.rec, facts)
  const next = steps.find(step => !step.done)
  return steps.map((step, at) =>
    h(
      'button.item.pub-step',
      { type: 'button', class: step.done ? 'done' : step === next && 'next', onclick: () => desk.go(step.section) },
      h(
        'span.pub-step-mark',
        step.done ? { role: 'img', 'aria-label': 'Done' } : {},
        step.done ? icon('check', 'sm') : at + 1,
      ),
      h('span.item-words', h('b', step.name), !step.done && step.hint && h('small.pub-note', step.hint)),
      step === next ? badge('Next') : icon('chevron-right', 'sm'),
    ),
  )
}

function steps(desk: Desk) {
  const { id, parts, kit } = desk.rec
  const facts: StepFacts = { cover: !!coverIdOf(desk), kit: kit.items.length > 0 || kit.hooks.length > 0 }
  const box = h('div.rows', stepRows(desk, facts))
  function learn(fact: 'checked' | 'shared', holds: boolean) {
    if (!holds || !box.isConnected) return
    facts[fact] = true
    QF.redraw(box, () => stepRows(desk, facts))
  }
  QF.call('pub.checkState', id).then(
    state => learn('checked', state.ok && state.ranAt > 0 && !state.counts.hard),
    () => {},
  )
  QF.sharedMap().then(shared =>
    learn(
      'shared',
      Object.values(parts).some(key => shared?.[key]?.removed === false),
    ),
  )
  return box
}

function taskRow(desk: Desk, task: ReturnType<typeof QF_PUB.launch>[number]) {
  function onchange() {
    const { [task.id]: _, ...others } = desk.rec.launch.done
    desk.set({ launch: { done: box.checked ? { ...others, [task.id]: true } : others } })
  }
  const box = h('input', { type: 'checkbox', checked: task.done, onchange })
  const day = task.when && h('small.pub-note', { class: task.late && 'late' }, task.late && 'Was due ', when(task.when))
  return h(
    'div.pub-task',
    h('label.tick', box, h('b', task.text)),
    day,
    btn('sm quiet', null, 'Go', () => desk.go(task.section), { 'aria-description': task.text }),
  )
}

function planRows(desk: Desk) {
  const tasks = QF_PUB.launch(desk.rec)
  const undated = 'Choose the day and each step of the plan gets a date. No day yet is fine: the steps still stand.'
  return [
    !desk.rec.launch.date && h('p.pub-note', undated),
    tasks.map(task => taskRow(desk, task)),
    tasks.length > 0 && tasks.every(task => task.done) && h('p.pub-note', 'Every step is done.'),
  ]
}

function launch(desk: Desk) {
  const plan = h('div.pub-plan', planRows(desk))
  const day = field(desk, 'The day it comes out', '', {
    type: 'date',
    get: () => desk.rec.launch.date,
    put(date) {
      if (isHalfTyped()) return
      desk.set({ launch: { date } }, true)
      QF.redraw(plan, () => planRows(desk))
    },
  })
  const { input } = day
  /** The box hands over what it has at each key: of 2030 first the years 2, 20 and 203, and nothing while a part is empty. */
  const isHalfTyped = () => input.validity.badInput || input.value.startsWith('0')
  input.addEventListener('blur', () => {
    if (isHalfTyped()) input.value = desk.rec.launch.date
  })
  day.classList.add('pub-day')
  return [day, plan]
}

async function remove(desk: Desk) {
  const removes = await QF.sheet({
    title: `Remove “${desk.rec.title || 'this title'}” from Publish?`,
    text: 'Its description, checklists and marketing kit go to the computer’s bin. The book, the comic, the audiobook and the cover themselves are not touched.',
    buttons: [{ label: 'Cancel' }, { label: 'Remove', kind: 'danger', value: true }],
  })
  if (!removes) return
  await desk.flush()
  const answer = await QF.call('pub.remove', desk.rec.id).catch(() => refusal(WENT_WRONG))
  if (answer.error) return QF.toast(answer.error)
  leaveForList()
}

QF.pubCoverFor = pubCoverFor

pubSections.overview = {
  name: 'Overview',
  icon: 'rocket',
  async load(desk) {
    const { audio } = desk.rec.parts
    await takeAwaited(desk)
    if (desk.rec.parts.audio !== audio && desk.section === 'overview') desk.repaint()
  },
  render(box, desk) {
    const oneRecord =
      'One record for all of them: the description, the keywords and the rest are written once and used for each.'
    box.append(
      head(desk.rec.title || 'Untitled', 'What is done, and what comes next.'),
      group(null, null, steps(desk)),
      group('What this title is made of', oneRecord, partRows(desk)),
      group('The launch', null, launch(desk)),
      group(
        null,
        null,
        btn('danger', 'trash-2', 'Remove this title from Publish', () => remove(desk)),
      ),
    )
  },
}
