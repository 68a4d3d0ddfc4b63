// Voice engines are set up one at a time, in the order asked, from the audiobook page or from AI set-up. A paused
// set-up keeps what came down; a cancelled one throws half models away.

import { isCancelled, PersonError, stopped } from '../../../common/errors.ts'
import { type Refusal, refusal } from '../../../common/result.ts'
import { clamp } from '../../../common/values.ts'
import type { ModelRow } from '../../../main/ai/types.ts'
import type { EnginesView, StudioNews } from '../../studio/types.ts'
import type { LocalEngine } from '../../voice/catalog.ts'
import { sentenceOf } from '../sentence.ts'
import { localEngine, type NarratorChoice } from './choice.ts'
import type { VoiceModels } from './models.ts'

export type SetupView = Pick<ModelRow, 'state' | 'pct' | 'text' | 'error'>
export type SetupChoices = { designer?: boolean }

declare module '../table.ts' {
  interface AudioEvents {
    /** How far an engine's set-up is. */
    setup: SetupView & { id: string }
  }
}

type Wish = 'pause' | 'cancel'

interface Job extends SetupView {
  engine: LocalEngine
  /** A stop that was asked for and is not carried out yet. */
  want: Wish | ''
  /** The models that this run downloads, in order. */
  repos: string[]
  hadPack: boolean
  phase: '' | 'pack' | 'models'
  /** What everyone who asked for this set-up waits on. */
  run?: Promise<EnginesView>
  /** Ends that while the set-up still waits its turn. */
  leave?(error: unknown): void
}

export interface SetupOptions {
  /** The work itself. */
  install(engineId: string, choices: SetupChoices): Promise<EnginesView>
  /** The listening check's model for this computer. */
  checkRepo(): Promise<string>
  pack: { cancel(): void }
  /** The voice engine, when there is one already. */
  voices(): { cancel(): void; stop(): void } | null
  models: Pick<VoiceModels, 'clearPartial'>
  narrator: Pick<NarratorChoice, 'chosenEngine' | 'engineUsable' | 'setEngine'>
  /** How far each set-up was, kept beyond the end of the suite. */
  begun: { get(engineId: string): number; set(engineId: string, pct: number): void }
  isRecording(): boolean
  isQuitting(): boolean
  /** Moves the engine's bar in AI set-up. */
  tell(engineId: string, view: SetupView): void
  aiChanged(): void
}

const TELL_MS = 400
/** How much of the bar the voice pack takes. */
const PACK_SHARE = 60
const LONGEST_TEXT = 140

const RECORDING =
  'A chapter is being recorded with the voice engine, so this download can’t be stopped now. It will finish by itself.'

const gb = (bytes: number) => (bytes / 1024 ** 3).toFixed(1)
const isActive = ({ state }: Job) => state === 'queued' || state === 'downloading'
const viewOf = ({ state, pct, text, error }: Job) => ({ state, pct: clamp(Math.round(pct), 0, 100), text, error })

/** The voice designer is as large again, and comes only when asked for. */
const ownRepos = ({ id, repos }: LocalEngine, { designer }: SetupChoices) =>
  id === 'qwen-1.7b' && !designer ? repos.slice(0, 1) : repos

