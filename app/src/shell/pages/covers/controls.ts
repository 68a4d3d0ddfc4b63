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

/** From one part's panel back to the whole. */
export const backLink = (words: string, onclick: () => void) =>
  h('button.cover-back', { type: 'button', onclick }, icon('arrow-left', 'sm'), words)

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

/** `names`: by weight; any other is shown as its number. */
export const weightList = (
  family: string,
  weight: number,
  names: Record<number, string | undefined>,
  choose: (weight: number) => void,
) => {
  const weights = QFCover.font(family)?.weights ?? []
  const entries = weights.map(each => [String(each), names[each] ?? String(each)] as const)
  const nearest = String(QFCover.weightFor(family, weight))
  return weights.length > 1 && choiceList('Weight', entries, nearest, value => choose(Number(value)))
}

export const WEIGHT_NAMES = {
  300: 'Light',
  400: 'Regular',
  500: 'Medium',
  600: 'Semibold',
  700: 'Bold',
  800: 'Heavy',
  900: 'Black',
}

export function wordsField(name: string, value: string, typed: (words: string) => void, attrs: Attrs) {
  const input: HTMLInputElement = h('input', {
    type: 'text',
    'aria-label': name,
    value,
    oninput: () => typed(input.value),
    ...attrs,
  })
  return h('label.cover-group', h('span.cover-label', name), input)
}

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

/** Each colour once. */
export const colourSwatches = (colours: string[], chosen: string, choose: (colour: string) => void) =>
  [...new Set(colours.filter(Boolean).map(colour => colour.toLowerCase()))].map(colour =>
    swatch(colour, colour, colour === chosen.toLowerCase(), () => choose(colour)),
  )

/** Opens the system's colour chooser; `moved` hears every movement in it. */
export function colourField(name: string, colour: string, moved: (colour: string) => void) {
  const value = /^#[0-9a-f]{6}$/i.test(colour) ? colour : '#ffffff'
  const input: HTMLInputElement = h('input', {
    type: 'color',
    'aria-label': name,
    value,
    oninput: () => moved(input.value),
  })
  return Object.assign(h('label.cover-colour', { title: name }, icon('palette', 'sm'), input), { input })
}

export const SHADING: SliderRange = { min: 0, max: 0.9, step: 0.01, says: asPercent }

export const asDegrees = (angle: number) => `${angle}°`

/** Sliders that need no name over them. */
export const sliderStack = (sliders: Child) => h('div.cover-group', sliders)

/** The name of the chosen words, and what can be done with them as a whole. */
export const partHead = (name: string, ...buttons: Child[]) => h('div.cover-part-head', h('h2', name), buttons)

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
