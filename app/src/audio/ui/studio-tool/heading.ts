// What stands above the chapter's text: its title, its buttons and the legend.

import { btn, h, icon } from '../../../shell/kit/elements.ts'
import type { Stats } from '../../studio/types.ts'
import { toRecordOf } from '../book/standing.ts'
import { isLongTitle } from '../listen/prose.ts'
import { part } from './part.ts'
import { nextProblem } from './proof.ts'
import { recordChapter } from './recording.ts'
import { tool } from './tool-state.ts'
import { listenedWords, nextProblemKey, openLength } from './tool-words.ts'

const PROOF_TIP = 'Proof-listening: how much of what is recorded you have played through here'

function howTo({ flagged }: Stats) {
  const keys = `Space play · ↑↓ move · Enter hear · M mark${flagged ? ` · ${nextProblemKey()} next to check` : ''}`
  const tip = `Click a sentence to select it, double-click to hear it.\n${keys}`
  // Drawn by the page: the system's tooltip never shows for the keyboard.
  return h(
    'span.tool-how',
    { tabindex: 0, role: 'note', 'aria-label': 'How to', 'aria-describedby': 'tool-how' },
    icon('circle-help', 'sm'),
    'How to',
    h('span#tool-how', { role: 'tooltip' }, tip),
  )
}

function legendOf([stats, length]: [Stats, number]) {
  const key = (status: string, word: string, means: string) =>
    h('span', h('span.sentence', { 'data-status': status }, word), means)
  const why = stats.marked ? ' (you marked it, or the check heard a problem)' : ': the check heard a problem'
  return [
    stats.seconds > 0 && h('span', { title: PROOF_TIP }, listenedWords(stats, length)),
    stats.new > 0 && key('new', 'grey', ' = not recorded'),
    stats.stale > 0 &&
      key('stale', 'dotted', stats.toRecord ? ' = changed, record again' : ' = changed, and kept by its lock'),
    stats.flagged > 0 && key('flagged', 'yellow', ` = to check${why}`),
    howTo(stats),
  ]
}

export function heading() {
  const title = part(h('h1'), (words: string) => words)
  const buttons = part(h('div.line-up'), ([flagged, toRecord]: number[]) => [
    flagged > 0 && btn('sm', 'flag', `Next to check (${flagged})`, nextProblem),
    toRecord > 0 && btn('sm primary', 'mic', `Record ${toRecord}`, recordChapter),
  ])
  const legend = part(h('div.tool-legend'), legendOf)
  const element = h('div.tool-heading', { hidden: true }, h('div.tool-title', title, buttons), legend)

  let drawnFor = ''

  /**
   * Notes and buttons come and go as a chapter records, and the text below must stay where it is. The browser sees to
   * that only once the pane is scrolled.
   */
  function draw(pane: HTMLElement) {
    if (!tool.chapter) return
    const { id, stats } = tool.chapter
    const held = id === drawnFor && !pane.scrollTop ? element.offsetHeight : 0
    drawnFor = id
    element.hidden = false
    element.style.minHeight = `${held}px`
    title.show(tool.chapter.title)
    title.classList.toggle('long', isLongTitle(tool.chapter.title))
    buttons.show([stats.flagged, toRecordOf(stats)])
    legend.show([stats, openLength(tool.chapter)])
    if (held && element.offsetHeight > held) pane.scrollTop = element.offsetHeight - held
  }

  return { element, draw }
}
