// The AI's read: who reads, how far it is, and the button that starts it.

import type { CheckState, Progress } from '../../../main/book-check/types.ts'
import { btn, h } from '../../kit/elements.ts'
import { bar, note, setBar } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import { letReadRest } from '../hand-overs/finish.ts'
import { readWithAi } from './actions.ts'
import { briefBox } from './brief-box.ts'
import { readSoFar, runLine, timeAhead } from './check-words.ts'
import { ask, type Visit } from './visit.ts'

const ENOUGH_ROUNDS = 3

function whoReads({ ai }: CheckState) {
  if (!ai) return 'Choose the AI for Write first: the writer on this computer (free) or your own key.'
  const where = ai.kind === 'local' ? ', on this computer. It costs nothing.' : ', with your key.'
  return `Takes notes on every chapter, reads each one against the story so far, then writes a better line for everything marked, titles that fit and, if the book is short of its goal, new paragraphs. Read by ${ai.label}${where}`
}

function readButton(visit: Visit, { counts, waitsFor }: CheckState, started: boolean) {
  const waits = waitsFor ? { disabled: true, title: 'Waits for the recording to finish' } : {}
  const read = () => readWithAi(visit)
  if (visit.busy === 'read') {
    // Never `disabled`, which would drop the focus.
    const button = btn('primary', 'loader-circle', 'Reading every chapter…', null, { 'aria-disabled': 'true' })
    button.firstElementChild?.classList.add('spin')
    return button
  }
  if (!started) return btn('primary', 'sparkles', 'Read it with the AI', read, waits)
  if (counts.waiting) return btn('primary', 'sparkles', 'Carry on reading', read, waits)
  return btn('sm', 'refresh-cw', 'Read again', read, waits)
}

function atRest(visit: Visit, state: CheckState) {
  const { chapters, counts, rounds, waitsFor } = state
  const started = chapters.some(({ noted, read }, at) => noted || (read && at > 0))
  const time = timeAhead(state, started)
  return [
    !!waitsFor &&
      note(
        'warn',
        'An audiobook is recording on this computer. The AI reads the book when it has finished: both at once would run short of graphics memory.',
      ),
    h('div.check-buttons', readButton(visit, state, started), h('small.dim', readSoFar(state))),
    rounds >= ENOUGH_ROUNDS &&
      !counts.ready &&
      h(
        'small.check-words',
        `The AI has read this book ${rounds} times. Further rounds rarely help: the best next check is to listen to it as an audiobook.`,
      ),
    !!time && h('small.check-words', time),
  ]
}

export function aiRead(visit: Visit) {
  const who = h('p.check-words')
  const now = h('div.check-read-now')
  const brief = briefBox(visit)
  const progressBar = bar(0, 'The AI’s read')
  const progressLine = h('small.dim')
  function stopReading() {
    letReadRest(visit.book.id, true)
    return ask(visit, 'bookcheck.stop')
  }
  const stop = btn('sm', 'square', 'Stop', stopReading, { title: 'What it has done so far is kept' })
  const running = h('div.check-running', h('div', progressBar, progressLine), stop)

  /** The time after this stage is the last state's. */
  function move(progress: Progress) {
    const { eta = 0, etaAll = 0 } = visit.state?.running ?? {}
    setBar(progressBar, Math.round((100 * progress.done) / Math.max(1, progress.total)))
    progressLine.textContent = runLine(progress, etaAll - eta)
  }

  return {
    element: h(
      'section.check-read',
      { 'aria-labelledby': 'check-read' },
      h('div.check-read-main', h('h2#check-read', 'Read it with the AI'), who, now),
      brief.element,
    ),
    move,
    show(state: CheckState) {
      who.textContent = whoReads(state)
      if (state.running) move(state.running)
      if (!(state.running && now.contains(running)))
        QF.redraw(now, () => (state.running ? running : atRest(visit, state)))
      brief.show(state)
    },
  }
}
