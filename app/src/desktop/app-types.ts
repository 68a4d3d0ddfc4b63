import type { Cancellable, Emitter } from './basic-types.ts'
import type { Page, Partition } from './page-types.ts'
import type { Window } from './window-types.ts'

export type PlaceName = 'userData' | 'appData' | 'documents' | 'music' | 'downloads' | 'home' | 'temp' | 'logs'

export interface AppEvents extends Record<string, unknown[]> {
  /** macOS; may come before the app is ready. Called off: the suite takes care of it. */
  'open-file': [event: Cancellable, path: string]
  'open-url': [event: Cancellable, address: string]
  /** Another start of the suite that ended at once; `cwd` is its working folder. */
  'second-instance': [start: { argv: string[]; cwd: string }]
  activate: []
  'window-all-closed': []
  /** Called off, the suite stays. Raised anew by every `quit()`. */
  'before-quit': [event: Cancellable]
  /** After the windows closed. Called off, the process lives until `quit()` is called again. */
  'will-quit': [event: Cancellable]
  'partition-created': [partition: Partition]
  'page-created': [page: Page]
  /** Any window gains the focus. */
  'window-focus': [window: Window]
}

/**
 * One quit: `before-quit`, the windows' `close`, `will-quit`, the end. Each step can call it off, and
 * `quit()` then begins from the first step again. Before the first, the pages have a moment to save.
 */
export interface App extends Emitter<AppEvents> {
  /** Set before any place is asked for: it names the user-data folder. */
  setName(name: string): void
  readonly isPackaged: boolean
  readonly version: string
  /** The record that the package was built with, such as `qfUpdateMode`. */
  readonly packageRecord: Readonly<Record<string, unknown>>
  readonly platform: 'darwin' | 'win32' | 'linux'
  readonly arch: 'x64' | 'arm64'
  /** The page engine's name and version, for problem reports. */
  readonly engine: { name: string; version: string }
  /** What the person started the suite with, without the program's own path. */
  readonly argv: readonly string[]
  readonly cwd: string
  /** Where a packaged copy keeps engines and other programs; null from source. */
  readonly resourcesPath: string | null
  readonly isMacStore: boolean
  readonly isWindowsStore: boolean
  /** macOS: runs from the Applications folder. */
  inApplicationsFolder(): boolean
  /** 'documents', 'music' and 'downloads' may throw where the system names none. */
  getPath(name: PlaceName): string
  /** Before `lock` only. */
  setPath(name: 'userData', path: string): void
  /**
   * One suite for each user-data folder. False: another one runs there and has been handed this start's
   * arguments and working folder; the caller exits with 0, having written nothing.
   */
  lock(): Promise<boolean>
  whenReady(): Promise<void>
  isReady(): boolean
  quit(): void
  /** Ends the process at once, without the order of quitting. */
  exit(code: number): void
  /** Windows: the id that notices and the taskbar know the suite by. */
  setAppId(id: string): void
  /** Makes the suite the handler of `<scheme>:` links; failures are ignored. */
  registerLinks(scheme: string): void
  /** Before the app is ready: switches off a feature of the page engine. */
  disableFeature(name: string): void
  /** Used by every request and page that sets none of its own. */
  userAgent(): string
  setUserAgent(text: string): void
  isOnline(): boolean
  hasFocus(): boolean
  /** Brings the whole suite to the front, on macOS also over another active app. */
  focus(): void
  /** Process ids of the suite's own pages and helpers. */
  processIds(): number[]
  addRecentDocument(path: string): void
  /** macOS: one bounce of the Dock's picture. */
  bounce(): void
}
