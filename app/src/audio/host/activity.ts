// The long jobs that run now, as the status bar shows them and the quit question names them.

import { EventEmitter } from 'node:events'
import { clamp } from '../../common/values.ts'
import type { StudioNews } from '../studio/types.ts'

/** Each kind's words, and where it shows: on a tab of its book, or at a place of the page. */
const KINDS = {
  cast: { label: 'Finding who speaks', tab: 'voices' },
  castVoices: { label: 'Designing voices', tab: 'cast' },
  teller: { label: 'Designing the narrator’s voice', tab: 'cast' },
  translate: { label: 'Translating', tab: 'chapters' },
  newChapters: { label: 'Checking for new chapters', tab: 'chapters' },
  export: { label: 'Exporting', tab: 'export' },
  backup: { label: 'Backing up the audio', tab: 'export' },
  share: { label: 'Sharing', tab: 'export' },
  import: { label: 'Bringing in a book', route: 'library' },
  install: { label: 'Setting up voices', route: 'settings:voices' },
  record: { label: 'Recording', route: 'queue' },
} as const

export type JobKind = keyof typeof KINDS

export interface ActivityJob {
  id: string
  kind: JobKind
  pid: string | null
  /** The book's. */
  title: string
  label: string
  /** Both 0 until known. */
  done: number
  of: number
  /** 0 to 100; null until known. */
  pct: number | null
  phase: string
  paused: boolean
  at: number
  tab?: string
  route?: string
}

interface Update {
  done?: number
  of?: number
  /** 0 to 1; null when it is not known any more. */
  pct?: number | null
  phase?: string
  paused?: boolean
}

export interface ActivityOptions {
  title(pid: string): string
  /** How far the book's cast check is; `i` counts from 1. */
  castCtl(pid: string): { i: number; of: number; paused: boolean } | null | undefined
}

type Fed = Pick<StudioNews, 'export' | 'notice' | 'translate'>

declare module './table.ts' {
  interface AudioEvents {
    activity: ActivityJob[]
  }
}

const TELL_MS = 400
const LONGEST_PHASE = 120

/** "… (3 of 5)" is at the third: two are done. */
function atPiece(text: string): Update {
  const [, n, of] = /\((\d+) of (\d+)\)/.exec(text) ?? []
  return n ? { done: Number(n) - 1, of: Number(of) } : {}
}

function piecesRead(text: string): Update {
  const [, n, of] = /\b(\d+) of (\d+)\b/.exec(text) ?? []
  return n ? { done: Number(n), of: Number(of) } : {}
}

export class Activity extends EventEmitter<{ change: [ActivityJob[]] }> {
  readonly #options: ActivityOptions
  readonly #jobs = new Set<ActivityJob>()
  #count = 0
  #timer: NodeJS.Timeout | undefined

  constructor(options: ActivityOptions) {
    super()
    this.#options = options
  }

  /** In the order they started. */
  list() {
    return Array.from(this.#jobs, job => ({ ...job }))
  }

  /** The job exists for as long as the work runs. */
  async run<Made>(kind: JobKind, pid: string | null, work: () => Made | Promise<Made>) {
    const job: ActivityJob = {
      id: `${kind}:${++this.#count}`,
      kind,
      pid,
      title: this.#titleOf(pid),
      ...KINDS[kind],
      done: 0,
      of: 0,
      pct: null,
      phase: '',
      paused: false,
      at: Date.now(),
    }
    this.#jobs.add(job)
    try {
      this.#tell()
      return await work()
    } finally {
      this.#jobs.delete(job)
      this.#tell()
    }
  }

  /** The newest of its kind. A job without a book, or a search without one, matches any. */
  find(kind: JobKind, pid?: string | null) {
    return [...this.#jobs].findLast(job => job.kind === kind && (!pid || !job.pid || job.pid === pid))
  }

  update(kind: JobKind, pid: string | null | undefined, update: Update) {
    if (this.#change(kind, pid, update)) this.#timer ??= setTimeout(() => this.#tell(), TELL_MS).unref()
  }

  /** As `update`, but told at once: for a figure that is shown in other places in the same moment. */
  show(kind: JobKind, update: Update) {
    if (this.#change(kind, null, update)) this.#tell()
  }

  #change(kind: JobKind, pid: string | null | undefined, { done = 0, of = 0, pct, phase, paused }: Update) {
    const job = this.find(kind, pid)
    if (!job) return false
    if (of > 0) {
      job.done = clamp(done, 0, of)
      job.of = of
      job.pct = Math.round((100 * job.done) / of)
    }
    if (pct === null) job.pct = null
    else if (pct !== undefined && Number.isFinite(pct)) job.pct = Math.round(100 * clamp(pct, 0, 1))
    if (phase !== undefined) job.phase = phase.slice(0, LONGEST_PHASE)
    if (paused !== undefined) job.paused = paused
    return true
  }

  /** Turns one of the studio's events into its job's numbers. */
  feed<Channel extends keyof Fed>(channel: Channel, news: Fed[Channel]) {
    this.#readers[channel](news)
  }

  readonly #readers: { [Channel in keyof Fed]: (news: Fed[Channel]) => void } = {
    translate: ({ pid, done, of, title, paused = false, note }) =>
      this.update('translate', pid, { done, of, paused, phase: note ?? title }),
    // Each phase counts by itself, as on the Export tab.
    export: ({ fraction, phase }) => this.update('export', null, phase ? { pct: null, phase } : { pct: fraction }),
    notice: notice => this.#hear(notice),
  }

  #hear({ kind, text, pid, paused }: StudioNews['notice']) {
    const running = (first: JobKind, second: JobKind) => (this.find(first) ? first : second)
    if (kind === 'castVoices') this.update(running('teller', 'castVoices'), null, { ...atPiece(text), phase: text })
    if (kind === 'import') this.update(running('newChapters', 'import'), null, { ...piecesRead(text), phase: text })
    if (kind !== 'cast') return
    const book = this.find('cast', pid)?.pid
    const check = book ? this.#options.castCtl(book) : null
    const far = check?.of ? { done: check.i - 1, of: check.of, paused: check.paused } : atPiece(text)
    this.update('cast', pid, { ...far, ...(paused !== undefined && { paused }) })
  }

  #titleOf(pid: string | null) {
    try {
      return pid ? this.#options.title(pid) : ''
    } catch {
      return ''
    }
  }

  #tell() {
    clearTimeout(this.#timer)
    this.#timer = undefined
    this.emit('change', this.list())
  }
}
