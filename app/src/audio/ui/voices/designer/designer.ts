// A new voice from words: three takes of a description, more takes from one of them, and one to keep.

import { btn, h } from '../../../../shell/kit/elements.ts'
import type { AudioAnswer } from '../../../host/table.ts'
import type { SavedVoice } from '../../../studio/types.ts'
import { failure, field, tick, waiting, working } from '../../kit/controls.ts'
import { A } from '../../kit/lib.ts'
import { onEnter } from '../../kit/windows.ts'
import { playButton } from '../hear.ts'
import { descriptionBox } from './description.ts'
import { parseChange, withChange, withGender } from './designer-words.ts'
import { ensureDesigner } from './download.ts'
import { traitPanel } from './traits.ts'

type Take = AudioAnswer<'voice.design'>[number]

export interface DesignerOptions {
  description?: string
  gender?: string
  name?: string
}

/** The take that a batch starts from. */
interface Origin {
  place: number
  take: Take
}

function takeCards(takes: readonly Take[], from: Origin | null, picked: (place: number) => void) {
  const card = ({ url }: Take, place: number) =>
    h(
      'div.take',
      { role: 'group', 'aria-label': `Take ${place + 1}` },
      playButton(`Take ${place + 1}`, url, `design${place}`, 'quiet'),
      tick(h('input', { type: 'radio', name: 'take', onchange: () => picked(place) }), 'Keep'),
    )
  return h(
    'div.stack.close',
    h('div.takes', from && playButton('Before', from.take.url, 'designBefore', 'quiet'), takes.map(card)),
    from &&
      h(
        'small.dim',
        `Take 1 starts from take ${from.place + 1}; takes 2 and 3 are fresh. “Before” plays take ${from.place + 1} as it was.`,
      ),
  )
}

function workshop(
  options: DesignerOptions,
  help: AudioAnswer<'voice.briefCheck'> | null,
  kept: (voice: SavedVoice) => void,
) {
  const { gender } = options
  const traits = traitPanel(help?.buttons ?? {}, gender === 'male' || gender === 'female' ? gender : 'neutral')
  const description = descriptionBox(options.description ?? '', traits, help?.ai ? { label: help.aiLabel } : null)
  const make = btn('primary', 'wand-sparkles', 'Make three takes', () => oneBatch(make, makeFresh))
  const takesArea = h('div.unless-empty')
  const change = h('input', {
    type: 'text',
    'aria-label': 'What should change?',
    placeholder: 'What should change? e.g. like take 2 but deeper and slower',
  })
  const again = btn('', 'refresh-cw', 'Try again', () => oneBatch(again, makeChanged))
  const refineRow = h(
    'div.stack.close',
    { hidden: true },
    h('div.with-button', change, again),
    h('small.dim', 'Pick a take with Keep, or name one (“take 2 but older”), and the next three start from it.'),
  )
  const name = h('input', { type: 'text', placeholder: 'e.g. Captain Rourke', value: options.name, maxlength: 60 })
  const keep = btn('primary', 'check', 'Keep this voice', keepVoice)
  const nameRow = h('div.with-button', { hidden: true }, field('Name', name), keep)
  let takes: readonly Take[] = []
  let picked = -1

  function pickTake(place: number) {
    picked = place
    nameRow.hidden = place < 0
    // The way on is to keep it now.
    make.classList.toggle('primary', place < 0)
    nameRow.scrollIntoView({ block: 'nearest' })
  }

  async function oneBatch(pressed: HTMLButtonElement, work: () => Promise<void>) {
    const other = pressed === make ? again : make
    other.disabled = true
    await working(pressed, work)
    other.disabled = false
  }

  async function makeTakes(text: string, from: Origin | null) {
    traits.mark([])
    takesArea.replaceChildren(waiting('Making three takes (the first can take a minute while the designer loads)…'))
    takesArea.scrollIntoView({ block: 'nearest' })
    const seed = from?.take.seed
    try {
      takes = await A.call('voice.design', {
        description: withGender(text, traits.gender()),
        count: 3,
        ...(seed && { seed }),
      })
    } catch (error) {
      return takesArea.replaceChildren(failure(error))
    }
    if (!takesArea.isConnected) return
    // The new takes have the keys of the old ones.
    A.stop()
    takesArea.replaceChildren(takeCards(takes, from, pickTake))
    pickTake(-1)
    refineRow.hidden = false
    refineRow.scrollIntoView({ block: 'nearest' })
  }

  async function makeFresh() {
    const text = await description.approved()
    if (text && takesArea.isConnected) await makeTakes(text, null)
  }

  async function makeChanged() {
    const request = parseChange(change.value)
    const place = takes[request.base] ? request.base : picked
    if (!request.change && place < 0) return
    description.box.value = withChange(description.text(), request.change)
    change.value = ''
    await makeTakes(description.text(), place < 0 ? null : { place, take: takes[place] })
  }

  async function keepVoice() {
    const { file, seed, text: sampleText } = takes[picked]
    const [label, text] = [name.value.trim() || 'My voice', description.text()]
    const card = { file, label, gender: traits.gender(), description: text, design: { description: text, seed } }
    const voice = await working(keep, () => A.try('voice.save', { ...card, sampleText }))
    if (!voice) return
    A.toast(`${label} is saved in My voices.`, 'good')
    kept(voice)
  }

  onEnter(change, () => again.click())
  onEnter(name, () => keep.click())
  return [
    h(
      'p.dim',
      'Describe how the voice sounds: age, accent, pitch, texture, pace and manner. The designer makes a new voice from your words; it can’t look up a person or open a link. Qwen3-TTS makes three takes; keep the one you like, or say what to change.',
    ),
    description.element,
    traits.element,
    h('div.line-up', traits.genderSwitch, h('span.space'), make),
    takesArea,
    refineRow,
    nameRow,
  ]
}

/** The voice that was kept; null when the window was closed; nothing when it did not open. */
export async function designer(options: DesignerOptions = {}) {
  const place = document.getElementById('page')
  if (!(await ensureDesigner())) return undefined
  const help = await A.call('voice.briefCheck', '').catch(() => null)
  // The download may have taken an hour.
  if (!place?.isConnected) return undefined
  const voice = await A.modal<SavedVoice>({
    title: 'Design a voice',
    class: 'voice-designer',
    sticky: true,
    onMount(root, close) {
      root.querySelector('.modal-body')!.append(...workshop(options, help, close))
    },
  })
  A.stop()
  return voice
}
