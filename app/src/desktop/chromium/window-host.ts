import type { Rect } from '../basic-types.ts'
import type { Page, PageOptions, View, ViewOptions } from '../page-types.ts'
import type { Clipboard, Dialogs, Menus, Notices, Theme } from '../types.ts'
import type { Window, WindowOptions } from '../window-types.ts'
import type { Surface } from './surface.ts'

/** What the window half asks of the half that runs the pages. */
export interface WindowHost {
  /** Always the same surface for the same page. */
  surfaceOf(page: Page): Surface
  makePage(options: PageOptions): Page
  /** Ends a page; safe to call again. Its `destroyed` event follows. */
  closePage(page: Page): void
  userDataPath(): string
  /** Starts the order of quitting; it calls `close()` on every window of `all()`. */
  quit(): void
  emitWindowFocus(window: Window): void
  /** After the last window's `closed` event. */
  emitAllClosed(): void
  readonly theme: Theme
  /** What the person's own screen prefers, as the window's page sees it. */
  setSystemDark(dark: boolean): void
}

/** What the person's clipboard holds. */
export interface Clip {
  text: string
  html: string
  picture: Uint8Array | null
}

/** What the window half gives: `createWindows(host)` in `window/index.ts`. */
export interface Windows {
  createWindow(options: WindowOptions): Window
  createView(options: ViewOptions): View
  /** Every window that isn't destroyed, oldest first. */
  all(): Window[]
  /** The window that holds the page, as its own or in a view; null when none does. */
  windowOf(page: Page): Window | null
  /** Keys go to this page from now on; its window comes to the front. */
  focusPage(page: Page): void
  hasFocus(): boolean
  /** Null where the person's browser doesn't let it be read. */
  readClipboard(): Promise<Clip | null>
  readonly dialogs: Dialogs
  readonly menu: Menus
  readonly notices: Notices
  readonly clipboard: Clipboard
  readonly screen: { primary(): Rect; nearest(rect: Rect): Rect }
  /** Serves the window and answers its address, key included. */
  open(): Promise<string>
  /** Ends the server; the last step of a quit. */
  close(): Promise<void>
}
