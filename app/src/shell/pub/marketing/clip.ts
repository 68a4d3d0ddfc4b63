// "A clip of the audiobook", as sound or as a video.

import { canvasBytes } from '../../kit/canvas-bytes.ts'
import { h } from '../../kit/elements.ts'
import { listBox, note, pick, waiting } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import { QF_MOCKUPS } from '../../mockups/mockups.ts'
import type { Desk } from '../desk.ts'
import { busyButton } from '../kit/busy-button.ts'
import { group } from '../kit/fields.ts'
import { savedToast } from '../kit/files.ts'
import type { BookPictures } from './pictures.ts'

const LENGTHS = [
  ['30', '30 seconds'],
  ['45', '45 seconds'],
  ['60', 'A minute'],
  ['90', 'A minute and a half'],
] as const

export function clipGroup(desk: Desk, pictures: BookPictures) {
  const length = listBox(LENGTHS, { 'aria-label': 'How long the clip is', value: '45' })
  const making = waiting('Making the clip from the audiobook’s first recorded chapter…')
  const status = h('div.market-status', { 'aria-live': 'polite' })
  let underWay = 0

  async function make(ask: (secs: number) => Promise<Parameters<typeof savedToast>[0]>) {
    underWay++
    status.replaceChildren(making)
    const answer = await ask(Number(length.value) || 45).catch(() => null)
    if (!--underWay) making.remove()
    if (answer?.ok || answer?.cancelled) savedToast(answer)
    else status.append(note('warn', answer?.error || 'The clip couldn’t be made. Try again.'))
  }

  async function video(id: 'audiogram' | 'story') {
    const options = await pictures.options()
    if (!options.cover) return QF.toast('Make the cover first: the clip shows it.')
    const tall = id === 'story'
    const picture = await canvasBytes(
      QF_MOCKUPS.draw(h('canvas'), id, tall ? { ...options, line: '', foot: '' } : options),
    )
    if (!picture) return QF.toast('The picture couldn’t be drawn. Try again.')
    await make(secs => QF.call('pub.audiogram', desk.rec.id, { secs, picture, tall }))
  }

  return group(
    'A clip of the audiobook',
    'The opening of the first recorded chapter: as sound (for a store’s sample) and as a short video with the cover and a moving sound wave (for posts).',
    h(
      'div.pub-buttons.market-clip',
      pick(length),
      busyButton(null, 'video', 'Save the video', () => video('audiogram')),
      busyButton(null, 'video', 'Tall video', () => video('story')),
      busyButton(null, 'headphones', 'Sound only', () => make(secs => QF.call('pub.audioClip', desk.rec.id, { secs }))),
    ),
    status,
  )
}
