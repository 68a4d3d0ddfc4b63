import { h, icon } from './elements.ts'

export interface Segment<Id> {
  id: Id
  label: string
  hint?: string
  /** Shown in place of the label. */
  icon?: string
}

/** One of a few, in a sunken row. `choose` hears a press on any but the chosen one, and draws the row again. */
export const segments = <Id>(name: string, all: readonly Segment<Id>[], chosen: Id, choose: (id: Id) => void) =>
  h(
    'div.segments',
    { role: 'group', 'aria-label': name },
    all.map(segment =>
      h(
        'button',
        {
          type: 'button',
          title: segment.hint ?? (segment.icon && segment.label),
          'aria-label': segment.icon && segment.label,
          'aria-pressed': String(segment.id === chosen),
          onclick: () => segment.id !== chosen && choose(segment.id),
        },
        segment.icon ? icon(segment.icon, 'sm') : segment.label,
      ),
    ),
  )
