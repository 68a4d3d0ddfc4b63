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
   * Gives the page an object of constants and functions, nested as it likes. Values are copied. Functions
   * answer promises; callbacks and byte arrays cross, and a function may answer another function. The page
   * can't alter the object. Run once, before the page's own scripts.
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
