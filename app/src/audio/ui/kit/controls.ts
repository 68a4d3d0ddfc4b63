// What the audiobook page's screens are made of, beside the shell kit's `h`, `btn`, `iconBtn` and `icon`. Their looks,
// and the classes that need no builder (`column`, `stack`, `line-up`, `panel`, `rows`, `choices`, `dim`, `problem`),
// are in controls.css and the shell kit's rows.css.

import { messageOf } from '../../../common/errors.ts'
import { type Attrs, btn, type Child, h, icon } from '../../../shell/kit/elements.ts'
import { note } from '../../../shell/kit/rows.ts'

export { badge, bar, listBox, note, pick, row, setBar, type Tone, waiting } from '../../../shell/kit/rows.ts'

/** A failure's sentence, to stand where the thing would be; with `again`, also the button that runs it. */
export function failure(error: unknown, again?: () => unknown) {
  const action = again && btn('sm', 'refresh-cw', 'Try again', () => again(), { 'data-retry': true })
  const box = note('bad', messageOf(error), { action })
  box.setAttribute('role', 'alert')
  return box
}

let fields = 0

/** A control under its label. `control` may also hold the field, as `pick` does. */
export function field(label: string, control: HTMLElement, hint?: Child) {
  const input = control.querySelector<HTMLElement>('input, select, textarea') ?? control
  input.id ||= `field-${++fields}`
  if (hint) input.setAttribute('aria-describedby', `${input.id}-hint`)
  return h(
    'div.field',
    h('label', { for: input.id }, label),
    control,
    hint ? h('small.dim', { id: `${input.id}-hint` }, hint) : null,
  )
}

/** A box to tick or a radio button, with its words. */
export const tick = (input: HTMLInputElement, ...words: Child[]) => h('label.tick', input, h('span', words))

export const fold = (summary: Child, body: Child, attrs: Attrs = {}) =>
  h('details.fold', attrs, h('summary', icon('chevron-right', 'sm'), summary), h('div.fold-body', body))

export interface Choice {
  icon: string
  title: string
  line: string
}

/** A card to press, for a `div.choices`. One that stays chosen carries `aria-pressed`. */
export const choice = (card: Choice, onclick: (event: MouseEvent) => unknown, attrs: Attrs = {}) =>
  h(
    'button.choice',
    { type: 'button', onclick, ...attrs },
    icon(card.icon, 'lg'),
    h('b', card.title),
    ' ',
    h('small', card.line),
  )

export interface Tab<Key> {
  key: Key
  label: string
  icon?: string
}

/** Marks the chosen one of a row that `tabs` made. */
export function markTab(tabRow: HTMLElement, key: string) {
  for (const tab of tabRow.querySelectorAll<HTMLElement>('[role="tab"]'))
    tab.setAttribute('aria-selected', String(tab.dataset.tab === key))
}

export function tabs<Key extends string>(
  name: string,
  all: readonly Tab<Key>[],
  chosen: Key,
  show: (key: Key) => unknown,
) {
  const tab = ({ key, label, icon: iconName }: Tab<Key>) => {
    const onclick = () => {
      markTab(tabRow, key)
      show(key)
    }
    return h(
      'button.tab',
      { type: 'button', role: 'tab', 'data-tab': key, onclick },
      iconName ? icon(iconName, 'sm') : null,
      label,
    )
  }
  const tabRow: HTMLElement = h('div.tabs', { role: 'tablist', 'aria-label': name }, all.map(tab))
  markTab(tabRow, chosen)
  return tabRow
}

/** Numbered steps, each [title, line]. */
export const stepList = (steps: readonly (readonly [string, string])[]) =>
  h(
    'ol.step-list',
    steps.map(([title, line]) => h('li', h('b', title), h('span', line))),
  )

/**
 * While the work runs the button can't be pressed, keeps its width and turns an icon; with `label` it also says so.
 * Afterwards it is as before, and has the keyboard again unless that has moved on.
 */
export async function working<Made>(button: HTMLButtonElement, work: () => Promise<Made>, label?: string) {
  const before = [...button.childNodes]
  const hadFocus = document.activeElement === button
  const words = label ? [h('span', label)] : before.filter(node => !(node instanceof SVGElement))
  button.style.minWidth = `${button.getBoundingClientRect().width}px`
  button.toggleAttribute('data-busy', true)
  button.disabled = true
  button.replaceChildren(icon('loader-circle', 'spin'), ...words)
  try {
    return await work()
  } finally {
    button.replaceChildren(...before)
    button.style.minWidth = ''
    button.toggleAttribute('data-busy', false)
    button.disabled = false
    if (hadFocus && document.activeElement === document.body) button.focus({ preventScroll: true })
  }
}
