import type { Rect } from '../../../basic-types.ts'
import type { WindowBox } from './boxes.ts'
import { h } from './dom.ts'
import type { Link } from './link.ts'

const ENDINGS = ['pointerup', 'pointercancel'] as const
const EDGES = ['n', 'e', 's', 'w', 'ne', 'se', 'sw', 'nw']

/** The rectangle after its edges were pulled by so many pixels; no edges: the whole of it moves. */
export function pulled(
  from: Rect,
  edges: string,
  dx: number,
  dy: number,
  least: { width: number; height: number },
): Rect {
  if (!edges) return { ...from, x: from.x + dx, y: Math.max(0, from.y + dy) }
  const width = Math.max(least.width, from.width + (edges.includes('e') ? dx : edges.includes('w') ? -dx : 0))
  const height = Math.max(least.height, from.height + (edges.includes('s') ? dy : edges.includes('n') ? -dy : 0))
  return {
    x: edges.includes('w') ? from.x + from.width - width : from.x,
    y: edges.includes('n') ? from.y + from.height - height : from.y,
    width,
    height,
  }
}

/** Lets the person move a window by its title bar, and size it by its edges. */
export function holdWindow(box: WindowBox, bar: HTMLElement, link: Link) {
  const { element } = box
  const say = (outer: Rect, maximized: boolean) => link.send({ type: 'move', window: box.scene.id, outer, maximized })

  bar.addEventListener('dblclick', () => say(box.scene.outer, !box.scene.maximized))
  bar.addEventListener('pointerdown', event => {
    if (!(event.target as Element).closest('button')) pull(event, box, '', link)
  })
  for (const edges of EDGES) {
    const handle = h('div', { class: 'edge', data: { edges } })
    handle.addEventListener('pointerdown', event => pull(event, box, edges, link))
    element.append(handle)
  }
}

/** Follows the pointer until it is let go. */
function pull(start: MouseEvent, box: WindowBox, edges: string, link: Link) {
  if (start.button !== 0) return
  start.preventDefault()
  const { scene, element } = box
  link.choose(scene.id, null)
  if (scene.maximized) return
  const from = scene.outer
  const least = { width: scene.minWidth, height: scene.minHeight }
  const move = (event: PointerEvent) => {
    if (!event.buttons) return end()
    box.isHeld = true
    const outer = pulled(from, edges, event.clientX - start.clientX, event.clientY - start.clientY, least)
    Object.assign(element.style, {
      left: `${outer.x}px`,
      top: `${outer.y}px`,
      width: `${outer.width}px`,
      height: `${outer.height}px`,
    })
    link.send({ type: 'move', window: scene.id, outer, maximized: false })
  }
  const end = () => {
    box.isHeld = false
    window.removeEventListener('pointermove', move)
    for (const ending of ENDINGS) window.removeEventListener(ending, end)
  }
  window.addEventListener('pointermove', move)
  for (const ending of ENDINGS) window.addEventListener(ending, end)
}
