import type { Rect } from '../../../basic-types.ts'
import type { Scene, ViewScene, WindowScene } from '../protocol.ts'
import type { ViewBox, WindowBox } from './boxes.ts'
import { byId, h, icon } from './dom.ts'
import { frameElement } from './frames.ts'
import type { Link } from './link.ts'
import { holdWindow } from './moving.ts'
import { painter } from './painter.ts'
import { createTree, type PageTree } from './tree/tree.ts'

export interface Target {
  view: ViewScene
  window: WindowScene
  element: ViewBox['element']
  box: WindowBox
  /** Of a page from outside. */
  tree: PageTree | null
}

export interface Windows {
  update(scene: Scene): void
  /** False when no window shows the page. */
  frame(view: number, picture: Blob): boolean
  cursor(view: number, cursor: string): void
  find(view: number): Target | null
  all(): Target[]
  /** The page from outside at a place of the screen. */
  at(element: EventTarget | null): Target | null
  /** The page that has the keys. */
  keys(): Target | null
  of(frame: HTMLIFrameElement): Target | null
}

const place = (element: HTMLElement, rect: Rect) =>
  Object.assign(element.style, {
    left: `${rect.x}px`,
    top: `${rect.y}px`,
    width: `${rect.width}px`,
    height: `${rect.height}px`,
  })

function viewBox(scene: ViewScene, link: Link): ViewBox {
  if (scene.frame) return { element: frameElement(scene.frame), scene }
  const canvas = h('canvas')
  const taken = () => link.send({ type: 'taken', view: scene.id })
  return { element: canvas, scene, draw: painter(canvas, taken), tree: createTree(scene, link) }
}

export function createWindows(link: Link): Windows {
  const desk = byId('desk')
  const boxes = new Map<number, WindowBox>()

  function windowBox(scene: WindowScene): WindowBox {
    const close = () => link.send({ type: 'close', window: scene.id })
    const title = h('span', { class: 'window-title' })
    const content = h('div', { class: 'content' })
    const closer = h('button', { class: 'window-close', title: 'Close', onclick: close }, icon('close', 16))
    closer.tabIndex = -1
    const bar = h('header', {}, title, closer)
    const element = h('section', { class: 'window', role: 'group' }, bar, content)
    const box: WindowBox = { element, content, title, scene, views: new Map(), isHeld: false }
    if (!scene.fills) holdWindow(box, bar, link)
    desk.append(element)
    return box
  }

  function updateWindow(box: WindowBox, scene: WindowScene, depth: number) {
    box.scene = scene
    const { element, content, title } = box
    const { outer } = scene
    element.className = `window${scene.fills ? ' fills' : ''}${scene.focused ? ' focused' : ''}`
    element.classList.toggle('bare', !scene.fills && scene.content.y === outer.y)
    element.classList.toggle('unseen', !scene.visible)
    element.classList.toggle('maximized', scene.maximized)
    element.setAttribute('aria-label', scene.title)
    element.style.zIndex = String(depth)
    if (!box.isHeld) place(element, outer)
    title.textContent = scene.title
    content.style.background = scene.background
    content.style.top = `${scene.content.y - outer.y}px`
    if (scene.buttons) {
      element.style.setProperty('--button-height', `${scene.buttons.height}px`)
      element.style.setProperty('--button-ink', scene.buttons.symbols)
      element.style.setProperty('--button-ground', scene.buttons.background)
    }
    updateViews(box, scene.views)
  }

  function updateViews(box: WindowBox, views: ViewScene[]) {
    for (const [id, { element, scene, tree }] of box.views) {
      // A new load gets a new frame: leading the old one there would add to the browser's history.
      if (views.some(view => view.id === id && view.frame?.path === scene.frame?.path)) continue
      element.remove()
      tree?.element.remove()
      box.views.delete(id)
    }
    views.forEach((scene, depth) => {
      const known = box.views.get(scene.id)
      if (!known && scene.frame?.isLeaving) return
      const view = known ?? viewBox(scene, link)
      const { element, tree } = view
      const parts = tree ? [element, tree.element] : [element]
      view.scene = scene
      for (const part of parts) {
        place(part, scene.rect)
        part.dataset.view = String(scene.id)
        part.style.zIndex = String(depth)
        part.classList.toggle('unseen', !scene.shown)
        part.inert = scene.covered
      }
      element.style.background = scene.background
      if (scene.frame) element.setAttribute('aria-label', scene.frame.title)
      if (known) return
      box.views.set(scene.id, view)
      box.content.append(...parts)
    })
  }

  function find(id: number): Target | null {
    for (const box of boxes.values()) {
      const view = box.views.get(id)
      if (view) return target(box, view)
    }
    return null
  }

  const target = (box: WindowBox, { scene, element, tree }: ViewBox): Target => ({
    view: scene,
    window: box.scene,
    element,
    box,
    tree: tree ?? null,
  })

  const viewOf = (id: number) => find(id)?.box.views.get(id)

  return {
    update({ windows }) {
      const ids = new Set(windows.map(window => window.id))
      for (const [id, { element }] of boxes) {
        if (ids.has(id)) continue
        element.remove()
        boxes.delete(id)
      }
      for (const other of desk.querySelectorAll('.scrim')) other.remove()
      windows.forEach((scene, depth) => {
        let box = boxes.get(scene.id)
        if (!box) {
          box = windowBox(scene)
          boxes.set(scene.id, box)
        }
        updateWindow(box, scene, depth * 2 + 1)
        box.element.inert = windows.some(other => other.visible && other.blocks === scene.id)
        const blocked = windows.find(window => window.id === scene.blocks)
        if (!blocked || !scene.visible) return
        const scrim = h('div', { class: 'scrim', style: { zIndex: String(depth * 2) } })
        place(scrim, blocked.outer)
        desk.append(scrim)
      })
    },
    frame(view, picture) {
      const box = viewOf(view)
      box?.draw?.(picture)
      return box !== undefined
    },
    cursor(view, cursor) {
      const box = viewOf(view)
      if (box) box.element.style.cursor = cursor
    },
    find,
    all: () => [...boxes.values()].flatMap(box => Array.from(box.views.values(), view => target(box, view))),
    at: element => (element instanceof HTMLCanvasElement ? find(Number(element.dataset.view)) : null),
    of: frame => find(Number(frame.dataset.view)),
    keys() {
      for (const box of boxes.values()) {
        const view =
          box.scene.focused && box.scene.visible && [...box.views.values()].find(other => other.scene.focused)
        if (view) return target(box, view)
      }
      return null
    },
  }
}
