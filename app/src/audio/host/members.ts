// `ctx.audio`: what the Audio workspace offers the rest of the suite.

import { messageOf } from '../../common/errors.ts'
import { clamp } from '../../common/values.ts'
import type { AudioForAi } from '../../main/ai/types.ts'
import type { TextAi } from '../ai/text-ai.ts'
import type { TakenChanges, WrittenBook } from '../studio/types.ts'
import { narratorAi } from './narrator/ai-setup.ts'
import { serviceOf } from './narrator/choice.ts'
import { revive } from './quit.ts'
import { type AudiobookRow, recentRows, thumbnails } from './rows.ts'
import type { ShareSample } from './share-sample.ts'
import { startRequest } from './start-request.ts'
import { started } from './started.ts'
import type { Host } from './types.ts'
import { isRecording, runningProcess, stopIdleEngine } from './voice-engine.ts'

/** Those that need the studio start it; a failure's message is a sentence for the person. */
export interface Audio extends AudioForAi {
  /** The audiobooks on this computer, newest first: 24 unless told, 500 at most. Only reads the disk. */
  recent(most?: number): Promise<AudiobookRow[]>
  /** Hands the page `{pick}`, `{file}`, `{link}`, `{text}` or `{fromBooks, bookId}`; false when it is none of them. */
  start(what: unknown): Promise<boolean>
  /** Somebody else signed in: the last person's keys go, and the choices that rest on them, and what the page shows of them. */
  reset(): Promise<void>
  /** `file` is a JPEG or PNG picture. */
  setCover(pid: string, file: string): Promise<{ ok: true; title: string }>
  /** Audiobooks or voices were put into their folders from outside the studio. */
  filesArrived(): void
  /** A book written in Write; `from` and `to` are chapter numbers, both included. */
  textBook(id: string | number, from?: number, to?: number): Promise<WrittenBook>
  /** Null when the studio can't start. */
  textAi(): Promise<TextAi | null>
  /** '' when the book has no cover or can't be read. */
  coverFile(pid: string): Promise<string>
  /** The first 20 to 120 seconds of the first recorded chapter, 75 unless told; null when there is none. */
  shareSample(pid: string, secs?: number): Promise<ShareSample | null>
  /** Either may not exist yet. */
  folders(): { projects: string; voices: string }
  /** Stops an idle voice engine outright; false while it works. */
  unloadVoices(): Promise<boolean>
  /** `queued` counts the running job too; `working` counts the long jobs. */
  work(): { recording: boolean; queued: number; installing: boolean; working: number }
  /** Changes were saved into a written book: every audiobook made from it takes them. */
  bookChanged(bookId: string | number): Promise<TakenChanges[]>
}

declare module './table.ts' {
  interface AudioEvents {
    /** `pid` is '' when it is the list that changed. */
    changed: { pid: string; what: 'cover' | 'list' }
  }
}

function busy(host: Host) {
  if (isRecording(host)) return 'An audiobook is still recording'
  if (host.booted?.setups.running()) return 'A narrator voice is still downloading'
  const job = host.booted?.activity.list().at(0)
  return job ? `The audiobook studio is still working (${job.label.toLowerCase()})` : ''
}

/** The books stay on the computer, but their copies and links are each account's own. */
async function changeLibrary(host: Host) {
  const { ctx, folders } = host
  const [last, next] = [ctx.prefs.get('accountId'), ctx.account!.fingerprint()]
  const { Project } = await import('../book/project/project.ts')
  const pids = Project.list(folders.working()).map(({ id }) => id)
  if (pids.length && last !== next) (await started(host)).library.changeAccount(pids, last, next)
}

async function reset(host: Host) {
  const { ctx, prefs, keys, booted, page, aiChanged } = host
  try {
    keys.clear()
  } catch (error) {
    ctx.logger.log('warn', 'audio', `Saved keys were not cleared: ${messageOf(error)}`)
  }
  prefs.set({
    account: null,
    ...(serviceOf(prefs.get('engine')) && { engine: '', defaultVoices: {} }),
    ...(prefs.get('textAi').startsWith('key:') && { textAi: '' }),
  })
  booted?.library.forgetAccount()
  aiChanged()
  booted?.studio.drafts.clear()
  // Its windows, its draft and its way back are the last person's.
  await changeLibrary(host).finally(() => page.current()?.reload())
}

export function audioMembers(host: Host): Audio {
  const { ctx, folders, page } = host
  const covers = thumbnails(ctx.desktop.pictures)

  function revived() {
    revive(host)
    return started(host)
  }
  const ifItStarts = () => started(host).catch(() => null)

  return {
    ai: narratorAi(host),
    async recent(most) {
      const { Project } = await import('../book/project/project.ts')
      const root = folders.working()
      return recentRows(Project.list(root).slice(0, clamp(Number(most) || 24, 1, 500)), covers.coverIn(root))
    },
    async start(what) {
      const request = await startRequest(ctx, what)
      if (request) page.start(request)
      return request !== null
    },
    reset: () => reset(host),
    async setCover(pid, file) {
      const { studio, library } = await revived()
      const { data } = await studio.setCover(pid, file)
      covers.forget()
      library.changed(pid)
      host.listsChanged()
      if (page.isReady()) page.send('changed', { pid, what: 'cover' })
      return { ok: true, title: data.title }
    },
    filesArrived() {
      covers.forget()
      if (page.isReady()) page.send('changed', { pid: '', what: 'list' })
    },
    textBook: async (id, from, to) => (await revived()).studio.textBook(id, from, to),
    textAi: async () => (await ifItStarts())?.textAi ?? null,
    async coverFile(pid) {
      const { studio } = await revived()
      try {
        return studio.project(pid).coverFile ?? ''
      } catch {
        return ''
      }
    },
    async shareSample(pid, secs) {
      const { studio } = await revived()
      return (await import('./share-sample.ts')).shareSample(studio, pid, secs)
    },
    folders: () => ({ projects: folders.projects(), voices: folders.voices }),
    unloadVoices: () => stopIdleEngine(host),
    voicePid: () => (host.engine && runningProcess(host.engine)?.pid) ?? 0,
    voiceBusy: () => !!host.engine?.busy,
    busy: () => busy(host),
    work: () => ({
      recording: isRecording(host),
      queued: host.booted?.studio.recorder.jobs.length ?? 0,
      installing: !!host.booted?.setups.running(),
      working: host.booted?.activity.list().length ?? 0,
    }),
    bookChanged: async bookId => (await ifItStarts())?.studio.bookChanged(bookId) ?? [],
  }
}
