// The book at a glance: five figures, and its goal.

import type { CheckState } from '../../../main/book-check/types.ts'
import { type Child, h } from '../../kit/elements.ts'
import { setGoal } from './actions.ts'
import { num } from './check-words.ts'
import { readyIn } from './sorting.ts'
import type { Visit } from './visit.ts'

/** Made once and only filled in afterwards, so that a goal can be typed while the figures change. */
export function glance(visit: Visit) {
  const goal = h('input', {
    type: 'number',
    min: 0,
    step: 1000,
    placeholder: 'no goal',
    'aria-label': 'The book’s goal in words',
    title: 'How long the book should be. Where it is short, the AI writes new paragraphs.',
    onchange: () => setGoal(visit, goal.value),
  })
  const [chaptersLabel, readyLabel] = [new Text('chapters'), new Text('changes ready')]
  const labels: Child[] = [['words of ', goal], chaptersLabel, 'to look at', readyLabel, 'made so far']
  const figures = labels.map(() => h('b'))
  const cells = labels.map((label, at) => h('div', figures[at], h('span', label)))

  return {
    element: h('div.check-glance', { role: 'group', 'aria-label': 'At a glance' }, cells),
    show(state: CheckState) {
      const { words, chapters, counts, applied } = state
      const ready = readyIn(state).length
      const numbers = [words, chapters.length, counts.open, ready, applied || counts.applied]
      chaptersLabel.data = chapters.length === 1 ? 'chapter' : 'chapters'
      readyLabel.data = ready === 1 ? 'change ready' : 'changes ready'
      for (const [at, figure] of figures.entries()) figure.textContent = num(numbers[at])
      if (document.activeElement !== goal) goal.value = state.goal ? String(state.goal) : ''
    },
  }
}
