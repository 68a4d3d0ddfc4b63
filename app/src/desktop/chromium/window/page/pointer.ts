import { byId } from './dom.ts'
import { giveKeys, hasKeys } from './focus.ts'
import type { Link } from './link.ts'
import type { Target, Windows } from './windows.ts'

const LINE = 40
/** How far a finger may stray and still tap. */
const TAP = 10

export const modifiersOf = (event: MouseEvent | KeyboardEvent) =>
  (event.altKey ? 1 : 0) + (event.ctrlKey ? 2 : 0) + (event.metaKey ? 4 : 0) + (event.shiftKey ? 8 : 0)

export function placeIn({ element }: Target, event: { clientX: number; clientY: number }) {
  const { left, top } = element.getBoundingClientRect()
  return { x: event.clientX - left, y: event.clientY - top }
}

/** Mouse, wheel and finger, passed on to the page under them. */
export function followPointer(windows: Windows, link: Link) {
  const desk = byId('desk')
  /** Where a button went down: that page hears of the pointer until the last one is up. */
  let held: number | null = null
  let over: number | null = null
  let finger: { x: number; y: number; isPan: boolean } | null = null

  function enter(view: number | null) {
    if (over !== null && over !== view && windows.find(over))
      link.send({ type: 'input', view: over, input: { type: 'leave' } })
    over = view
  }

  function mouse(action: 'move' | 'down' | 'up', event: MouseEvent) {
    const target = held === null ? windows.at(event.target) : windows.find(held)
    if (held === null) enter(target?.view.id ?? null)
    if (!target) return
    const { button, buttons, detail } = event
    const modifiers = modifiersOf(event)
    const at = placeIn(target, event)
    const clicks = action === 'move' ? 0 : Math.max(1, detail)
    const input = {
      type: 'mouse',
      action,
      ...at,
      button: action === 'move' ? 0 : button,
      buttons,
      clicks,
      modifiers,
    } as const
    link.send({ type: 'input', view: target.view.id, input })
  }

  // Frames would keep the pointer to themselves while it is dragged across them.
  desk.addEventListener('pointerdown', () => desk.classList.add('dragging'))
  for (const name of ['pointerup', 'pointercancel', 'pointermove'] as const)
    window.addEventListener(name, ({ buttons }) => buttons || desk.classList.remove('dragging'))

  desk.addEventListener('mousedown', event => {
    const target = windows.at(event.target)
    // The keys stay with the field that listens to them.
    event.preventDefault()
    if (!target) return
    // Pressed just now, another page has them though the suite has not yet said so.
    const isElsewhere = document.activeElement instanceof HTMLIFrameElement || !hasKeys(target.element)
    giveKeys(target.element)
    if (isElsewhere || !target.window.focused || !target.view.focused) link.choose(target.window.id, target.view.id)
    held = target.view.id
    mouse('down', event)
  })
  window.addEventListener('mousemove', event => {
    if (held !== null && !event.buttons) held = null
    mouse('move', event)
  })
  window.addEventListener('mouseup', event => {
    // The side buttons would leave the window's page.
    if (event.button > 2) event.preventDefault()
    if (held === null) return
    mouse('up', event)
    if (!event.buttons) held = null
  })
  document.documentElement.addEventListener('mouseleave', () => held === null && enter(null))
  desk.addEventListener('contextmenu', event => event.preventDefault())

  desk.addEventListener(
    'wheel',
    event => {
      event.preventDefault()
      const target = windows.at(event.target)
      if (!target) return
      const unit = event.deltaMode === 0 ? 1 : event.deltaMode === 1 ? LINE : target.view.rect.height
      const [deltaX, deltaY] = [event.deltaX * unit, event.deltaY * unit]
      const input = { type: 'wheel', ...placeIn(target, event), deltaX, deltaY, modifiers: modifiersOf(event) } as const
      link.send({ type: 'input', view: target.view.id, input })
    },
    { passive: false },
  )

  // A tap comes as a click by itself; a finger that moves scrolls.
  desk.addEventListener('touchstart', ({ touches }) => {
    finger = touches.length === 1 ? { x: touches[0].clientX, y: touches[0].clientY, isPan: false } : null
  })
  desk.addEventListener(
    'touchmove',
    event => {
      const target = windows.at(event.target)
      const [touch] = event.touches
      if (!finger || !target) return
      const deltaX = finger.x - touch.clientX
      const deltaY = finger.y - touch.clientY
      if (!finger.isPan && Math.hypot(deltaX, deltaY) < TAP) return
      event.preventDefault()
      finger = { x: touch.clientX, y: touch.clientY, isPan: true }
      const input = { type: 'wheel', ...placeIn(target, touch), deltaX, deltaY, modifiers: 0 } as const
      link.send({ type: 'input', view: target.view.id, input })
    },
    { passive: false },
  )
}
