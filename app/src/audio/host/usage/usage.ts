// Anonymous counts of what is used and what goes wrong. They live in memory, go out in small batches, and never
// disturb the studio. The setting is read at every step, so switching it off takes effect at once.

import { homedir } from 'node:os'
import type { Json } from '../../../main/core/service-calls.ts'
import type { Logger } from '../../voice/logger.ts'
import { cleanEvent, type EventName, problemKind, type UsageEvent } from './events.ts'
import { codeRoots, tidy } from './tidy.ts'

export const ENDPOINT = '/api/xa-app-metrics.php'
export const BATCH = 50
export const MAX_QUEUE = 500
export const TICK_MS = 60_000
/** In ticks. */
export const FLUSH_EVERY = 5
export const FIRST_FLUSH_MS = 20_000
export const SOON_MS = 15_000
/** The site allows 60 batches an hour. */
export const SPACING_MS = 180_000
export const ERRORS_PER_BATCH = 5
export const ERRORS_PER_LAUNCH = 20

const BATCHES_IN_A_ROW = 12
const SEND_LIMIT_MS = 15_000
const LAST_SEND_MS = 4_000

interface Settings {
  usageCounts: boolean
  installId: string
  lastVersion: string
}

export interface UsageOptions {
  prefs: { get(name: keyof Settings): unknown; set(patch: Partial<Settings>): unknown }
  post(path: string, body: Json, timeoutMs: number): Promise<{ status: number }>
  logger: Logger & { scrub?(text: string): string }
  /** The studio is in front. */
  isActive(): boolean
  /** The folder that the code runs from, ending in a separator. */
  appRoot: string
  home?: string
}

export interface Whereabouts {
  stack?: string
  screen?: string
  detail?: string
}

type ErrorReport = Whereabouts & { kind: string; message: string }
type Batch = { install: string; events: UsageEvent[]; errors?: ErrorReport[] }

interface Sending {
  timeoutMs?: number
  /** Goes although the setting is off. */
  force?: boolean
  /** There is no next time for what fails. */
  last?: boolean
}

const oneLine = (text: string, length: number) => text.replace(/\s+/g, ' ').trim().slice(0, length)

export class Usage {
  readonly #options: UsageOptions
  readonly #install: string
  readonly #roots: string[]
  readonly #reported = new Set<string>()
  #events: UsageEvent[] = []
  #errors: ErrorReport[] = []
  /** Gets one more try. */
  #failed: Batch | null = null
  #sending: Promise<boolean> | null = null
  #sentAt = Number.NEGATIVE_INFINITY
  #timers: Partial<Record<'tick' | 'first' | 'soon', NodeJS.Timeout>> = {}
  #stretch = { since: Date.now(), inFront: 0 }
  #closed = false

  constructor(options: UsageOptions) {
    this.#options = options
    this.#install = /^[0-9a-f]{16}/.exec(String(options.prefs.get('installId')))?.[0] ?? ''
    this.#roots = codeRoots(options.appRoot, options.home ?? homedir())
  }

  enabled() {
    return this.#options.prefs.get('usageCounts') !== false
  }

  /** Switched off, one last event says so. */
  async setEnabled(on: boolean) {
    const was = this.enabled()
    this.#options.prefs.set({ usageCounts: on })
    if (on) this.#stretch = { since: Date.now(), inFront: 0 }
    if (on || !was) return
    this.#forget()
    await this.#sending
    this.#failed = null
    this.#events = [{ e: 'usage_off' }]
    await this.flush({ force: true, last: true })
  }

