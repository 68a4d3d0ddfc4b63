import type { ViewScene, WindowScene } from '../protocol.ts'

/** A page's picture, on a canvas at its place in its window. */
export interface ViewBox {
  canvas: HTMLCanvasElement
  scene: ViewScene
  draw(picture: Blob): void
}

export interface WindowBox {
  element: HTMLElement
  content: HTMLElement
  title: HTMLElement
  scene: WindowScene
  views: Map<number, ViewBox>
  /** The person moves it: its place is theirs until they let go. */
  isHeld: boolean
}
