import { add, type Child, clear } from './elements.ts'

/** A press longer than this has ended somewhere unseen. */
const LONGEST_PRESS = 1000

let pressed: { button: Element; at: number } | null = null
const waiting = new Map<HTMLElement, () => Child>()

function drawWaiting() {
  for (const [root, draw] of [...waiting]) {
    waiting.delete(root)
    if (root.isConnected) redraw(root, draw)
  }
}

/** Once for each page, at its start. */
export function followPresses() {
  const begin = ({ button: which, target }: PointerEvent) => {
    const button = which === 0 && target instanceof Element ? target.closest('button') : null
    pressed = button && { button, at: performance.now() }
  }
  const end = () => {
    pressed = null
    // After the click that follows.
    if (waiting.size) setTimeout(drawWaiting)
  }
  window.addEventListener('pointerdown', begin, true)
  window.addEventListener('pointerup', end, true)
  window.addEventListener('pointercancel', end, true)
}

const isPressed = (root: HTMLElement) =>
  !!pressed && root.contains(pressed.button) && performance.now() - pressed.at < LONGEST_PRESS

const nameOf = (element: HTMLElement) => element.getAttribute('aria-label') ?? element.textContent

/**
 * Draws a region again. The keyboard stays where it was: on the control of the same name, or in the same place. While
 * one of its buttons is being pressed the region waits, since a button that is replaced under the finger never clicks.
 */
export function redraw(root: HTMLElement, draw: () => Child) {
  if (isPressed(root)) {
    waiting.set(root, draw)
    return
  }
  waiting.delete(root)
  const controls = () => [...root.querySelectorAll<HTMLElement>('button, input, textarea, select, [tabindex]')]
  const focused = root.contains(document.activeElement) ? (document.activeElement as HTMLElement) : null
  const at = focused ? controls().indexOf(focused) : -1
  const children = draw()
  add(clear(root), children)
  if (!focused || at < 0) return
  const now = controls()
  const name = nameOf(focused)
  const there = now[Math.min(at, now.length - 1)]
  const next = there && nameOf(there) === name ? there : (now.find(control => nameOf(control) === name) ?? there)
  next?.focus({ preventScroll: true })
}
