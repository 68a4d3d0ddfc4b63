// What the Free up memory page is told, and what it may ask. Sizes are GB with one decimal.

export interface AppRow {
  id: string
  name: string
  gb: number
  canQuit: boolean
  /** A PNG as a data address, or ''. */
  icon: string
}

/** One of the suite's own loaded models that can be unloaded now. */
export interface OwnRow {
  id: 'text' | 'voice'
  name: string
  gb: number
}

/** Sent whole with every update. */
export interface MemoryState {
  /** 'art' only while a picture waits. */
  kind: 'art' | 'text'
  platform: 'darwin' | 'win32' | 'linux'
  /** The Mac App Store build. */
  mas: boolean
  totalGB: number
  availableGB: number
  /** What is available beyond the share that always stays with the system. */
  spareGB: number
  pressure: 'ok' | 'warn' | 'critical'
  /** The model counted for; `targetGB` is the spare memory that it must find. */
  need: { name: string; needGB: number; targetGB: number } | null
  enough: boolean
  moreGB: number
  waiting: boolean
  /** Either engine is at work. */
  drawing: boolean
  /** The biggest first. */
  apps: AppRow[]
  /** The system and background processes together. */
  otherGB: number
  ours: OwnRow[]
}

export interface QuitResult {
  /** The app was asked. */
  ok: boolean
  gone?: boolean
  /** Why it has not quit, for the person. */
  message?: string
  /** macOS refused the suite the right to control the app. */
  needsPermission?: true
  /** The person thought better of it. */
  cancelled?: true
}

/** The page's bridge. A request that is refused answers null or false. */
export interface MemHelper {
  state(): Promise<MemoryState | null>
  quit(id: string): Promise<QuitResult | null>
  show(id: string): Promise<boolean>
  /** False while it is busy. */
  unloadWriting(what: OwnRow['id']): Promise<boolean>
  stopWaiting(): Promise<boolean>
  onUpdate(callback: (state: MemoryState) => void): () => void
}
