// What the meter and the list both need of the page.

import type { MemHelper } from './memory-state.ts'

declare global {
  /** Only in the Free up memory page. */
  const memHelper: MemHelper
}

const TOAST_MS = 5_000

export const at = (id: string) => document.getElementById(id)!

/** Only when it differs: a screen reader would read a live line out again. */
export function write(element: Element, text: string) {
  if (element.textContent !== text) element.textContent = text
}

let toastTimer = 0

/** Takes the place of the one that shows. */
export function toast(text: string) {
  const box = at('toast')
  box.hidden = false
  box.textContent = text
  clearTimeout(toastTimer)
  toastTimer = window.setTimeout(() => {
    box.hidden = true
  }, TOAST_MS)
}
