import type { ContextMenuInfo } from '../../page-types.ts'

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
  /** Schemes that the page's scripts may fetch. */
  schemes: string[]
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

/** A part of the page that moves its window, or one within it that doesn't. */
export interface DragArea {
  drag: boolean
  x: number
  y: number
  width: number
  height: number
}

export type FromWorld =
  | { kind: 'hello'; address: string; main: boolean }
  | { kind: 'request'; id: number; channel: string; args: unknown[]; address: string }
  | { kind: 'send'; channel: string; args: unknown[]; address: string }
  | { kind: 'scheme'; id: number; address: string; method: string; headers: Record<string, string> }
  | { kind: 'title'; title: string }
  | { kind: 'cursor'; cursor: string }
  | { kind: 'caret'; caret: Caret | null }
  | { kind: 'copy'; text: string; html: string }
  | { kind: 'areas'; areas: DragArea[] }
  | { kind: 'menu'; info: ContextMenuInfo }
  | { kind: 'error'; message: string }

export type ToWorld =
  | { kind: 'answer'; id: number; value: unknown }
  | { kind: 'refusal'; id: number; message: string }
  | { kind: 'event'; channel: string; args: unknown[] }
  | { kind: 'files'; files: DiskFile[] }

/** On the pipe: the message, and for each of its byte arrays Base64 or where the file is found. */
export type Parcel = [json: string, bytes: (string | { file: string })[]]
