// What the update notice and the self-updater share: how they ask the person, and when.

import type { App, Dialogs, MenuItem, MessageOptions, Off, Window } from '../../desktop/types.ts'
import type { log } from '../core/logger.ts'

export interface UpdateState {
  phase: 'idle' | 'checking' | 'available' | 'downloading' | 'ready'
  version: string
}

/** One way of keeping a copy up to date. */
export interface Updater {
  start(): void
  /** From the menu it says what it finds. */
  check(fromMenu?: boolean): Promise<void>
  /** The Help menu's entry for this moment; null while updates are off. */
  menuItem(): MenuItem | null
  /** Why this copy doesn't look for updates, or ''. */
  whyOff(): string
  state(): UpdateState
}

export interface UpdateOptions {
  app: Pick<App, 'version' | 'isPackaged' | 'on'>
  dialogs: Pick<Dialogs, 'message'>
  logger?: { log: typeof log }
  getWindow?: () => Window | null
  platform?: string
  isMacStore?: boolean
  env?: NodeJS.ProcessEnv
  isOnline?: () => boolean
  /** Told whenever the state shown outside changes. */
  onChange?: () => void
  firstCheckMs?: number
  checkEveryMs?: number
}

/** The first line of what went wrong. */
export function firstLine(error: unknown, length: number) {
  const text = error instanceof Error ? error.message : String(error)
  return text.split('\n', 1)[0]!.slice(0, length)
}

export const disabled = (label: string): MenuItem => ({ label, enabled: false, action: () => {} })

/** Timers that never keep the suite running. */
export const after = (ms: number, work: () => void) => setTimeout(work, ms).unref()

export function startChecks(check: () => Promise<void>, firstMs: number, everyMs: number) {
  after(firstMs, () => void check())
  setInterval(() => void check(), everyMs).unref()
}

export function updateDialogs({ app, dialogs, getWindow = () => null }: UpdateOptions) {
  let stopWaiting: (() => void) | null = null

  /** A dialog that fails counts as closed. */
  async function ask(options: MessageOptions) {
    try {
      return await dialogs.message(getWindow(), options)
    } catch {
      return options.cancelIndex ?? 0
    }
  }

  /**
   * Dialogs that come on their own never show over other applications. False: the window is behind, and `again` runs
   * once it comes forward. A main window that holds several views can gain the focus without the app-wide event.
   */
  function isInFront(again: () => void) {
    const window = getWindow()
    if (window?.isFocused()) return true
    if (stopWaiting) return false
    const offs: Off[] = []
    stopWaiting = () => {
      for (const off of offs) off()
      stopWaiting = null
    }
    const forward = () => {
      stopWaiting?.()
      again()
    }
    offs.push(app.on('window-focus', forward))
    if (window)
      offs.push(
        window.on('focus', forward),
        window.on('closed', () => stopWaiting?.()),
      )
    return false
  }

  return {
    ask,
    isInFront,
    say: (kind: 'info' | 'warning', title: string, message: string, detail?: string) =>
      ask({ kind, title, message, ...(detail && { detail }), buttons: ['OK'] }),
  }
}
