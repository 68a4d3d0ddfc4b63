// What the scene's script gives the script that starts and ends it. They are two files, as the site serves them.

export type Medium = 'manga' | 'comic' | 'webtoon'
export type Kind = 'art' | 'text' | 'export'

export interface SceneOptions {
  /** Anything unknown is 'comic'. */
  mode?: string
  /** Anything unknown is 'art'. */
  kind?: string
  message?: string
}

export interface Scene {
  el: HTMLElement
  setMessage(text?: string): void
  /** Another medium or kind starts the loop from its top. */
  setMode(mode: string): void
  setKind(kind: string): void
  destroy(): void
}

/** The class of a scene's outermost element. The frame's style sheet knows it too. */
export const SCENE = 'xt-gen'

declare global {
  /** `host` is an element that the page positions. */
  var XTGenOverlay: { mount(host: HTMLElement, opts?: SceneOptions): Scene } | undefined
}