export function setupQueue(options: SetupOptions) {
  const { narrator, models, begun, aiChanged } = options
  const jobs = new Map<string, Job>()
  let chain: Promise<unknown> = Promise.resolve()
  let current: Job | null = null
  let toldAt = Number.NEGATIVE_INFINITY

  function tell(job: Job, change?: Partial<SetupView>) {
    Object.assign(job, change)
    toldAt = Date.now()
    const [{ id }, view] = [job.engine, viewOf(job)]
    const left = view.state === 'installed' ? 0 : view.pct
    if (left !== begun.get(id)) begun.set(id, left)
    options.tell(id, view)
  }

  async function throwAway(job: Job) {
    await models.clearPartial(job.engine)
    if (jobs.get(job.engine.id) !== job) return
    jobs.delete(job.engine.id)
    tell(job, { state: 'none', pct: 0, text: '', error: '' })
  }

  /** Answers what the run fails with. */
  async function end(job: Job, error: unknown) {
    const message = sentenceOf(error)
    const isStop = isCancelled(error) || job.want !== ''
    if (job.want === 'cancel') await throwAway(job)
    else if (isStop) tell(job, { state: 'paused', text: 'Paused' })
    else tell(job, { state: 'error', text: '', error: message || 'Setting up the voice stopped. Try again.' })
    aiChanged()
    return isStop ? stopped() : error
  }

  async function run(job: Job, choices: SetupChoices) {
    const { id } = job.engine
    // Stopped while it waited.
    if (job.state !== 'queued') throw stopped()
    try {
      if (job.want || options.isQuitting()) throw stopped()
      current = job
      tell(job, { state: 'downloading', text: 'Starting…' })
      job.repos = [...ownRepos(job.engine, choices), await options.checkRepo()]
      if (job.want) throw stopped()
      const engines = await options.install(id, choices)
      jobs.delete(id)
      tell(job, { state: 'installed', pct: 100, text: '' })
      narrator.setEngine(narrator.engineUsable(narrator.chosenEngine()) ? narrator.chosenEngine() : id)
      return engines
    } catch (error) {
      throw await end(job, error)
    } finally {
      current = null
    }
  }

  /** Fails with "Stopped." when paused or cancelled. */
  async function installEngine(id: string, choices: SetupChoices = {}) {
    const engine = localEngine(id)
    if (!engine) throw new PersonError('Unknown voice engine.')
    const earlier = jobs.get(id)
    if (earlier?.run && isActive(earlier)) {
      earlier.want = ''
      return earlier.run
    }
    const job: Job = {
      engine,
      state: 'queued',
      pct: begun.get(id),
      text: [...jobs.values()].some(isActive) ? 'Waiting for another download to finish…' : 'Starting…',
      error: '',
      want: '',
      repos: [],
      hadPack: false,
      phase: '',
    }
    jobs.set(id, job)
    tell(job)
    aiChanged()
    const turn = chain.then(() => run(job, choices))
    chain = turn.catch(() => {})
    job.run = Promise.race([turn, new Promise<never>((_, reject) => Object.assign(job, { leave: reject }))])
    return job.run
  }

  /** A recording shares the voice engine: whatever reached the engine then would end the chapter instead. */
  function interrupt(job: Job): { ok: true } | Refusal {
    if (job.phase === 'models' && options.isRecording()) {
      job.want = ''
      return refusal(RECORDING)
    }
    options.pack.cancel()
    if (!options.isRecording()) options.voices()?.cancel()
    // A download only ends with its process.
    if (job.phase === 'models') options.voices()?.stop()
    return { ok: true }
  }

  async function stopInstall(id: string, want: Wish): Promise<{ ok: true } | Refusal> {
    const job = jobs.get(id)
    if (job && isActive(job)) {
      job.want = want
      if (job === current) return interrupt(job)
      if (job.state === 'queued') job.leave?.(await end(job, stopped()))
    } else if (job && want === 'cancel') await throwAway(job)
    return { ok: true }
  }

  function moved(job: Job) {
    if (Date.now() - toldAt >= TELL_MS) tell(job)
    // A stop that came between two steps found nothing to end.
    if (job.want) interrupt(job)
  }

  function packProgress({ text, fraction }: StudioNews['pack']) {
    if (!current) return
    current.phase = 'pack'
    current.hadPack = true
    current.pct = Math.max(current.pct, PACK_SHARE * clamp(fraction, 0, 1))
    current.text = text.length < LONGEST_TEXT ? text : 'Setting up the voice engine…'
    moved(current)
  }

  function modelProgress({ repo, state, got = 0, total = 0 }: StudioNews['download']) {
    if (!current) return
    const { repos, hadPack } = current
    const base = hadPack ? PACK_SHARE : 0
    const isSized = state === 'progress' && total > 0
    const part = state === 'done' ? 1 : isSized ? Math.min(1, got / total) : 0
    const share = (Math.max(0, repos.indexOf(repo)) + part) / Math.max(1, repos.length)
    const what = repo === repos.at(-1) ? 'Downloading the listening check' : 'Downloading the voice'
    current.phase = 'models'
    current.pct = Math.max(current.pct, base + (100 - base) * share)
    current.text = isSized ? `${what} · ${gb(got)} of ${gb(total)} GB` : `${what}…`
    moved(current)
  }

  return {
    installEngine,
    stopInstall,
    packProgress,
    modelProgress,
    /** The engine that is set up now, or ''. */
    running: () => current?.engine.id ?? '',
    /** The first engine that is on its way, as Home and the sidebar tell it. */
    coming() {
      const job = [...jobs.values()].find(isActive)
      if (!job) return null
      const { id, name } = job.engine
      return { ...viewOf(job), state: 'downloading', downloading: true, model: id, name } as const
    },
    jobView(id: string): SetupView | null {
      const job = jobs.get(id)
      return job ? viewOf(job) : null
    },
    forget(id: string) {
      jobs.delete(id)
      begun.set(id, 0)
    },
  }
}

export type SetupQueue = ReturnType<typeof setupQueue>
