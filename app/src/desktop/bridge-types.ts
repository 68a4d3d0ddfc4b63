import type { Off } from './basic-types.ts'

/**
 * What a bridge script finds as the global `desktop`, in its own world only. The page sees nothing but what
 * the bridge exposes.
 */
export interface BridgeHost {
  readonly platform: 'darwin' | 'win32' | 'linux'
  readonly args: readonly string[]
  /** What the view's `atStart` answered for this document. */
  readonly start: Readonly<Record<string, unknown>>
  /**
   * Gives the page an object of constants and functions, nested as it likes. Values are copied. What a function
   * answers arrives as it is, at once: a promise as a promise, a function as a function. Callbacks, files and
   * byte arrays cross; an error that a callback throws stays in the page. The page can't alter the object. Run
   * before the page's own scripts.
   */
  expose(name: string, members: Record<string, unknown>): void
  /** Rejects with exactly the handler's message. */
  request(channel: string, ...args: unknown[]): Promise<unknown>
  send(channel: string, ...args: unknown[]): void
  on(channel: string, handler: (...args: unknown[]) => void): Off
  /** The path on disk of a file that was dropped, in a page from outside also of a chosen one; '' when it has none. */
  pathFor(file: File): string
}

/**
 * What the desktop itself gives each of the suite's own pages, as the global `ownPage`, beside whatever its bridge
 * exposes. Pages use it through `shell/kit/own-page.ts`.
 */
export interface OwnPage {
  /**
   * Turns an address of a declared scheme (`qf-media:`, `xa-media:`) into one that this page alone can load, with byte
   * ranges; any other address comes back as it is. It holds for this document only: never store it or send it back.
   */
  mediaAddress(address: string): string
  /**
   * The page may be about to go: a reload, a newer window, its own window closing, or a quit, before `before-quit`.
   * The desktop waits a moment for a promise that the handler answers. When the person closes the browser's tab, only
   * requests that the handler makes at once get through. It may come again, since a quit can be called off.
   */
  onClosing(handler: () => unknown): Off
}

declare global {
  /** Only in bridge scripts. */
  const desktop: BridgeHost
  /** Only in the suite's own pages. */
  var ownPage: OwnPage | undefined
}
