import type { Rect } from '../../../basic-types.ts'
import type { Scene, ViewScene, WindowScene } from '../protocol.ts'
import type { ViewBox, WindowBox } from './boxes.ts'
import { byId, h, icon } from './dom.ts'
import type { Link } from './link.ts'
import { holdWindow } from './moving.ts'
import { painter } from './painter.ts'

export interface Target {
  view: ViewScene
  window: WindowScene
  canvas: HTMLCanvasElement
  box: WindowBox
}

export interface Windows {
  update(scene: Scene): void
  /** False when no window shows the page. */
  frame(view: number, picture: Blob): boolean
  cursor(view: number, cursor: string): void
  find(view: number): Target | null
  /** The page at a place of the screen. */
  at(element: EventTarget | null): Target | null
  /** The page that has the keys. */
  keys(): Target | null
}

const place = (element: HTMLElement, rect: Rect) =>
  Object.assign(element.style, {
    left: `${rect.x}px`,
    top: `${rect.y}px`,
    width: `${rect.width}px`,
    height: `${rect.height}px`,
  })

function viewBox(scene: ViewScene, link: Link): ViewBox {
  const canvas = h('canvas', { data: { view: String(scene.id) } })
  const taken = () => link.send({ type: 'taken', view: scene.id })
  return { canvas, scene, draw: painter(canvas, taken) }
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
    const ids = new Set(views.map(view => view.id))
    for (const [id, { canvas }] of box.views) {
      if (ids.has(id)) continue
      canvas.remove()
      box.views.delete(id)
    }
    views.forEach((scene, depth) => {
      let view = box.views.get(scene.id)
      if (!view) {
        view = viewBox(scene, link)
        box.views.set(scene.id, view)
        box.content.append(view.canvas)
      }
      view.scene = scene
      place(view.canvas, scene.rect)
      view.canvas.style.zIndex = String(depth)
      view.canvas.style.background = scene.background
    })
  }

  function find(id: number): Target | null {
    for (const box of boxes.values()) {
      const view = box.views.get(id)
      if (view) return target(box, view)
    }
    return null
  }

  const target = (box: WindowBox, { scene, canvas }: ViewBox): Target => ({
    view: scene,
    window: box.scene,
    canvas,
    box,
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
        const blocked = windows.find(window => window.id === scene.blocks)
        if (!blocked) return
        const scrim = h('div', { class: 'scrim', style: { zIndex: String(depth * 2) } })
        place(scrim, blocked.outer)
        desk.append(scrim)
      })
    },
    frame(view, picture) {
      const box = viewOf(view)
      box?.draw(picture)
      return box !== undefined
    },
    cursor(view, cursor) {
      const box = viewOf(view)
      if (box) box.canvas.style.cursor = cursor
    },
    find,
    at: element => (element instanceof HTMLCanvasElement ? find(Number(element.dataset.view)) : null),
    keys() {
      for (const box of boxes.values()) {
        const view = box.scene.focused && [...box.views.values()].find(other => other.scene.focused)
        if (view) return target(box, view)
      }
      return null
    },
  }
}
