import type { ChildProcess } from 'node:child_process'
import { messageOf } from '../../common/errors.ts'
import { hasOwnCard } from '../computer/graphics-memory.ts'
import { enoughFor, readMemory } from '../computer/guard.ts'
import type { Machine } from '../programs/engine-builds.ts'
import type { GraphicsDevice, Log } from '../types.ts'
import { fileMiB, measureFree, nvidiaVram, otherEngines } from './gpu-measure.ts'
import {
  AFTER_MOVE_MS,
  applies,
  decide,
  due,
  emptyLoad,
  idle,
  inferLoad,
  inGB,
  type LoadRecord,
  moveWords,
  NO_GAIN_MS,
  parseLog,
  partial,
  REAL_GAIN_MIB,
  readLine,
  type Timing,
  words,
} from './gpu-move-rules.ts'
import type { TextEngine } from './text-engine.ts'
import type { Writer } from './text-launch.ts'

/** What the mover sees of the owner of Local AI. */
export interface MoverHost {
  readonly text: TextEngine
  /** Requests being written and pictures being drawn, across the suite. */
  readonly writing: number
  readonly drawing: number
  /** Set while a request waits for free memory. */
  readonly memWait: unknown
  /** Whether the relay holds a request for the site; null without a relay. */
  readonly relayBusy: (() => boolean) | null
  /** How the graphics card failed since the suite started. */
  readonly gpuBroken: unknown
  readonly gpuChoice: { device: GraphicsDevice | null } | null
  readonly logger?: { log: Log }
  readonly store: { filePath(rel: string): string }
  /** The writer in use. */
  active(): Writer | null
  needGB(model: Writer): number
  emit(event: 'gpu-move', move: { moved: boolean; before: number; after: number }): unknown
}

type Soon<T> = T | Promise<T>

export interface MoverOptions extends Machine {
  logger?: { log: Log }
  /** Milliseconds. */
  now?: () => number
  /** Free MiB of the chosen card. */
  measure?: () => Soon<number | null>
  /** MiB that a process holds on the card. */
  vramOf?: (id: number | undefined) => Soon<number | null>
  memoryOk?: (model: Writer) => Soon<boolean>
  fileMiB?: (model: Writer) => Soon<number>
  siblingBusy?: () => Soon<boolean>
  /** Wait before a move is reported, for load lines that are still on their way. */
  settleMs?: number
}

interface Move {
  /** The writer's id. */
  model: string
  before: LoadRecord
  why: 'request' | 'idle'
}

const SOURCE = 'local-ai'
const TIMER_MS = 60_000
const SETTLE_MS = 1_500
const REST_CHARS = 2_000

/** Calls back with each whole line of a stream that comes in pieces. */
function lineReader(read: (line: string) => void) {
  let rest = ''
  return (piece: unknown) => {
    const lines = (rest + String(piece)).split(/\r?\n/)
    rest = lines.pop()!.slice(-REST_CHARS)
    lines.forEach(read)
  }
}

/**
 * A writer that loaded while another program held the graphics card stays partly on the processor, many times slower
 * than it could be. The mover loads it again once much more of it fits, between requests only.
 */
export class GpuMover {
  readonly on: boolean
  /** What the engine process being watched put where. */
  load: LoadRecord | null = null
  loadProc: ChildProcess | null = null
  pending: Move | null = null
  checking = false
  /** Whether a sibling app's engine runs on this computer. */
  readonly siblingBusy: () => Soon<boolean>

  readonly #ai: MoverHost
  readonly #platform: string
  readonly #log: Log
  readonly #options: Required<Pick<MoverOptions, 'now' | 'measure' | 'vramOf' | 'memoryOk' | 'fileMiB' | 'settleMs'>>
  readonly #timing: Timing = { checkedAt: 0, holdUntil: 0 }
  #nextCpuForRoom = false
  #timer: NodeJS.Timeout | null = null
  /** The process for which an unreadable card was logged. */
  #quietAbout: ChildProcess | null = null
  #quietSibling = false

