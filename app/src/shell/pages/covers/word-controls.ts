// What the panel of the chosen words is made of, in classic and in vector lettering alike.

import { QFCover } from '../../covers/classic/index.ts'
import { type Attrs, type Child, h, icon, iconBtn } from '../../kit/elements.ts'
import { chip, choiceList, group, row, swatch } from './controls.ts'
import { type Showcase, typefaceButton } from './typefaces.ts'

type Action = [label: string, run: () => void]

interface Head {
  back: Action
  hide: Action
  /** Only what the person added can be removed. */
  remove: (() => void) | false
}

/** The way back to the whole lettering, the name of the words, and what can be done with them as a whole. */
export const wordsHead = (name: string, { back: [label, onclick], hide, remove }: Head) => [
  h('button.cover-back', { type: 'button', onclick }, icon('arrow-left', 'sm'), label),
  h('div.cover-part-head', h('h2', name), iconBtn('eye-off', ...hide), remove && iconBtn('trash-2', 'Remove', remove)),
]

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

const WEIGHT_NAMES: Record<number, string | undefined> = {
  100: 'Thin',
  200: 'Extra light',
  300: 'Light',
  400: 'Regular',
  500: 'Medium',
  600: 'Semibold',
  700: 'Bold',
  800: 'Heavy',
  900: 'Black',
}

function weightList(family: string, weight: number, choose: (weight: number) => void) {
  const weights = QFCover.font(family)?.weights ?? []
  const entries = weights.map(each => [String(each), WEIGHT_NAMES[each] ?? String(each)] as const)
  const nearest = String(QFCover.weightFor(family, weight))
  return weights.length > 1 && choiceList('Weight', entries, nearest, value => choose(Number(value)))
}

interface Type {
  font: string
  weight: number
  upper: boolean
}

/** The typeface, and under it its weights and the `switches`. */
export const typefaceGroup = (
  { font, weight }: Type,
  showcase: Showcase,
  set: (change: Partial<Type>) => void,
  ...switches: Child[]
) =>
  group(
    'Typeface',
    typefaceButton('Typeface', font, showcase, font => set({ font })),
    row(
      weightList(font, weight, weight => set({ weight })),
      switches,
    ),
  )

export const capitalsSwitch = ({ upper }: Type, set: (change: Partial<Type>) => void, attrs?: Attrs) =>
  chip('AA', () => set({ upper: !upper }), { title: 'Capital letters', pressed: upper, ...attrs })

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

/** Each of the offered colours once, and the chooser for any other. */
export function colourRow(
  offered: string[],
  chosen: string,
  choose: (colour: string) => void,
  moved: (colour: string) => void,
) {
  const colours = new Set(offered.filter(Boolean).map(colour => colour.toLowerCase()))
  return row(
    [...colours].map(colour => swatch(colour, colour, colour === chosen.toLowerCase(), () => choose(colour))),
    colourField('Another colour', chosen, moved),
  )
}

export const asDegrees = (angle: number) => `${angle}°`

/** Sliders that need no name over them. */
export const sliderStack = (sliders: Child) => h('div.cover-group', sliders)
