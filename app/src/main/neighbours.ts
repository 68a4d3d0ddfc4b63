// What the window, the studio views and the site's channels ask of features that may not be in the build. Each is read
// when it is used, and only when it is there.

import type { Page } from '../desktop/types.ts'
import type { Context } from './context.ts'

interface Neighbours {
  /** False while a quit would cut something off. */
  mayQuit?(): boolean
  /** Asks the person; true when they choose to quit. */
  askQuit?(): Promise<boolean>
  relay?: { poke?(): void; stopCurrent?(): void } | null
  localAi?: { activeSummary?(): unknown } | null
  openMemory?(options: { steal: boolean }): unknown
  manga?: {
    openFile?(path: string): unknown
    start?(page: Page, what: { idea: string; format: string; title: string }): unknown
  }
  audio?: { start?(what: unknown): unknown }
}

export const neighbours = (ctx: Context) => ctx as Context & Neighbours
