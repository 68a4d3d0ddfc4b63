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
  /** The path on disk of a file that was dropped or chosen; '' when it has none. */
  pathFor(file: File): string
}

declare global {
  /** Only in bridge scripts. */
  const desktop: BridgeHost
}
