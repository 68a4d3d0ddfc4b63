// Lists to read, to unfold and to tick off.

import { type Child, h, icon } from '../../kit/elements.ts'

export const bullets = (items: readonly Child[], classes = '') =>
  h(
    'ul.pub-bullets',
    { class: classes },
    items.map(item => h('li', item)),
  )

export const foldOut = (title: string, ...children: Child[]) =>
  h('details.pub-fold-out', h('summary', icon('chevron-right', 'sm'), title), h('div.pub-folded', children))

export function tickLine(text: string, ticked: boolean, onchange: (ticked: boolean) => unknown) {
  const box = h('input', { type: 'checkbox', checked: ticked, onchange: () => onchange(box.checked) })
  return h('label.tick.pub-tick-line', box, h('span', text))
}

/** The ticks with one given or taken back. */
export function withTick(ticks: Record<string, true>, key: string, ticked: boolean): Record<string, true> {
  const { [key]: _, ...others } = ticks
  return ticked ? { ...others, [key]: true } : others
}
