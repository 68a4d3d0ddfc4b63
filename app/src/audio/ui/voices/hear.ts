// Buttons that play a voice: from a recording that is there, or from a sample that is spoken first.

import { type Attrs, btn, iconBtn } from '../../../shell/kit/elements.ts'
import { takeTurns } from '../../../shell/kit/turns.ts'
import type { SampleRequest } from '../../studio/types.ts'
import { working } from '../kit/controls.ts'
import { A } from '../kit/lib.ts'

export const playButton = (label: string, url: string, key = url, classes = 'sm') =>
  btn(classes, 'play', label, () => A.play(url, key), { 'data-playkey': key })

export function hearButton(
  title: string,
  key: string,
  press: (button: HTMLButtonElement) => unknown,
  more: Attrs = {},
) {
  const button: HTMLButtonElement = iconBtn('play', title, () => press(button), {
    'data-playkey': key,
    class: 'hear',
    ...more,
  })
  return button
}

const wishes = takeTurns()
// Whatever the person plays meanwhile is not talked over.
A.onPlay(key => key && wishes.end())

/** Plays under the key, or stops it. The button turns while the sample is spoken; once it has gone, nothing plays. */
export async function hearSample(button: HTMLButtonElement, key: string, request: Omit<SampleRequest, 'kind'>) {
  if (A.playing(key)) return A.stop()
  button.dataset.playkey = key
  A.paintPlay()
  const current = wishes.take()
  const sample = await working(button, () => A.try('voice.sample', { ...request, kind: 'solo' }))
  if (sample && current() && button.isConnected) A.play(sample.url, key)
}
