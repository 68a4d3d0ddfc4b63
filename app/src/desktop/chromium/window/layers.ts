import type { Rect } from '../../basic-types.ts'
import type { Page } from '../../page-types.ts'
import type { Surface } from '../surface.ts'
import type { DragArea, ViewScene } from './protocol.ts'
import type { Seat } from './seat.ts'

/** A page at its rectangle in a window. */
export interface Layer {
  readonly id: number
  readonly page: Page
  readonly surface: Surface
  rect: Rect
  visible: boolean
  background: string
  /** Passes the new size on to the page. */
  place(rect: Rect): void
  /** Sends the page's pictures to the person's browser, or stops. */
  stream(on: boolean): void
  /** The browser is ready for the next picture. */
  taken(): void
  /** The next person who looks gets a whole picture at once. */
  restart(): void
  /** After the screen's own number of dots changed. */
  resize(): void
  /** Waits for the first picture of a page that may still be hidden. */
  whenPainted(handler: () => void): void
  scene(focused: boolean): ViewScene
}

export const whole = (rect: Rect): Rect => ({
  x: Math.round(rect.x),
  y: Math.round(rect.y),
  width: Math.max(0, Math.round(rect.width)),
  height: Math.max(0, Math.round(rect.height)),
})

export function createLayer(page: Page, surface: Surface, seat: Seat, changed: () => void): Layer {
  let wanted = false
  let running = false
  let painted: (() => void) | null = null
  let dragAreas: DragArea[] = []
  let size = ''

  function run() {
    const on = wanted || painted !== null
    if (on === running) return
    running = on
    if (on) show()
    else surface.hide()
  }

  function show() {
    surface.show(frame => {
      const first = painted
      painted = null
      // It may well show the window: then this picture is the one to begin with.
      first?.()
      if (wanted) seat.frame(page.id, frame)
      else surface.taken()
      run()
    })
  }

  /** From the first picture on. */
  const again = () => (running ? show() : run())

  function resize() {
    const scale = seat.viewport()?.scale ?? 1
    const { width, height } = layer.rect
    const now = `${width} ${height} ${scale}`
    if (!width || !height || now === size) return
    size = now
    surface.resize({ width, height }, scale)
  }

  surface.onCursor(cursor => seat.send({ type: 'cursor', view: page.id, cursor }))
  surface.onCaret(rect => seat.send({ type: 'caret', view: page.id, rect }))
  surface.onDragAreas(areas => {
    dragAreas = areas
    changed()
  })

  const layer: Layer = {
    id: page.id,
    page,
    surface,
    rect: { x: 0, y: 0, width: 0, height: 0 },
    visible: true,
    background: 'transparent',
    place(rect) {
      layer.rect = whole(rect)
      resize()
      changed()
    },
    stream(on) {
      wanted = on
      run()
    },
    taken: surface.taken,
    restart() {
      resize()
      again()
    },
    resize,
    whenPainted(handler) {
      painted = handler
      again()
    },
    scene: focused => ({ id: page.id, rect: layer.rect, background: layer.background, focused, dragAreas }),
  }
  return layer
}
