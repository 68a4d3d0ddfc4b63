// Where a book stands: what is recorded, which steps are done, and what to do next.

import type { ChapterRow, Stats } from '../../studio/types.ts'
import type { Book, Engines, ProjectTab, Queue } from '../frame/page-state.ts'
import { type Step, TOOLS } from './tabs.ts'

export const recordedOf = (stats: Stats) => stats.ok + (stats.flagged || 0)

/** What a recording would take. The studio says it: a sentence may have changed and be kept as it is. */
export const toRecordOf = (stats: Stats) => stats.toRecord

/** What the button to the Record step says. */
export const toRecordingWords = ({ id, stats }: Book, queue: Queue) =>
  toRecordOf(stats) && !jobsOf(queue, id).length ? 'Next: record the book' : 'Next: the recording'

/** In seconds, as it was joined last; until then, as its sentences and pauses add up. */
export const lengthOf = ({ stats, renderedSecs }: Pick<ChapterRow, 'stats' | 'renderedSecs'>) =>
  renderedSecs || stats.seconds

export const jobsOf = (queue: Queue, pid: string) => queue.jobs.filter(job => job.pid === pid)

const DONE: Record<Step, (book: Book) => boolean> = {
  chapters: ({ chapters, stats }) => chapters.length > 0 && stats.lines > 0,
  voices: ({ stats, data: { settings, cast } }) =>
    stats.lines > 0 && !!settings.engine && recordedOf(stats) > 0 && (settings.mode !== 'cast' || cast.length > 0),
  record: ({ stats }) => stats.lines > 0 && toRecordOf(stats) === 0,
  export: ({ data }) => !!data.lastExport,
}

export const stepDone = (step: Step, book: Book) => DONE[step](book)

export const toolsShown = (book: Book, tab: ProjectTab): readonly ProjectTab[] =>
  book.data.settings.mode === 'cast' || tab === 'cast' ? ['cast', ...TOOLS] : TOOLS

/** Until the engines are read, a book's engine is taken to be there. */
export function isVoiceReady(book: Book, engines: Engines | null) {
  const { engine } = book.data.settings
  if (!engine || !engines) return !!engine
  return (
    engines.local.some(({ id, ready }) => id === engine && ready) ||
    engines.services.some(({ id, connected }) => id === engine && connected)
  )
}

export type MainAction = 'recording' | 'voice' | 'record' | 'export' | null

export function headAction(book: Book, tab: ProjectTab, queue: Queue, engines: Engines | null): MainAction {
  if (jobsOf(queue, book.id).length) return 'recording'
  if (tab === 'record') return null
  if (!isVoiceReady(book, engines)) return tab === 'voices' ? null : 'voice'
  if (toRecordOf(book.stats)) return 'record'
  return tab === 'export' ? null : 'export'
}
