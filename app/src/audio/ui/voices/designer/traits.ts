// "Pick how it sounds": buttons for what a description lacks, and the gender switch.

import { h } from '../../../../shell/kit/elements.ts'
import { redraw } from '../../../../shell/kit/redraw.ts'
import { segments } from '../../../../shell/kit/segments.ts'
import type { Gender } from '../../../studio/types.ts'
import { type PickedTraits, type Trait, type TraitButtons, traitSentence } from '../../../voice/trait-sentence.ts'
import { fold } from '../../kit/controls.ts'
import { capital } from '../voice-words.ts'

const KINDS: readonly Trait[] = ['pitch', 'texture', 'age', 'accent', 'pace', 'manner']

const GENDERS: readonly { id: Gender; label: string }[] = [
  { id: 'male', label: 'Man' },
  { id: 'female', label: 'Woman' },
  { id: 'neutral', label: 'Androgynous' },
]

export function traitPanel(buttons: TraitButtons, firstGender: Gender) {
  let gender = firstGender
  let picked: PickedTraits = {}
  let missing = new Set<Trait>()
  const rows = h('div.traits')
  const genderSwitch = h('div')
  const preview = h('small.dim.unless-empty', { role: 'status' })
  const element = fold('Pick how it sounds', [rows, preview])

  function toggle(kind: Trait, label: string) {
    picked[kind] = picked[kind] === label ? null : label
    if (picked[kind]) missing.delete(kind)
    draw()
  }

  function row(kind: Trait) {
    const chip = ([label]: readonly string[]) =>
      h(
        'button.chip',
        { type: 'button', 'aria-pressed': String(picked[kind] === label), onclick: () => toggle(kind, label) },
        label,
      )
    const lacks = missing.has(kind)
    return h(
      'div.trait',
      { role: 'group', 'aria-label': `${capital(kind)}${lacks ? ' (missing)' : ''}`, class: lacks && 'missing' },
      h('span', capital(kind)),
      h('div.line-up', buttons[kind]?.map(chip)),
    )
  }

  function setGender(chosen: Gender) {
    gender = chosen
    draw()
  }

  function draw() {
    const sentence = traitSentence(buttons, picked, gender)
    preview.textContent = sentence && `Adds: “${sentence}”`
    redraw(rows, () => KINDS.map(row))
    redraw(genderSwitch, () => segments('Gender', GENDERS, gender, setGender))
  }

  function mark(kinds: readonly Trait[]) {
    missing = new Set(kinds)
    draw()
  }

  draw()
  return {
    element,
    genderSwitch,
    gender: () => gender,
    /** Marks the kinds that are missing, and no others. */
    mark,
    open(kinds: readonly Trait[] = []) {
      element.open = true
      mark(kinds)
    },
    /** What is picked as a sentence; afterwards nothing is picked. */
    takeSentence() {
      const sentence = traitSentence(buttons, picked, gender)
      picked = {}
      draw()
      return sentence
    },
  }
}

export type TraitPanel = ReturnType<typeof traitPanel>
