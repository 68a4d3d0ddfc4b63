// The findings in their groups, and the notes under them.

import type { CheckState, ShownFinding } from '../../../main/book-check/types.ts'
import { btn, h, icon } from '../../kit/elements.ts'
import { QF } from '../../lib.ts'
import { decide, handNotesToAi } from './actions.ts'
import { groupLine, num } from './check-words.ts'
import { findingRow } from './row.ts'
import { canAccept, sorted } from './sorting.ts'
import type { Visit } from './visit.ts'

const FIRST_ROWS = 12
const MORE_ROWS = 40
const MORE_NOTES = 60
const MOST_HANDED = 80

function group(visit: Visit, state: CheckState, name: string, findings: ShownFinding[]) {
  const shown = visit.rows.get(name) ?? FIRST_ROWS
  const rest = findings.length - shown
  const acceptable = findings.filter(canAccept)
  const showMore = () => {
    visit.rows.set(name, shown + MORE_ROWS)
    visit.draw()
  }
  return h(
    'section.check-group',
    { 'aria-label': name },
    h(
      'header',
      h(
        'div',
        h('h3', name),
        h('small.check-words', [num(findings.length), groupLine(name)].filter(Boolean).join(' · ')),
      ),
      acceptable.length > 1 &&
        btn('sm', null, `Accept all ${num(acceptable.length)}`, () => decide(visit, acceptable, 'yes')),
    ),
    h(
      'ul.rows',
      findings.slice(0, shown).map(finding => findingRow(visit, state, finding)),
    ),
    rest > 0 && btn('sm quiet', 'chevron-down', `Show ${Math.min(MORE_ROWS, rest)} more of ${num(rest)}`, showMore),
  )
}

function aiButton(visit: Visit, { ai, running }: CheckState, count: number) {
  const which = count > MOST_HANDED ? `the worst ${MOST_HANDED}` : count === 1 ? 'this one' : `these ${count}`
  const waits = visit.busy || running ? 'Waits until the AI has finished reading' : ''
  const why = ai ? waits : 'Choose the AI for Write first'
  return btn('sm', 'sparkles', `Let the AI fix ${which}`, () => handNotesToAi(visit), {
    disabled: !!why,
    title: why || 'The AI rewrites the sentences these notes point at. You accept the ones you like.',
  })
}

function notesBox(visit: Visit, state: CheckState, notes: ShownFinding[]) {
  const forAi = notes.filter(({ canAi }) => canAi).length
  const showMore = () => {
    visit.notesShown += MORE_NOTES
    visit.draw()
  }
  const box = h(
    'details.check-fold.check-notes',
    { open: visit.notesOpen },
    h(
      'summary',
      {
        tabindex: 0,
        // At the press, not when the browser tells of it: a redraw may come between the two.
        onclick: () => (visit.notesOpen = !box.open),
      },
      icon('chevron-right', 'sm'),
      h('h3', 'Notes, no change needed'),
      h('small', `${num(notes.length)} · advice for you to weigh: nothing here changes the book unless you change it`),
    ),
    h(
      'div.check-fold-body',
      forAi > 0 && aiButton(visit, state, forAi),
      h(
        'ul.rows',
        notes.slice(0, visit.notesShown).map(finding => findingRow(visit, state, finding)),
      ),
      notes.length > visit.notesShown && btn('sm quiet', 'chevron-down', 'Show more', showMore),
    ),
  )
  return box
}

/** A part of the list, and all that it shows: it is drawn anew only when that differs. */
interface Part {
  name: string
  shows: unknown
  draw(): HTMLElement
}

function partsOf(visit: Visit, state: CheckState): Part[] {
  const { groups, notes } = sorted(state, visit.filter)
  const { busy, notesShown } = visit
  const parts = groups.map(([name, rows]): Part => {
    const shown = rows.slice(0, visit.rows.get(name) ?? FIRST_ROWS)
    const acceptable = rows.filter(canAccept).map(({ id }) => id)
    return { name, shows: [shown, rows.length, acceptable], draw: () => group(visit, state, name, rows) }
  })
  if (notes.length) {
    const shows = [notes.slice(0, notesShown), notes.length, notes.filter(({ canAi }) => canAi).length, state.ai, busy]
    parts.push({ name: 'notes', shows, draw: () => notesBox(visit, state, notes) })
  }
  const none = visit.filter === 'open' ? 'Nothing left to look at.' : 'Nothing here.'
  return parts.length ? parts : [{ name: 'none', shows: none, draw: () => h('p.check-none', none) }]
}

/** Answers the function that brings the list up to date. A verdict among thousands lays out one group, not all. */
function partsIn(list: HTMLElement) {
  let drawn = new Map<string, { holder: HTMLElement; key: string }>()
  return (parts: Part[], common: unknown) => {
    const before = drawn
    drawn = new Map()
    for (const [name, { holder }] of before) if (!parts.some(part => part.name === name)) holder.remove()
    for (const [at, { name, shows, draw }] of parts.entries()) {
      const { holder = h('div'), key: oldKey } = before.get(name) ?? {}
      const key = JSON.stringify([shows, common])
      if (list.children[at] !== holder) list.insertBefore(holder, list.children[at] ?? null)
      if (key !== oldKey) QF.redraw(holder, draw)
      drawn.set(name, { holder, key })
    }
  }
}

/**
 * Every row has buttons of the same names, so the keyboard is led by row: it stays in its own, or goes on to the next
 * when that has left the list. Answers the function to call after the redraw.
 */
function keepPlace(list: HTMLElement, otherwise: () => HTMLElement | null) {
  const focused = document.activeElement
  if (!focused || !list.contains(focused)) return () => {}
  const rows = () => [...list.querySelectorAll<HTMLElement>('.finding')]
  const before = rows()
  const own = focused.closest<HTMLElement>('.finding')
  const at = own ? before.indexOf(own) : -1
  const nearest = own ? [...before.slice(at), ...before.slice(0, at).reverse()].map(row => row.dataset.finding) : []
  return () => {
    if (focused.isConnected) return
    const now = new Map(rows().map(row => [row.dataset.finding, [...row.querySelectorAll('button')]]))
    const buttons = nearest.map(id => now.get(id) ?? []).find(some => some[0]?.checkVisibility())
    const next = buttons?.find(button => button.textContent === focused.textContent) ?? buttons?.[0]
    if (next) next.focus({ preventScroll: true })
    else if (!list.contains(document.activeElement)) otherwise()?.focus({ preventScroll: true })
  }
}

/** `otherwise` takes the keyboard when no row is left for it. */
export function findingList(visit: Visit, otherwise: () => HTMLElement | null) {
  const element = h('div.check-list')
  const drawParts = partsIn(element)
  return {
    element,
    show(state: CheckState) {
      const goOn = keepPlace(element, otherwise)
      drawParts(partsOf(visit, state), [!!state.running, state.chapters.map(({ n, title }) => [n, title])])
      goOn()
    },
  }
}
