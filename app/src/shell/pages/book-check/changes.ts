// What to change: the buttons that save and the filter, over the list of findings.

import type { CheckState } from '../../../main/book-check/types.ts'
import { btn, h } from '../../kit/elements.ts'
import { QF } from '../../lib.ts'
import { checkByRule, saveAccepted, saveAll } from './actions.ts'
import { num } from './check-words.ts'
import { findingList } from './list.ts'
import { type Filter, toMake } from './sorting.ts'
import type { Visit } from './visit.ts'

const BUSY = { '': '', save: 'Saving the changes first.', rules: 'Checking now.', read: 'Checking now.' }
const READING = 'Checking again waits until the AI has finished reading, or you stop it.'

function saveButtons(visit: Visit, state: CheckState) {
  const { busy } = visit
  const count = toMake(state)
  const off = (why: string) => ({ disabled: !!why, title: why || null })
  const noCheck = BUSY[busy] || (state.running ? READING : '')
  const fixAll =
    busy === 'save'
      ? btn('primary', 'loader-circle', 'Saving into the book…', null, { disabled: true })
      : btn(
          'primary',
          'check-check',
          count > 1 ? `Fix all ${num(count)}` : count ? 'Fix it' : 'Fix all',
          () => saveAll(visit),
          off(BUSY[busy] || (count ? '' : 'Nothing is ready to change yet.')),
        )
  if (busy === 'save') fixAll.firstElementChild?.classList.add('spin')
  return [
    fixAll,
    state.counts.yes > 0 &&
      btn('', 'save', `Save ${num(state.counts.yes)} accepted`, () => saveAccepted(visit), off(BUSY[busy])),
    btn('sm quiet', 'refresh-cw', 'Check again', () => checkByRule(visit), off(noCheck)),
    !!noCheck && h('small.dim', { role: 'status' }, noCheck),
  ]
}

function filters(visit: Visit, { counts, findings }: CheckState) {
  const all: [Filter, string, number][] = [
    ['open', 'To look at', counts.open],
    ['yes', 'Accepted', counts.yes],
    ['done', 'Done', counts.applied + counts.no],
    ['all', 'All', findings.length],
  ]
  return all.map(([filter, name, count]) => {
    const onclick = () => {
      visit.filter = filter
      visit.draw()
    }
    const attrs = { type: 'button', role: 'tab', 'aria-selected': String(filter === visit.filter), onclick }
    return h('button.tab', attrs, name, ' ', h('span.count', num(count)))
  })
}

export function changes(visit: Visit) {
  const buttons = h('div.check-buttons')
  const tabs = h('div.tabs', { role: 'tablist', 'aria-label': 'Which findings' })
  const chosenTab = () => tabs.querySelector<HTMLElement>('[aria-selected="true"]')
  const list = findingList(visit, chosenTab)

  return {
    element: h(
      'section.check-changes',
      { 'aria-labelledby': 'check-changes' },
      h('h2#check-changes', 'What to change'),
      h(
        'p.check-words',
        'Each change shows the words as they are and the words that would take their place. Accept the ones you like, edit any of them, or make them all.',
      ),
      h('div.check-tools', buttons, tabs),
      list.element,
    ),
    show(state: CheckState) {
      const wasOnButtons = buttons.contains(document.activeElement)
      QF.redraw(buttons, () => saveButtons(visit, state))
      QF.redraw(tabs, () => filters(visit, state))
      // A button that is switched off can't hold the keyboard.
      if (wasOnButtons && !buttons.contains(document.activeElement)) chosenTab()?.focus({ preventScroll: true })
      list.show(state)
    },
  }
}