  constructor(ai: MoverHost, options: MoverOptions = {}) {
    const { platform = process.platform, logger = ai.logger, now = Date.now, settleMs = SETTLE_MS } = options
    this.#ai = ai
    this.#platform = platform
    this.#log = (...line) => logger?.log(...line)
    this.#options = {
      now,
      settleMs,
      measure: options.measure ?? (() => measureFree(options, ai.gpuChoice?.device)),
      vramOf: options.vramOf ?? (id => nvidiaVram(id)),
      memoryOk: options.memoryOk ?? (model => this.#roomInMemory(model)),
      fileMiB:
        options.fileMiB ?? (({ components: { text_model: rel } }) => (rel ? fileMiB(ai.store.filePath(rel)) : 0)),
    }
    this.siblingBusy = options.siblingBusy ?? (() => otherEngines(options))
    this.on = platform !== 'darwin'
    if (this.on) this.#attach(ai.text)
  }

  async #roomInMemory(model: Writer) {
    try {
      return enoughFor(await readMemory(this.#platform), this.#ai.needGB(model), this.#platform)
    } catch {
      return false
    }
  }

  #attach(engine: TextEngine) {
    engine.on('state', ({ state }) => {
      // The new process is in place once the current work is done.
      if (state === 'starting') queueMicrotask(() => this.#watch(engine.proc))
      if (state === 'ready') this.#ready()
      if (state === 'error') this.pending = null
    })
    engine.on('fallback', ({ how, why }) => {
      if (how === 'cpu' && why !== 'gpu-error') this.#nextCpuForRoom = true
    })
  }

  #watch(proc: ChildProcess | null) {
    if (!proc || proc === this.loadProc) return
    const load = { ...emptyLoad(), cpuForRoom: this.#nextCpuForRoom }
    this.#nextCpuForRoom = false
    this.loadProc = proc
    this.load = load
    for (const output of [proc.stdout, proc.stderr])
      output?.on(
        'data',
        lineReader(line => readLine(load, line)),
      )
  }

  #ready() {
    const { load, pending } = this
    if (!load || load.ready || this.loadProc !== this.#ai.text.proc) return
    load.ready = true
    this.pending = null
    // Another writer may have been asked for meanwhile.
    if (pending?.model !== this.#ai.text.modelId) return
    const { settleMs } = this.#options
    if (settleMs > 0) setTimeout(() => this.#report(load, pending), settleMs).unref()
    else this.#report(load, pending)
  }

  /** Fills a record that has seen no load line from the last lines that the engine's driver kept. */
  #fill(load: LoadRecord) {
    const { cpuForRoom, ready } = load
    if (!load.seen) Object.assign(load, parseLog(this.#ai.text.log), { cpuForRoom, ready })
    return load.seen
  }

  #report(load: LoadRecord, { model, before, why }: Move) {
    if (!this.#fill(load))
      return this.#log('info', SOURCE, 'Reloaded the writer to use more of the graphics card.', { model })
    const moved = load.gpuModelMiB >= before.gpuModelMiB + REAL_GAIN_MIB
    try {
      this.#ai.emit('gpu-move', { moved, before: Math.max(0, before.layersOn), after: Math.max(0, load.layersOn) })
    } catch {
      // Nothing here depends on who listens.
    }
    if (moved)
      return this.#log('info', SOURCE, `Moved the writer onto the graphics card: ${moveWords(before, load)}.`, {
        model,
        why,
      })
    this.#timing.holdUntil = Math.max(this.#timing.holdUntil, this.#options.now() + NO_GAIN_MS)
    this.#log(
      'info',
      SOURCE,
      `Reloaded the writer, but the graphics card took no more of it (${words(load)}). Not trying again for 30 minutes.`,
      { model },
    )
  }

  #isIdle(own: number) {
    const { text, writing = 0, drawing = 0, memWait, relayBusy } = this.#ai
    const { state, busy, starting } = text
    return idle({
      state,
      busy,
      starting: starting !== null,
      writing,
      drawing,
      own,
      memWait: Boolean(memWait),
      relayBusy: relayBusy?.() === true,
    })
  }

