// The rail of a desk: the title, and a button for each section with its mark.

import { btn, h, icon } from '../../kit/elements.ts'
import { type Desk, ORDER, pubSections, type Section } from '../../pub/desk.ts'
import { leaveForList } from '../../pub/kit/leave.ts'

/** One section's fault leaves the rail working. */
function orElse<Value>(ask: () => Value | undefined, otherwise: Value) {
  try {
    return ask() ?? otherwise
  } catch {
    return otherwise
  }
}

export const shownSections = (desk: Desk) =>
  ORDER.flatMap(id => {
    const section = pubSections[id]
    return section && orElse(() => section.needs?.(desk), true) ? [{ id, section }] : []
  })

function sectionButton(desk: Desk, id: string, section: Section) {
  const isShown = desk.section === id
  const state = orElse(() => section.state?.(desk), '')
  const missing = state === 'todo' ? orElse(() => section.missing?.(desk), '') : ''
  const said = state === 'todo' ? missing || 'Something is still to do' : state === 'done' && 'Done'
  return h(
    'button.pub-section',
    {
      type: 'button',
      'aria-label': section.name,
      'aria-description': said,
      'aria-current': isShown && 'page',
      title: missing || null,
      onclick: () => desk.go(id),
    },
    icon(isShown ? `${section.icon}:fill` : section.icon),
    h('span', section.name),
    state === 'done' && icon('check', 'sm done'),
    state === 'todo' && h('i.pub-dot'),
  )
}

export const allTitles = (classes: string | null) => btn(classes, 'arrow-left', 'All titles', leaveForList)

export function railOf(desk: Desk) {
  const { title, author } = desk.rec
  return [
    allTitles('sm quiet'),
    h(
      'div.pub-rail-title',
      desk.thumb(),
      h('div', h('b', title || 'Untitled'), h('small.pub-note', author || 'No author yet')),
    ),
    shownSections(desk).map(({ id, section }) => sectionButton(desk, id, section)),
    desk.saved,
  ]
}
