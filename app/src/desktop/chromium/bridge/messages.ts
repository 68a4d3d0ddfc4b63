import type { ContextMenuInfo } from '../../page-types.ts'
import type { Reply } from './requests.ts'
import type { TreeAct, TreeDeed, TreeNews } from './tree/types.ts'

// What crosses the pipe between a page's own world and the main process.

/** The world's name, and its way out: a function that only this world has. */
export const WORLD = 'desktop'
export const BINDING = 'desktopOut'
/** The way in: a function of the world that the main process calls. */
export const RECEIVER = 'desktopIn'

/** Longer byte arrays travel as files. */
export const LONG = 512 * 1024

export interface Setup {
  platform: 'darwin' | 'win32' | 'linux'
  /** Null: the page has no bridge. */
  bridge: { args: string[]; start: Record<string, unknown>; address: string } | null
  /** The name under which long byte arrays are handed out. */
  carrier: string
}

export interface DiskFile {
  path: string
  name: string
  size: number
  modified: number
}

export interface Caret {
  x: number
  y: number
  height: number
}

/** What the script beside the page's own hands to the suite's world. */
export interface PageHelp {
  copied(text: string, html: string): void
  notify(title: string, body: string, pressed: () => void): void
  /** What is typed goes to this page. */
  hasKeys(): boolean
}

export type FromWorld =
  | { kind: 'hello'; address: string; main: boolean }
  | { kind: 'request'; id: number; channel: string; args: unknown[]; address: string }
  | { kind: 'send'; channel: string; args: unknown[]; address: string }
  | { kind: 'title'; title: string }
  | { kind: 'cursor'; cursor: string }
  | { kind: 'caret'; caret: Caret | null }
  | { kind: 'copy'; text: string; html: string }
  | { kind: 'notice'; id: number; title: string; body: string }
  | { kind: 'menu'; info: ContextMenuInfo }
  | { kind: 'tree'; news: TreeNews }
  | { kind: 'error'; message: string }

export type ToWorld =
  | Reply
  | { kind: 'notice-pressed'; id: number }
  /** For the document that has the keys: a picture is pasted at once, text is laid on the engine's clipboard. */
  | { kind: 'paste'; text: string; html: string; picture: Uint8Array | null }
  | { kind: 'files'; files: DiskFile[] }
  /** The page has the keys from now on, or no longer. */
  | { kind: 'keys'; on: boolean }

/** What the world has beside its bridge, for the main process and for the script that reads the page aloud. */
export interface WorldGlobals {
  desktopSend(message: FromWorld): void
  desktopTabbedOut(): boolean
  desktopTree?: {
    end(): void
    act(act: TreeAct): TreeDeed
    /** What an open list would choose; null once it closes. */
    mark(list: HTMLSelectElement, option: number | null): void
  }
}

/** On the pipe: the message, and for each of its byte arrays Base64 or where the file is found. */
export type Parcel = [json: string, bytes: (string | { file: string })[]]
