import type { ViewScene, WindowScene } from '../protocol.ts'
import type { PageTree } from './tree/tree.ts'

/** A page at its place in its window: its picture on a canvas, or its frame. */
export interface ViewBox {
  element: HTMLCanvasElement | HTMLIFrameElement
  scene: ViewScene
  /** Only a canvas has these. */
  draw?(picture: Blob): void
  tree?: PageTree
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
