// What the page's screens share. A screen that keeps a hand-off of its own here adds it from its own file:
//
//   declare module './page-state.ts' { interface State { exportFmt?: ExportFormat } }

import type { AccountState } from '../../host/account.ts'
import type { ActivityJob } from '../../host/activity.ts'
import type { AudioSettings } from '../../host/prefs.ts'
import type { AudioAnswer } from '../../host/table.ts'
import type { VoiceRow } from '../../studio/types.ts'
import { A } from '../kit/lib.ts'

export type Route = 'library' | 'voices' | 'queue' | 'project' | 'prepare'

export type ProjectTab =
  'chapters' | 'voices' | 'record' | 'export' | 'cast' | 'studio' | 'words' | 'listen' | 'director'

// Answers as the page gets them, with an address beside each file.
export type Book = AudioAnswer<'project.get'>
export type ListedBook = AudioAnswer<'project.list'>[number]
export type Engines = AudioAnswer<'voice.engines'>

/** `note` is the voice engine's own status line, from the last progress event. */
export type Job = AudioAnswer<'record.queue'>['jobs'][number] & { note?: string }
export type Queue = Omit<AudioAnswer<'record.queue'>, 'jobs'> & { jobs: Job[] }

export interface State {
  /** All but empty when the host gave no answer. */
  info: Partial<Omit<AudioAnswer<'app.info'>, 'prefs'>> & { prefs: Partial<AudioSettings> }
  account: AccountState
  route: Route
  /** The book shown while `route` is 'project'. */
  projectId: string
  /** Lasts across books. */
  projectTab: ProjectTab
  settingsTab: string
  /** The book on screen, set by its workspace. */
  project: Book | null
  queue: Queue
  /** These two are null until they are read, and again once they are out of date. */
  engines: Engines | null
  chosen: AudioAnswer<'voice.chosen'> | null
  recent: ListedBook[]
  activity: ActivityJob[]
  /** Voice lists by engine; emptied when Settings closes after a change. */
  voiceCache: Map<string, readonly VoiceRow[]>

  /** The book that Prepare has just made. */
  justMade?: string | null
  /** The chapter that the Studio tool opens, and whether at its first sentence to check. */
  studioChapter?: string | null
  studioJump?: 'problem' | null
}

declare module '../kit/lib.ts' {
  interface Members {
    state: State
  }
}

A.state = {
  info: { prefs: {} },
  account: { signedIn: false },
  route: 'library',
  projectId: '',
  projectTab: 'chapters',
  settingsTab: 'voices',
  project: null,
  queue: { jobs: [], books: [], failed: [], paused: false, running: null, left: null },
  engines: null,
  chosen: null,
  recent: [],
  activity: [],
  voiceCache: new Map(),
}

/** Whether the book is the one on screen; any book when none is named. */
export const showsBook = (pid?: string) => A.state.route === 'project' && (!pid || A.state.projectId === pid)

/** An engine's or online service's name, once the engines are read. */
export function engineName(id: string) {
  const { local = [], services = [] } = A.state.engines ?? {}
  return [...local, ...services].find(engine => engine.id === id)?.name
}
