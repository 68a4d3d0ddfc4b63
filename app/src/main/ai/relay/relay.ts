// While Write runs on this computer the studio site queues its AI requests; the relay fetches them one at a time. It
// checks in by short polls, since a held connection would keep one of the site's workers busy for every open app.

import { EventEmitter } from 'node:events'
import { messageOf } from '../../../common/errors.ts'
import { stringOf } from '../../../common/values.ts'
import type { LocalAi } from '../../../local-ai/service/types.ts'
import type { SiteCall, SiteReply } from '../../account/account-site.ts'
import type { log } from '../../core/logger.ts'
import type { SiteRelay } from '../types.ts'
import { artHello } from './hello.ts'
import { nextDelay } from './pace.ts'
import { type Served, type Serving, serve } from './serve.ts'
import {
  GIVE_UP,
  isHousekeeping,
  NEXT,
  type Note,
  type Post,
  requestIn,
  SHORT_LIMIT_MS,
  type SiteRequest,
} from './site.ts'

const FIRST_MS = 500
const AFTER_PRESS_MS = 200
const AFTER_REQUEST_MS = 50
const POKE_EVERY_MS = 10_000
const HOLD_MS = 90_000
const HOLD_NOTE_MS = 10 * 60_000
const NEVER = Number.NEGATIVE_INFINITY

/** The site knows the app token no longer. */
const isRefusal = (status: number) => status === 401 || status === 403

export interface RelayOptions {
  api(path: string, call: SiteCall): Promise<SiteReply>
  localAi: Pick<LocalAi, 'activeSummary' | 'artSummary' | 'complete' | 'draw'>
  appId: string
  /** The version that the site fits its pages to. */
  version: string
  build: string
  logger: { log: typeof log }
  /** The suite's own long work holds the graphics card. */
  gpuBusy(): boolean
  /** Whether the site may hear more of a failure than the person's sentence. */
  sharesProblems(): boolean
}

export interface RelayEvents {
  offline: [boolean]
  /** The site refused the app token. */
  unpaired: []
  route: [siteWord: string]
  busy: [{ id: unknown; jobType: string } | null]
  'memory-stop': [{ message: string; art: boolean }]
  served: [Served]
}

export class Relay extends EventEmitter<RelayEvents> implements SiteRelay {
  current: Serving | null = null

  readonly #options: RelayOptions
  /** From a start to its stop. What comes back for an earlier run may be another account's. */
  #run: { hello(force: boolean): Promise<boolean> } | null = null
  #route = ''
  /** Given up when the site no longer listened: until it hears so, its page waits. */
  #untold: SiteRequest | null = null
  #timer: NodeJS.Timeout | undefined
  #dueAt = 0
  /** For the whole of a check-in, the serving of its request included. */
  #polling = false
  #failures = 0
  #lastActivity = NEVER
  #lastPoke = NEVER
  #heldNote = NEVER

  constructor(options: RelayOptions) {
    super()
    this.#options = options
  }

  get running() {
    return this.#run !== null
  }

  /** The site's word for how Write runs its AI, as the relay believes it; it sets the pace. */
  get route() {
    return this.#route
  }

