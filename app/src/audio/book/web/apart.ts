// Web pages are read in a thread of their own: one of several megabytes takes seconds, and a broken or hostile one
// may take for ever or all memory. Such a page counts as one without a story.

import type { Worker } from 'node:worker_threads'
import { startWorker } from '../../../common/worker.ts'
import { noList } from './lists.ts'
import { emptyLook } from './look.ts'
import type { Report, TaskName, Tasks } from './pages.worker.ts'
import { emptyPage } from './record.ts'

const LONGEST_MS = 60_000
const IDLE_MS = 60_000
const MEMORY_MB = 1500

interface Thread {
  worker: Worker
  /** Hears what became of the page under way; null: the thread ended. */
  settle: (report: Report | null) => void
}

let thread: Thread | null = null
let line: Promise<unknown> = Promise.resolve()
let idle: NodeJS.Timeout | undefined

function begin() {
  const worker = startWorker('audio/book/web/pages.worker.ts', {
    resourceLimits: { maxOldGenerationSizeMb: MEMORY_MB, maxYoungGenerationSizeMb: 32 },
  })
  const begun: Thread = { worker, settle: () => {} }
  worker.on('message', (report: Report) => begun.settle(report))
  worker.on('error', () => begun.settle(null))
  worker.on('exit', () => begun.settle(null))
  return begun
}

function end() {
  void thread?.worker.terminate()
  thread = null
}

async function run<Name extends TaskName>(
  name: Name,
  args: Parameters<Tasks[Name]>,
  otherwise: () => ReturnType<Tasks[Name]>,
) {
  clearTimeout(idle)
  thread ??= begin()
  const { worker } = thread
  worker.ref()
  const late = setTimeout(() => thread?.settle(null), LONGEST_MS)
  const report = await new Promise<Report | null>(resolve => {
    thread!.settle = resolve
    worker.postMessage({ name, args })
  })
  clearTimeout(late)
  if (report) worker.unref()
  else end()
  idle = setTimeout(end, IDLE_MS).unref()
  return report && 'answer' in report ? (report.answer as ReturnType<Tasks[Name]>) : otherwise()
}

/** One page after the other, so that each has its whole time. */
function next<Name extends TaskName>(
  name: Name,
  args: Parameters<Tasks[Name]>,
  otherwise: () => ReturnType<Tasks[Name]>,
): Promise<ReturnType<Tasks[Name]>> {
  const turn = line.then(() => run(name, args, otherwise))
  line = turn
  return turn
}

/** The readers of one page, as in their own files; none of them ever fails. */
export const apart = {
  page: (html: string, url: string) => next('page', [html, url], () => emptyPage(url)),
  list: (html: string, url: string, least?: number) => next('list', [html, url, least], noList),
  look: (html: string, url: string, selected = '') => next('look', [html, url, selected], emptyLook),
  text: (html: string) => next('text', [html], () => ''),
}
