import { h, icon } from '../../../shell/kit/elements.ts'

const ICONS = { paused: 'play-solid', playing: 'pause-solid', loading: 'loader-circle' }

export type PlayLook = keyof typeof ICONS

/** The round button of a play bar. It is never replaced, so it keeps the keyboard. */
export function playButton(pressed: () => unknown) {
  const element = h('button.play-main', { type: 'button' })
  element.addEventListener('click', () => element.ariaDisabled !== 'true' && pressed())
  return {
    element,
    show(look: PlayLook, title: string, enabled: boolean) {
      element.title = title
      element.ariaLabel = look === 'playing' ? 'Pause' : 'Play'
      element.ariaDisabled = String(!enabled)
      if (element.dataset.look === look) return
      element.dataset.look = look
      element.replaceChildren(icon(ICONS[look], look === 'loading' ? 'spin' : ''))
    },
  }
}
