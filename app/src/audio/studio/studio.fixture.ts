// A real studio in a folder of its own: FFmpeg, the stand-in voice, and a scripted text AI, account and web.

import { existsSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { installPack, type Steering, steer, voicesInside } from '../../../stand-ins/voice/index.ts'
import { pc } from '../../../test/computers.ts'
import { ownFile } from '../../common/places.ts'
import { TextAi } from '../ai/text-ai.ts'
import { tempo } from '../render/export/index.ts'
import { VoiceLibrary } from '../voice/library.ts'
import { Services } from '../voice/online/services.ts'
import { VoicePack } from '../voice/pack/pack.ts'
import { Studio } from './studio.ts'
import type { SettingsPatch, StudioNews, StudioOptions } from './types.ts'

/** Answers a question to the text AI; what is no text is sent as JSON. */
export type Writer = (question: string, signal?: AbortSignal) => unknown

type News = { [Name in keyof StudioNews]: StudioNews[Name][] }

export interface SpokenItem {
  id: string
  text: string
  seed: number
  voice: Record<string, unknown>
  parts?: { text: string; out: string | null }[]
  speed?: number
  rate?: string
}

const NO_KEYS = { has: () => false, get: () => '', extra: () => ({}), set() {}, remove() {} }
const offline = () => Promise.reject(new TypeError('fetch failed'))

/** Given the `home` of an earlier one, it is that studio's next run. The voice speaks in tones until steered otherwise. */
export function makeStudio({
  home = mkdtempSync(join(tmpdir(), 'studio-')),
  ...own
}: Partial<StudioOptions> & { home?: string } = {}) {
  const paths = {
    userData: join(home, 'audio'),
    projects: join(home, 'Audiobooks'),
    cache: join(home, 'audio/cache'),
    resources: ownFile('../resources'),
    voicePack: join(home, 'audio/voice-pack'),
    voiceModels: join(home, 'audio/voice-models'),
  }
  if (!existsSync(paths.voiceModels)) {
    mkdirSync(paths.voiceModels, { recursive: true })
    steer(paths.voiceModels, { tones: true })
    installPack(paths.voicePack)
  }
  const prefs: Record<string, unknown> = { engine: 'kokoro', textAi: 'none' }
  const logged: string[] = []
  const logger = { log: (...words: string[]) => void logged.push(words.join(' ')) }
  const engine = voicesInside(paths.voiceModels)
  const asked: string[] = []
  let writer: Writer = () => ({})

  const textAi = new TextAi({
    keys: NO_KEYS,
    fetch: offline,
    prefs: { get: key => prefs[key] },
    logger,
    localAi: () => ({
      active: () => ({ name: 'Stand-in' }),
      async complete({ messages }, { signal }) {
        asked.push(messages.map(({ content }) => content).join('\n'))
        const answer = await writer(asked[asked.length - 1], signal)
        return { content: typeof answer === 'string' ? answer : JSON.stringify(answer) }
      },
    }),
  })
  const studio = new Studio({
    paths,
    prefs: { get: key => prefs[key], set: patch => Object.assign(prefs, patch) },
    logger,
    account: { callQ: async () => ({ status: 0, json: null }) },
    services: new Services({ keys: NO_KEYS, fetch: offline }),
    textAi,
    voices: new VoiceLibrary({
      starterDir: join(paths.resources, 'voices'),
      myDir: join(paths.userData, 'voices'),
      cacheDir: paths.cache,
      tempo,
    }),
    pack: new VoicePack({ root: paths.voicePack, fetch: offline }),
    getEngine: () => engine,
    hasModel: repo => existsSync(join(paths.voiceModels, 'hub', `models--${repo.replaceAll('/', '--')}`)),
    fetch: offline,
    hardware: async () => pc(16),
    ...own,
  })
  const news: News = { pack: [], download: [], record: [], line: [], export: [], notice: [], translate: [] }
  for (const [name, list] of Object.entries(news) as [keyof News, unknown[]][])
    studio.on(name, (payload: unknown) => list.push(structuredClone(payload)))

  /** Settles when nothing records and nothing can start. */
  async function idle() {
    const { recorder } = studio
    if (!recorder.running && !recorder.jobs.length) return
    await new Promise(resolve => {
      recorder.once('idle', resolve)
      recorder.kick()
    })
  }

  return {
    studio,
    home,
    prefs,
    logged,
    news,
    engine,
    /** Every question to the text AI. */
    asked,
    idle,
    /** Everything the voice was given to say. */
    spoken: () => engine.sent.flatMap(({ cmd, items }) => (cmd === 'speak' ? (items as SpokenItem[]) : [])),
    steer: (steering: Steering) => steer(paths.voiceModels, { tones: true, ...steering }),
    /** Chooses a text AI on this computer. */
    answerWith(answer: Writer) {
      prefs.textAi = 'local'
      writer = answer
    },
    /** A book of these chapters by title, or of "Chapter 1" …, brought in as a person would. */
    async book(chapters: readonly string[] | Record<string, string>, settings: SettingsPatch = {}) {
      const titled = Array.isArray(chapters)
        ? chapters.map((text, n) => [`Chapter ${n + 1}`, text])
        : Object.entries(chapters)
      const { draftId } = await studio.importDraft({ kind: 'paste', text: 'A first chapter.', title: 'The Ninth Boat' })
      const { id: pid, chapters: made } = await studio.createFromDraft(draftId, { author: 'Jane Doe' })
      await studio.removeChapter(pid, made[0].id)
      for (const [title, text] of titled) await studio.addChapter(pid, title, text)
      const summary = await studio.update(pid, { settings: { sayChapterTitles: true, ...settings } })
      return { pid, cids: summary.chapters.map(({ id }) => id), dir: summary.dir }
    },
    /** Records what a book needs, and waits for it. */
    async record(pid: string) {
      await studio.record({ pid })
      await idle()
    },
    async remove() {
      studio.recorder.close()
      studio.stopAll()
      studio.engineCancel()
      // A job that is cut off may still be writing.
      for (let n = 0; studio.recorder.running && n < 200; n++) await new Promise(resolve => setTimeout(resolve, 25))
      rmSync(home, { recursive: true, force: true })
    },
  }
}