  /** True when it was counted. */
  add(name: EventName, label?: string, ...numbers: unknown[]) {
    const event = this.#isCounting() && cleanEvent(name, label, ...numbers)
    if (!event) return false
    if (this.#events.push(event) > MAX_QUEUE) this.#events.shift()
    return true
  }

  /** True when it was queued: each message goes once a run. */
  report(kind: string, text: string, { stack: given, screen = '', detail: more }: Whereabouts = {}) {
    if (!this.#isCounting()) return false
    const tidied = (words?: string) => tidy(words, this.#roots, this.#options.logger.scrub)
    const [first, ...rest] = tidied(text).split('\n')
    const message = oneLine(first, 400)
    if (!message || this.#reported.has(message) || this.#reported.size >= ERRORS_PER_LAUNCH) return false
    this.#reported.add(message)
    const stack = (tidied(given) || rest.join('\n').trim()).slice(0, 1_200)
    const detail = oneLine(tidied(more), 300)
    this.#errors.push({
      kind: problemKind(kind),
      message,
      screen: screen.replace(/[^\w-]/g, '').slice(0, 40) || 'app',
      ...(stack && { stack }),
      ...(detail && { detail }),
    })
    this.soon()
    return true
  }

  problem(kind: string, message: string, where?: Whereabouts) {
    this.add('app_error', problemKind(kind))
    this.report(kind, message, where)
  }

  appOpened(version: string) {
    const { prefs } = this.#options
    const last = prefs.get('lastVersion')
    const isUpdated = !!last && last !== version
    this.add('app_open', '', !last, isUpdated)
    if (isUpdated) this.add('update', 'installed')
    if (last !== version) prefs.set({ lastVersion: version })
  }

  start() {
    this.stop()
    let ticks = 0
    const tick = () => {
      if (this.#options.isActive()) this.#stretch.inFront++
      if (++ticks % FLUSH_EVERY) return
      this.#countSession()
      void this.flush()
    }
    this.#timers.tick = setInterval(tick, TICK_MS).unref()
    this.#timers.first = setTimeout(() => this.flush(), FIRST_FLUSH_MS).unref()
  }

  stop() {
    for (const timer of Object.values(this.#timers)) clearTimeout(timer)
    this.#timers = {}
  }

  /** A send before the next regular one. */
  soon() {
    if (!this.#isCounting() || this.#timers.soon) return
    const send = () => {
      this.#timers.soon = undefined
      void this.flush()
    }
    this.#timers.soon = setTimeout(send, Math.max(SOON_MS, this.#sentAt + SPACING_MS - Date.now())).unref()
  }

  /** True when nothing is left; never rejects. Whoever asks during a send gets that one. */
  flush(how: Sending = {}) {
    this.#sending ??= this.#send(how)
      .catch(() => false)
      .finally(() => {
        this.#sending = null
      })
    return this.#sending
  }

  /** The last send, at the quit. Nothing is counted afterwards. */
  async close(timeoutMs = LAST_SEND_MS) {
    this.stop()
    this.#countSession()
    this.#closed = true
    await this.#sending
    await this.flush({ timeoutMs, last: true })
    this.#forget()
  }

  #isCounting() {
    return !this.#closed && this.enabled()
  }

  #countSession() {
    const { since, inFront } = this.#stretch
    const minutes = Math.round((Date.now() - since) / TICK_MS)
    if (minutes <= 0) return
    this.#stretch = { since: Date.now(), inFront: 0 }
    this.add('session', '', minutes, Math.min(minutes, inFront))
  }

  #forget() {
    this.#events = []
    this.#errors = []
    this.#failed = null
  }

  #takeBatch(): Batch | null {
    const events = this.#events.splice(0, BATCH)
    const errors = this.#errors.splice(0, ERRORS_PER_BATCH)
    if (!events.length && !errors.length) return null
    return { install: this.#install, events, ...(errors.length > 0 && { errors }) }
  }

  async #send({ timeoutMs = SEND_LIMIT_MS, force, last }: Sending) {
    const { post, logger } = this.#options
    for (let count = 0; count < BATCHES_IN_A_ROW; count++) {
      if (!force && !this.enabled()) this.#forget()
      const again = this.#failed
      const batch = again ?? this.#takeBatch()
      if (!batch) return true
      this.#failed = null
      this.#sentAt = Date.now()
      const { status } = await post(ENDPOINT, batch, timeoutMs).catch(() => ({ status: 0 }))
      if (status >= 200 && status < 300) continue
      if (again || last || (status >= 400 && status < 500))
        logger.log('info', 'usage', `Usage counts not sent (${status || 'offline'}); dropped.`)
      else this.#failed = batch
      return false
    }
    return !this.#events.length && !this.#errors.length
  }
}
