import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { type Steering, voiceHome, voicesInside } from '../../../../stand-ins/voice/index.ts'
import { Project } from '../../book/project/project.ts'
import type { Settings } from '../../book/project/records.ts'
import { VoiceLibrary } from '../../voice/library.ts'
import { type JobRequest, Recorder, type RecorderEvents, type RecorderOptions } from './recorder.ts'

/** A book of one chapter, with a recorder whose voices speak in tones. */
export function studio(paragraphs: string[], settings: Partial<Settings> = {}, options: Partial<RecorderOptions> = {}) {
  const home = voiceHome()
  const project = Project.create(join(home.home, 'books'), {
    title: 'The Lamp',
    chapters: [{ title: 'One', text: paragraphs.join('\n\n') }],
  })
  Object.assign(project.data.settings, { engine: 'kokoro' }, settings)
  project.data.settings.voices.narrator ??= 'kokoro:af_heart'
  project.refreshAll()
  project.save()
  const chapter = project.chapter(project.data.chapters[0].id)
  const starterDir = join(home.home, 'starter')
  mkdirSync(starterDir)
  const engine = voicesInside(home.models)
  const logged: string[] = []
  const recorder = new Recorder({
    engine,
    voices: new VoiceLibrary({ starterDir, myDir: join(home.home, 'my') }),
    openProject: () => project,
    stateFile: join(home.home, 'queue.json'),
    logger: { log: (level, source, message) => logged.push(`${level} ${source} ${message}`) },
    ...options,
  })
  return {
    home,
    project,
    chapter,
    recorder,
    engine,
    logged,
    sent: (cmd: string) => engine.sent.filter(order => order.cmd === cmd) as unknown as SentBatch[],
    steer: (steering: Steering) => home.steer(steering),
    statuses: () => chapter.lines.map(line => line.status).join(' '),
    /** Records, and gives the job as it ended. */
    async record(request: Partial<JobRequest> = {}) {
      const ended = new Promise<RecorderEvents['job'][0]>(resolve => {
        recorder.on('job', function heard(event) {
          if (event.state === 'queued' || event.state === 'running') return
          recorder.off('job', heard)
          resolve(event)
        })
      })
      recorder.add({ pid: project.data.id, cid: chapter.id, ...request })
      const { job, state } = await ended
      return { state, error: 'error' in job ? job.error : undefined, job }
    },
    remove: home.remove,
  }
}

interface SentItem {
  id: string
  text: string
  seed: number
  voice: Record<string, unknown>
  parts?: { id: string | null; text: string; out: string | null }[]
  out?: string
  speed?: number
  rate?: string
  steady?: boolean
}

export interface SentBatch {
  items: SentItem[]
  batch?: number
  variant?: string
  hint?: string
  whisper?: string
}
