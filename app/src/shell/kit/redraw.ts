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
    isByKeys = false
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
  window.addEventListener('click', dropSecondEnter, true)
  window.addEventListener('blur', ({ target }) => (isAway ||= target === window))
  const isBack = ({ target }: Event) => {
    isAway = false
    // Whoever is at something else awaits that from now on.
    if (!(target instanceof Node && awaited?.contains(target))) awaited = null
  }
  for (const type of ['focusin', 'pointerdown', 'keydown']) window.addEventListener(type, isBack, true)
}

const SECOND_ENTER_MS = 400
/** The control that a redraw last put in the place of another one, under the keyboard. */
let inherited = { name: '' as string | null, at: Number.NEGATIVE_INFINITY }
/** Whether the last press was one of a key. */
let isByKeys = false

/** Of two quick presses the second is meant for the button that is gone: "Stop", in its place, would end what it began. */
function dropSecondEnter(event: MouseEvent) {
  const { detail, isTrusted, target, timeStamp } = event
  if (!isTrusted || detail !== 0 || !(target instanceof HTMLElement) || target !== document.activeElement) return
  const wasByKeys = isByKeys
  isByKeys = true
  if (!wasByKeys || timeStamp - inherited.at > SECOND_ENTER_MS || nameOf(target) !== inherited.name) return
  event.stopImmediatePropagation()
  event.preventDefault()
}

const isPressed = (root: HTMLElement) =>
  !!pressed && root.contains(pressed.button) && performance.now() - pressed.at < LONGEST_PRESS

/** `data-stays` names what a control stays when its words change, as "Draw artwork" becomes "Stop". */
const nameOf = (element: HTMLElement) =>
  element.dataset.stays ?? element.getAttribute('aria-label') ?? element.textContent

/** What gets the focus once the page has the keys back: while another view has them, nothing here can take it. */
let awaited: HTMLElement | null = null
/** The page may have the keys back, but what it awaits gets them a moment later. */
let isAway = false

function focusedIn(root: HTMLElement) {
  const isHere = document.hasFocus() && !isAway
  const held = isHere || root.contains(document.activeElement) ? document.activeElement : awaited
  return held instanceof HTMLElement && root.contains(held) ? held : null
}

/** Of rows with the same button that of the row beside: the one in hand may have gone with its own. */
function nearest(controls: readonly HTMLElement[], at: number, name: string | null) {
  for (let step = 0; step < controls.length; step++)
    for (const control of [controls[at + step], controls[at - step]])
      if (control && nameOf(control) === name) return control
  return undefined
}

const CONTROLS = 'button, input, textarea, select, [tabindex]'

/**
 * Gives the keyboard back to what had it before something lay over the page: when the page was drawn again meanwhile, to
 * the control of the same name, else to the page.
 */
export function giveBack(before: unknown) {
  if (!(before instanceof HTMLElement)) return
  if (before.isConnected) return before.focus({ preventScroll: true })
  // Somebody may have given it a better place already.
  if (document.activeElement !== document.body) return
  const isSame = (control: HTMLElement) => control.checkVisibility() && nameOf(control) === nameOf(before)
  const now = [...document.querySelectorAll<HTMLElement>(CONTROLS)].find(isSame) ?? document.getElementById('page')
  now?.focus({ preventScroll: true })
}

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
  const controls = () => [...root.querySelectorAll<HTMLElement>(CONTROLS)]
  const focused = focusedIn(root)
  const at = focused ? controls().indexOf(focused) : -1
  const children = draw()
  add(clear(root), children)
  if (!focused || at < 0) return
  const now = controls()
  const place = Math.min(at, now.length - 1)
  const next = nearest(now, place, nameOf(focused)) ?? now[place]
  next?.focus({ preventScroll: true })
  awaited = next ?? null
  if (next && nameOf(next) !== nameOf(focused)) inherited = { name: nameOf(next), at: performance.now() }
}
