// A sheet over the whole view. It keeps the focus while it shows, and gives it back.

import { visible } from './kit.ts'

/** Puts the sheet at the end of the body. */
export function modal(sheet: HTMLElement) {
  let before: Element | null = null
  const stops = () => [...sheet.querySelectorAll<HTMLElement>('button:enabled, textarea')].filter(visible)

  sheet.addEventListener('keydown', event => {
    if (event.key !== 'Tab') return
    // The studio takes Tab for its balloons.
    event.stopPropagation()
    const order = event.shiftKey ? stops().reverse() : stops()
    if (event.target !== order.at(-1)) return
    event.preventDefault()
    order[0].focus()
  })
  document.body.append(sheet)

  return {
    isOpen: () => !sheet.hidden,
    show() {
      if (sheet.hidden) before = document.activeElement
      sheet.hidden = false
      stops()[0]?.focus()
    },
    hide() {
      if (sheet.hidden) return
      sheet.hidden = true
      if (before instanceof HTMLElement) before.focus({ preventScroll: true })
    },
  }
}

export type Modal = ReturnType<typeof modal>
