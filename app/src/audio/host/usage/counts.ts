// What the page's requests and the studio's recordings add to the usage counts.

import { isCancelled, messageOf } from '../../../common/errors.ts'
import { listOf, recordOf, stringOf } from '../../../common/values.ts'
import type { Hardware } from '../../../local-ai/types.ts'
import type { BookSummary, RecordNews } from '../../studio/types.ts'
import type { AudioApi } from '../table.ts'
import { engineLabel, formatLabel, sourceLabel } from './events.ts'
import type { Usage } from './usage.ts'

export interface CountedStudio {
  readonly hwInfo: Partial<Hardware> | null
  summary(pid: unknown): Promise<BookSummary>
  on(event: 'record', listener: (news: RecordNews) => void): unknown
}

type Args = readonly unknown[]
type ByRequest<Count> = Partial<Record<keyof AudioApi, Count>>

/** The author's to choose again, not a fault. */
const MISSING_VOICE = /^A voice this book uses is missing/

const sum = (numbers: readonly number[]) => numbers.reduce((total, n) => total + n, 0)
const chaptersOf = (answer: unknown) => listOf(recordOf(answer).chapters).map(recordOf)
const downloadLabel = (what: unknown) => (/check|listen|whisper/i.test(stringOf(what)) ? 'listener' : 'voices')

function acceleration({ accel, appleSilicon }: Partial<Hardware>, card?: { vendor: string }) {
  if (accel === 'metal' || appleSilicon) return 'metal'
  if (card?.vendor === 'NVIDIA') return 'cuda'
  return accel === 'cpu' || !card ? 'cpu' : 'other'
}

export function studioCounts(usage: Usage, studio: CountedStudio) {
  const startedAt = new Map<string, number>()
  let isComputerCounted = false
  let lastSource = 'other'

  const summaryOf = (pid: unknown) => studio.summary(pid).catch(() => null)

  function hardware(record: Partial<Hardware> | null) {
    if (isComputerCounted || !record?.ramGB) return
    const cards = (record.gpus ?? []).filter(({ integrated, vramGB }) => !integrated && vramGB > 0)
    const [card] = cards.sort((a, b) => b.vramGB - a.vramGB)
    const { ramGB, cpu, diskFreeGB } = record
    isComputerCounted = usage.add('hardware', acceleration(record, card), ramGB, card?.vramGB, cpu?.cores, diskFreeGB)
  }

  /** Its joined chapters, or all of them when none is, and their seconds. */
  async function book(pid: unknown) {
    const chapters = (await summaryOf(pid))?.chapters ?? []
    const joined = chapters.filter(({ rendered }) => rendered)
    return [joined.length || chapters.length, Math.round(sum(joined.map(({ renderedSecs }) => renderedSecs)))]
  }

  function problem(kind: string, screen: string, error: unknown) {
    usage.problem(kind, messageOf(error), { screen, stack: error instanceof Error ? error.stack : undefined })
  }

  const worked: ByRequest<(args: Args, answer: unknown) => unknown> = {
    'voice.engines': () => hardware(studio.hwInfo),
    'import.draft': ([source]) => {
      lastSource = sourceLabel(recordOf(source).kind)
    },
    'import.create': (_, made) => {
      const words = chaptersOf(made).map(chapter => Number(chapter.words) || 0)
      usage.add('book_new', lastSource, words.length, sum(words) / 1000)
      usage.soon()
    },
    'library.get': () => usage.add('library', 'get'),
    'library.save': () => usage.add('library', 'save'),
    'library.share': () => usage.add('library', 'share'),
    'library.backup': () => usage.add('library', 'audio'),
    'cast.scan': (_, found) => usage.add('cast', '', listOf(recordOf(found).cast).length),
    'voice.design': () => usage.add('voice', 'designed'),
    'voice.import': () => usage.add('voice', 'cloned'),
    'project.translate': (_, copy) => usage.add('translate', '', chaptersOf(copy).length),
    'account.browser': (_, state) => recordOf(state).signedIn && usage.add('signin', 'browser'),
    'account.signOut': () => usage.add('signin', 'out'),
    'voice.install': ([what]) => usage.add('download', downloadLabel(what)),
    'export.book': async ([pid, options]) => {
      usage.add('export', formatLabel(recordOf(options).format), ...(await book(pid)))
      usage.soon()
    },
  }

  const failed: ByRequest<(args: Args, error: unknown) => void> = {
    'voice.install': ([what], error) => {
      usage.add('download', downloadLabel(what), 0, 0, 1)
      problem('download', 'voices', error)
    },
    'export.book': ([, options], error) => {
      // A question to the author.
      if (recordOf(error).notReady) return
      usage.add('export', formatLabel(recordOf(options).format), 0, 0, 1)
      problem('export', 'export', error)
      usage.soon()
    },
    'render.chapter': (_, error) => problem('export', 'render', error),
  }

  /** Hears of every request when it has ended; never rejects. */
  async function called(method: keyof AudioApi, args: Args, answer: unknown, error?: unknown) {
    if (!usage.enabled() || isCancelled(error)) return
    try {
      await (error === undefined ? worked[method]?.(args, answer) : failed[method]?.(args, error))
    } catch {}
  }

  async function hear(news: RecordNews) {
    if (news.type === 'error') {
      if (news.memory) usage.add('memory_low', 'stopped')
      if (!MISSING_VOICE.test(news.error)) usage.problem('engine', news.error, { screen: 'record' })
    }
    if (news.type !== 'job' || news.state === 'queued') return
    const { job, state } = news
    if (state === 'running') return void startedAt.set(job.id, Date.now())
    const took = (Date.now() - (startedAt.get(job.id) ?? Date.now())) / 1000
    startedAt.delete(job.id)
    if (state !== 'done' || !('pid' in job) || !usage.enabled()) return
    const summary = await summaryOf(job.pid)
    const retakes = job.lineIds?.length ?? 0
    const secs = retakes ? 0 : summary?.chapters.find(({ id }) => id === job.cid)?.renderedSecs
    usage.add('recorded', engineLabel(summary?.data.settings.engine), !retakes, secs, took, retakes)
    usage.soon()
  }

  return { called, hardware, book, watch: () => void studio.on('record', news => hear(news).catch(() => {})) }
}

export type StudioCounts = ReturnType<typeof studioCounts>
