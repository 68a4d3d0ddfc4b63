// "Hear these settings": a few sentences of the book, read with the values on screen.

import { h, icon } from '../../../../shell/kit/elements.ts'
import { takeTurns } from '../../../../shell/kit/turns.ts'
import type { PreviewSettings } from '../../../studio/types.ts'
import { A } from '../../kit/lib.ts'
import { playingWords } from './cast-words.ts'

const KEY = 'delivery'
const REMAKE_MS = 650

const USUAL_NOTE =
  'The narrator reads the start of a chapter with the pace and pauses above. Change a setting while it plays to hear it again.'

const LOOKS = {
  making: ['loader-circle', 'Making the sample…'],
  playing: ['pause', 'Stop'],
  resting: ['play', 'Hear these settings'],
}

function makingWords(speed: number | undefined, speedHeard: number | undefined) {
  if (speedHeard === undefined)
    return 'The first time, the narrator records a few sentences; after that a change is quick.'
  return speed === speedHeard
    ? USUAL_NOTE
    : 'A new voice speed records the sentences again; this takes a little longer.'
}

/** Call `changed` at every change of a value: a sample that plays is made again. */
export function hearSettings(pid: string, values: () => PreviewSettings) {
  const title = 'Hear a few sentences of this book read with these settings'
  const button = h('button.btn', { type: 'button', title, onclick: press })
  const hearNote = h('small.dim', { role: 'status' }, USUAL_NOTE)
  const makings = takeTurns()
  let making = false
  let speedHeard: number | undefined

  function paint() {
    const [sign, label] = LOOKS[making ? 'making' : A.playing(KEY) ? 'playing' : 'resting']
    if (button.textContent !== label) button.replaceChildren(icon(sign, making ? 'spin' : ''), h('span', label))
    if (!making && !A.playing(KEY)) hearNote.textContent = USUAL_NOTE
  }

  function show(isMaking: boolean, words = USUAL_NOTE) {
    making = isMaking
    hearNote.textContent = words
    paint()
  }

  async function make() {
    const current = makings.take()
    const wanted = () => current() && button.isConnected
    const settings = values()
    show(true, makingWords(settings.speed, speedHeard))
    const sample = await A.call('voice.previewDelivery', pid, settings).catch(error =>
      wanted() ? A.showFailure(error) : null,
    )
    if (!wanted()) return
    if (!sample) return show(false)
    speedHeard = settings.speed
    A.stop()
    A.play(sample.url, KEY)
    show(false, playingWords(sample))
  }

  function press() {
    if (making) {
      makings.end()
      show(false)
    } else if (A.playing(KEY)) A.stop()
    else make()
  }

  const stopHearing = A.onPlay(() => (button.isConnected ? paint() : stopHearing()))
  paint()
  return {
    row: h('div.hear-settings', button, hearNote),
    changed: A.debounce(() => button.isConnected && (making || A.playing(KEY)) && make(), REMAKE_MS),
  }
}
