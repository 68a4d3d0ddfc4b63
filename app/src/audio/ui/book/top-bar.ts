// A book's top bar: the four steps, the tools beside them, the one main action, and More.

import { btn, type Child, h, icon, iconBtn } from '../../../shell/kit/elements.ts'
import type { Book, ProjectTab } from '../frame/page-state.ts'
import { A } from '../kit/lib.ts'
import { inPlace } from './in-place.ts'
import { moreMenu } from './menus.ts'
import { allHeld, BEHIND_ANOTHER, isBehind } from './recording/recording-words.ts'
import { askForVoice, readQueue } from './shared.ts'
import { headAction, jobsOf, type MainAction, stepDone, toolsShown } from './standing.ts'
import { STEPS, type Step, TABS } from './tabs.ts'

const places = h('nav.book-places', { 'aria-label': 'This book' })
const actions = h('div.book-actions')

const show = (tab: ProjectTab) => () => A.project.goTab(tab)

function stepTab(step: Step, book: Book, shown: ProjectTab) {
  const { label } = TABS[step]
  const place = STEPS.indexOf(step)
  const done = step !== shown && stepDone(step, book)
  return [
    place > 0 && icon('chevron-right', 'step-between'),
    h(
      'button.tab.step',
      {
        type: 'button',
        role: 'tab',
        'data-key': step,
        'aria-label': label,
        'aria-description': `Step ${place + 1}${done ? ', done' : ''}`,
        'aria-selected': String(step === shown),
        onclick: show(step),
      },
      h('span.step-number', { class: done && 'done' }, done ? icon('check') : place + 1),
      label,
    ),
  ]
}

function toolButton(tool: ProjectTab, shown: ProjectTab) {
  const { label, icon: iconName } = TABS[tool]
  return h(
    'button.tab.tool',
    {
      type: 'button',
      title: label,
      'aria-label': label,
      'aria-current': tool === shown && 'page',
      onclick: show(tool),
    },
    icon(iconName),
    h('span', label),
  )
}

async function switchPause() {
  await A.try(A.state.queue.paused ? 'record.resume' : 'record.pause')
  await readQueue()
}

function whileRecording(tab: ProjectTab, { id }: Book) {
  const { queue } = A.state
  const { paused } = queue
  const jobs = jobsOf(queue, id)
  const held = allHeld(jobs)
  const behind = isBehind(jobs, queue.running)
  const going = paused ? 'Paused' : behind ? BEHIND_ANOTHER : 'Recording'
  const key = { 'data-key': 'pause' }
  return [
    tab !== 'record' &&
      h(
        'button.btn.quiet.book-recording',
        { type: 'button', title: 'See what is recording', 'data-key': 'badge', onclick: show('record') },
        held ? icon('headphones', 'sm') : !paused && (behind ? icon('clock', 'sm') : icon('loader-circle', 'sm spin')),
        h('span', held ? 'Waiting for you to listen' : going),
      ),
    !held &&
      (paused ? btn('primary', 'play', 'Carry on', switchPause, key) : btn('', 'pause', 'Pause', switchPause, key)),
  ]
}

const ACTIONS: Record<NonNullable<MainAction>, (tab: ProjectTab, book: Book) => Child> = {
  recording: whileRecording,
  voice: () => btn('primary', 'mic-vocal', 'Choose a voice', askForVoice),
  record: () => btn('primary', 'circle-dot', 'Record the book', () => A.project.recordBook()),
  export: () => btn('primary', 'download', 'Export', show('export')),
}

const isOnPause = () =>
  actions.contains(document.activeElement) && !!document.activeElement?.matches('[data-key=pause]')

export function drawTopBar(book: Book, tab: ProjectTab) {
  const action = headAction(book, tab, A.state.queue, A.state.engines)
  const steps = STEPS.map(step => stepTab(step, book, tab))
  const tools = toolsShown(book, tab).map(tool => toolButton(tool, tab))
  inPlace(places, [h('div.steps', { role: 'tablist', 'aria-label': 'Steps' }, steps), h('div.tools', tools)])
  const wasOnPause = isOnPause()
  inPlace(actions, [
    action && ACTIONS[action](tab, book),
    iconBtn('ellipsis', 'More', moreMenu, { 'aria-haspopup': 'menu' }),
  ])
  // The Enter that began the recording may come twice: a night's work would stand still.
  if (!wasOnPause && isOnPause()) places.querySelector<HTMLElement>('[data-key=record]')?.focus({ preventScroll: true })
  if (!places.isConnected) A.setTop(places, actions)
}