  set route(word: string) {
    if (word === this.#route) return
    this.#route = word
    // The check-in that is pending may be minutes away.
    const delay = this.#nextDelay()
    if (!this.#polling && performance.now() + delay < this.#dueAt) this.#schedule(delay)
  }

  start() {
    if (this.#run) return
    const isRunning = (): boolean => this.#run === run
    const run = { hello: artHello(this.#post, this.#note, () => this.#artNow(), isRunning) }
    this.#run = run
    if (this.#untold) void this.#giveUp(this.#untold)
    this.#untold = null
    this.#schedule(FIRST_MS)
    this.artChanged()
  }

  /** Settles when the site has been told of a request that is given up. */
  async stop() {
    this.#run = null
    clearTimeout(this.#timer)
    const { current } = this
    if (!current) return
    const told = current.gaveUp || this.#giveUp(current)
    current.gaveUp = true
    current.abort.abort()
    this.#release()
    const answer = await told
    if (answer !== true && isRefusal(answer.status)) this.#untold = current
  }

  /** What the last person's page still waits for ends here, and is not for the next one to give up. */
  forgetPerson() {
    this.#untold = null
    if (!this.current) return
    this.current.gaveUp = true
    this.current.abort.abort()
  }

  poke() {
    if (performance.now() - this.#lastPoke < POKE_EVERY_MS) return
    this.#lastPoke = performance.now()
    if (!this.#polling) this.#schedule(AFTER_PRESS_MS)
  }

  stopCurrent() {
    this.current?.abort.abort()
  }

  artChanged() {
    void this.#run?.hello(true)
  }

  readonly #post: Post = (path, body, timeoutMs) =>
    this.#options.api(path, { method: 'POST', body: { app_id: this.#options.appId, ...body }, timeoutMs })

  readonly #note: Note = (level, message) => this.#options.logger.log(level, 'relay', message)

  /** A listener that fails must not leave the site waiting. */
  #tell(emit: () => void) {
    try {
      emit()
    } catch (error) {
      this.#note('warn', `Check-in failed: ${messageOf(error)}`)
    }
  }

  #giveUp({ id }: SiteRequest) {
    return this.#post(GIVE_UP, { id }, SHORT_LIMIT_MS)
  }

  #artNow() {
    const art = this.#options.localAi.artSummary()
    return art?.model ? { model: art.model, label: art.label || art.model } : null
  }

  #nextDelay() {
    const now = performance.now()
    return nextDelay({
      failures: this.#failures,
      route: this.#route,
      hasSomething: !!(this.#options.localAi.activeSummary() ?? this.#artNow()),
      sinceRequest: now - this.#lastActivity,
      sincePress: now - this.#lastPoke,
    })
  }

  #schedule(ms: number) {
    clearTimeout(this.#timer)
    if (!this.#run) return
    this.#dueAt = performance.now() + ms
    this.#timer = setTimeout(() => this.#tick(), ms).unref()
  }

  async #tick() {
    if (this.#polling) return
    this.#polling = true
    const delay = await this.#checkIn().catch(error => this.#note('warn', `Check-in failed: ${messageOf(error)}`))
    this.#polling = false
    this.#schedule(delay ?? this.#nextDelay())
  }

  /** Answers the wait before the next one, where it isn't the usual. */
  async #checkIn(): Promise<number | undefined> {
    const { localAi, build, version } = this.#options
    const run = this.#run
    const believed = this.#route
    const writer = localAi.activeSummary()
    const { status, json } = await this.#post(NEXT, {
      // Also without a writer: the site then hears why there is no answer, instead of saying that the app is closed.
      ready: !!writer || believed === 'local',
      model: writer?.id ?? '',
      label: writer?.label ?? '',
      ctx: writer?.ctx ?? 0,
      art: this.#artNow()?.model ?? '',
      build,
      version,
    })
    const answer = json ?? {}
    const request = requestIn(answer)
    if (run !== this.#run) {
      if (request) void this.#giveUp(request)
      return FIRST_MS
    }

    const isRefused = isRefusal(status)
    this.#failures = !status || isRefused || status >= 500 ? this.#failures + 1 : 0
    this.#tell(() => (isRefused ? this.emit('unpaired') : this.emit('offline', !status)))
    if (!status || isRefused) return
    if (status < 500) void run?.hello(false)

    // A route chosen in the app meanwhile is newer than this answer.
    if ('route' in answer && believed === this.#route && stringOf(answer.route) !== believed) {
      this.#route = stringOf(answer.route)
      this.#tell(() => this.emit('route', this.#route))
    }
    return request ? this.#take(request) : undefined
  }

  async #take(request: SiteRequest) {
    const { id, jobType } = request
    this.#route = 'local'
    this.#lastActivity = performance.now()
    if (isHousekeeping(request) && this.#options.gpuBusy()) return this.#hold(request)

    const serving = { ...request, abort: new AbortController(), gaveUp: false }
    this.current = serving
    this.#tell(() => this.emit('busy', { id, jobType }))
    let isTold = false
    // The next check-in comes only after the answer, which would be written for nobody.
    const post: Post = async (...call) => {
      const answer = await this.#post(...call)
      if (isRefusal(answer.status) && !isTold && this.current === serving) {
        isTold = true
        this.#tell(() => this.emit('unpaired'))
      }
      return answer
    }
    const { localAi, sharesProblems } = this.#options
    const served = await serve(serving, {
      localAi,
      sharesProblems,
      post,
      note: this.#note,
      onMemoryStop: stop => this.#tell(() => this.emit('memory-stop', stop)),
    })
    this.#release()
    this.#tell(() => this.emit('served', served))
    return AFTER_REQUEST_MS
  }

  #release() {
    if (!this.current) return
    this.current = null
    this.#tell(() => this.emit('busy', null))
  }

  /** The writer must not take the graphics card from the narrator for work that nobody waits for. */
  #hold(request: SiteRequest) {
    void this.#giveUp(request)
    if (performance.now() - this.#heldNote >= HOLD_NOTE_MS) {
      this.#heldNote = performance.now()
      this.#note('info', `Holding the site’s ${request.jobType} work while an audiobook records`)
    }
    return HOLD_MS
  }
}