  /** Nothing is loaded, and nobody is about to load anything. */
  #isAlone() {
    const { text, writing, drawing, memWait } = this.#ai
    return text.writerId === '' && !writing && !drawing && !memWait
  }

  #current() {
    return this.loadProc === this.#ai.text.proc ? this.load : null
  }

  #applies() {
    const { text, gpuBroken } = this.#ai
    return applies({
      platform: this.#platform,
      unified: !hasOwnCard(text.graphics),
      computeMode: text.compute.mode,
      gpuBroken: Boolean(gpuBroken),
      vulkan: text.chosen?.variant.includes('vulkan') === true,
      onGpu: text.onGpu,
      cpuForRoom: this.#current()?.cpuForRoom === true,
    })
  }

  /**
   * Looks whether the writer fits the card better now, and unloads it if so. `own` is 1 right before a request loads the
   * writer, 0 on the timer, which loads it again by itself. Never rejects.
   */
  async check(own = 0) {
    if (!this.on || this.checking) return false
    this.checking = true
    try {
      return await this.#look(own)
    } catch (error) {
      const message = messageOf(error).slice(0, 200)
      this.#log('warn', SOURCE, `Could not check whether the writer fits the graphics card better now: ${message}`)
      return false
    } finally {
      this.checking = false
    }
  }

  async #look(own: number) {
    const { text } = this.#ai
    const { now, measure, memoryOk } = this.#options
    if (!this.#applies() || !this.#isIdle(own)) return false
    const at = now()
    if (!due(this.#timing, at)) return false
    const model = this.#ai.active()
    if (!model || model.id !== text.modelId) return false
    const { proc } = text
    const undisturbed = () => text.proc === proc && this.#isIdle(own)
    this.#timing.checkedAt = at

    const load = await this.#knownLoad(model, proc)
    if (!partial(load)) return false
    const free = await measure()
    if (!undisturbed()) return false
    if (free === null) return this.#cardUnreadable(load, proc)
    const decision = decide(load, free)
    if (!decision.move) return false
    if (!own && (await this.siblingBusy())) return this.#leaveToSibling(load, model)
    this.#quietSibling = false
    if (!(await memoryOk(model)) || !undisturbed()) return false

    const { fitsMiB, gainMiB, needMiB } = decision
    this.#log(
      'info',
      SOURCE,
      `The graphics card has room for more of the writer now: reloading it ${own ? 'before the next request' : 'while it is idle'} (${words(load)} on the card, about ${inGB(fitsMiB)} GB fits now).`,
      { model: model.id, freeMiB: Math.round(free), gainMiB, needMiB },
    )
    this.pending = { model: model.id, before: { ...load }, why: own ? 'request' : 'idle' }
    this.#timing.holdUntil = at + AFTER_MOVE_MS
    await text.stop()
    // While it ended a request may have asked for a writer, or a picture for the card.
    if (!own && this.#isAlone()) await this.#loadAgain(model)
    return true
  }

  /** What the load put where: from its output, else from what its process holds on the card. */
  async #knownLoad(model: Writer, proc: ChildProcess | null) {
    const load = this.#current()
    if (load && this.#fill(load)) return load
    const used = proc && (await this.#options.vramOf(proc.pid))
    const file = await this.#options.fileMiB(model)
    return used === null || !(file > 0) ? null : inferLoad(used, file)
  }

  #cardUnreadable(load: LoadRecord, proc: ChildProcess | null) {
    if (this.#quietAbout !== proc)
      this.#log(
        'info',
        SOURCE,
        `Could not read the graphics card’s free memory, so the writer stays as it is (${words(load)} on the card).`,
      )
    this.#quietAbout = proc
    return false
  }

  #leaveToSibling(load: LoadRecord, { id }: Writer) {
    if (!this.#quietSibling)
      this.#log(
        'info',
        SOURCE,
        `Another Xandrel app is using the graphics card, so the writer stays as it is while this app is idle (${words(load)} on the card).`,
        { model: id },
      )
    this.#quietSibling = true
    return false
  }

  async #loadAgain(model: Writer) {
    try {
      await this.#ai.text.ensure(model)
    } catch (error) {
      this.pending = null
      this.#log(
        'info',
        SOURCE,
        'The writer could not be loaded onto the graphics card just now; the next request loads it as usual.',
        { model: model.id, error: messageOf(error).slice(0, 200) },
      )
    }
  }

  /** Looks every minute while the writer sits idle. */
  start() {
    if (!this.on || this.#timer) return
    this.#timer = setInterval(() => void this.check(0), TIMER_MS)
    this.#timer.unref()
  }

  stop() {
    if (this.#timer) clearInterval(this.#timer)
    this.#timer = null
  }
}
