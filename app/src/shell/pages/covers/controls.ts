// The small pieces that the cover screens' panels are made of.

import { QFCover } from '../../covers/classic/index.ts'
import { type Attrs, btn, type Child, h, icon } from '../../kit/elements.ts'
import { menu } from '../../kit/overlays.ts'
import { listBox, pick } from '../../kit/rows.ts'
import { asPercent, type SliderRange } from '../../kit/slider.ts'

/** Controls under one name; `aside` follows the name in quiet words. */
export const group = (name: string | [name: string, aside: string], ...controls: Child[]) => {
  const [label, aside] = typeof name === 'string' ? [name] : name
  return h(
    'div.cover-group',
    { role: 'group', 'aria-label': label },
    h('div.cover-label', label, aside && h('span', aside)),
    controls,
  )
}

/** Side by side, and on to the next line. */
export const row = (...controls: Child[]) => h('div.cover-row', controls)

export const tip = (iconName: string, ...words: Child[]) => h('p.cover-tip', icon(iconName, 'sm'), h('span', words))

export const link = (words: Child, onclick: () => void, attrs: Attrs = {}) =>
  h('button.link', { type: 'button', onclick, ...attrs }, words)

interface ChipOptions extends Attrs {
  icon?: string
  /** Left out: it is no switch. */
  pressed?: boolean
}

export const chip = (label: string, onclick: () => void, { icon: iconName, pressed, ...attrs }: ChipOptions = {}) =>
  h(
    'button.chip',
    { type: 'button', onclick, 'aria-pressed': pressed === undefined ? null : String(pressed), ...attrs },
    iconName && icon(iconName, 'sm'),
    h('span', label),
  )

/** A named list box, ready to show; `entries` are [value, label]. */
export function choiceList(
  name: string,
  entries: readonly (readonly [string, string])[],
  value: string,
  choose: (value: string) => void,
  attrs: Attrs = {},
) {
  const list = listBox(entries, { 'aria-label': name, value, ...attrs })
  list.addEventListener('change', () => choose(list.value))
  return Object.assign(pick(list), { list })
}

export const genreList = (value: string, choose: (genre: string) => void, attrs?: Attrs) =>
  choiceList(
    'Genre',
    QFCover.GENRES.map(({ id, name }) => [id, name]),
    value,
    choose,
    attrs,
  )

/** `paint` is any CSS background. */
export const swatch = (name: string, paint: string, pressed: boolean, onclick: () => void) =>
  h('button.cover-swatch', {
    type: 'button',
    title: name,
    'aria-label': name,
    'aria-pressed': String(pressed),
    style: { background: paint },
    onclick,
  })

export const SHADING: SliderRange = { min: 0, max: 0.9, step: 0.01, says: asPercent }

/** Offers some usual words, which are set in capitals, and the person's own. */
export function addButton(label: string, usual: string[], add: (text: string, upper: boolean) => void) {
  const offer = () =>
    menu(button, [
      ...usual.map(text => ({ label: text, run: () => add(text, true) })),
      { label: 'Your own words…', run: () => add('Your words', false) },
    ])
  const button: HTMLElement = btn('', 'plus', label, offer, { 'aria-haspopup': 'menu' })
  return button
}
