/*
 * Waits for the pointer to rest, then shows the `title` of the innermost element that has one in a
 * floating box. `over` remembers that element, `timer` the pending tip and `tip` the shown one;
 * `hide` ends both of the latter before anything new is planned.
 */
import { clamp } from '../../../common/values.ts'
import { floating } from './panel.ts'

const STYLE = '.panel { max-width: 320px; padding: 4px 8px; font-size: 12px; white-space: pre-wrap }'
const REST_MS = 600
const BELOW = 20

/** Shows what an element's title says once the pointer rests on it: the engine's own tip is a window nobody sees. */
export function showTitles() {
  let over: Element | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  let tip: HTMLElement | null = null

  const hide = () => {
    clearTimeout(timer)
    tip?.remove()
    tip = null
  }

  function show(element: Element, x: number, y: number) {
    const text = element.getAttribute('title')
    // The title is read only now, after the wait, so it may have been emptied or its element
    // removed meanwhile.
    if (!text?.trim() || !element.isConnected) return
    const { host, content } = floating(element, STYLE)
    content.textContent = text
    // Must be shown before it is measured: a hidden popover has no width or height.
    host.showPopover()
    host.style.pointerEvents = 'none'
    host.style.left = `${clamp(x, 0, innerWidth - host.offsetWidth - 4)}px`
    // In a window 800 high, a tip 30 high at y 780 would end at 830, so it goes above, at 746.
    const isLow = y + BELOW + host.offsetHeight > innerHeight
    host.style.top = `${isLow ? Math.max(0, y - host.offsetHeight - 4) : y + BELOW}px`
    tip = host
  }

  addEventListener(
    'mousemove',
    event => {
      const path = event.composedPath().filter(entry => entry instanceof Element)
      const found = path.find(element => element.hasAttribute('title')) ?? null
      // A shown tip stays put while the pointer moves within its element. Without one, each move
      // starts the wait again.
      if (tip && found === over) return
      hide()
      over = found
      if (found && !event.buttons) timer = setTimeout(show, REST_MS, found, event.clientX, event.clientY)
    },
    { capture: true, passive: true },
  )
  for (const name of ['mousedown', 'keydown', 'wheel', 'blur'])
    addEventListener(name, hide, { capture: true, passive: true })
  document.addEventListener('mouseleave', hide)
}
