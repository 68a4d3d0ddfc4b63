// The real host and studio in the whole main process, on the recording desktop, with the stand-ins for voices, writer
// and site. For tests, and for scripts that put a page in front of it.
//
//   const audio = await audioSuite({ signedIn: true })
//   const { id } = await audio.sampleBook('recorded')        also 'made' and 'cast'; `prepared()` for a draft
//   await audio.call('project.get', id)                      typed by the table, and copied as over the wire
//   audio.heard('record'); audio.onEvent((channel, payload) => …); await audio.media(take.url)
//   audio.steer({ faults: [{ does: 'misread', text: 'fog', as: 'dog' }] })
//   await audio.close()                                      and `await closeWorld()` after the last
//
// The suite reads the site's address once. Import this file first, and whatever leads to main/core by `await import()`.

import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Person } from '../../../stand-ins/site/people.ts'
import { installInstaller, type Steering, steer } from '../../../stand-ins/voice/index.ts'
import { startWorld } from '../../../stand-ins/world.ts'
import { handMade } from '../../../test/books/epub.ts'
import { STORY } from '../../../test/books/story.ts'
import { browse } from '../../../test/desktop/browsing.ts'
import { type TestDesktop, testDesktop } from '../../../test/desktop.ts'
import { sleep } from '../../common/time.ts'
import { answerScheme } from '../../desktop/chromium/own-pages/scheme-answer.ts'
import type { Hardware } from '../../local-ai/types.ts'
import type { AudioBridge, AudioEvents } from './table.ts'

const home = mkdtempSync(join(tmpdir(), 'audio-'))
const template = join(home, 'template')

/** One for all suites of a process: they share the site, as a person's computers do. */
export const world = await startWorld(template, { models: true, voices: true })
Object.assign(process.env, world.env)
// Each suite has its voices in its own profile.
for (const name of ['XA_VOICE_PACK', 'XA_VOICE_MODELS', 'XA_VOICE_PYTHON', 'HF_HUB_CACHE', 'HF_HOME'])
  delete process.env[name]

export async function closeWorld() {
  await world.close()
  rmSync(home, { recursive: true, force: true })
}

export interface AudioSuiteOptions {
  /** True: as somebody new. */
  signedIn?: boolean | Person
  /** False: no voice pack and no engine chosen. Else Kokoro is set up, and hums in place of speaking. */
  voices?: boolean
  /** A writer is downloaded and in use. */
  writer?: boolean
  /** What the studio takes this computer for; 16 cores and no graphics card unless told. */
  computer?: Partial<Hardware>
  /** An earlier suite's, to start again where it ended. */
  profile?: string
  /** Has its turn before the suite starts. */
  prepare?: (profile: string, desktop: TestDesktop) => unknown
}

type Heard = { [Channel in keyof AudioEvents]: { channel: Channel; payload: AudioEvents[Channel] } }[keyof AudioEvents]

const COMPUTER: Partial<Hardware> = { ramGB: 32, cpu: { model: 'Test', cores: 16 }, gpus: [], appleSilicon: false }
const PATIENCE_MS = 60_000

/** What the look finds, once it finds something. */
export async function until<Found>(look: () => Found | Promise<Found>) {
  for (const end = performance.now() + PATIENCE_MS; performance.now() < end; await sleep(20)) {
    const found = await look()
    if (found) return found
  }
  throw new Error(`Waited in vain for ${look}`)
}

let people = 0
export const somebodyNew = () => world.services.people.add(`listener${++people}@quillane.example`, 'quiet as a page')

function newProfile({ voices = true, writer = false }: AudioSuiteOptions) {
  const profile = mkdtempSync(join(home, 'profile-'))
  const copy = (folder: string) => cpSync(join(template, folder), join(profile, folder), { recursive: true })
  copy(voices ? 'audio' : 'audio/voice-models')
  if (!voices) {
    rmSync(join(profile, 'audio/voice-models/hub'), { recursive: true })
    installInstaller(join(profile, 'audio/voice-pack'))
  }
  for (const name of writer ? [''] : ['catalog-v2.json', 'catalog-v2.json.sig']) copy(`local-models/${name}`)
  steer(join(profile, 'audio/voice-models'), { tones: true })
  return profile
}

function browsingDesktop(profile: string) {
  const desktop = testDesktop({ userData: profile })
  browse(desktop)
  const { load } = desktop.answers
  desktop.answers.load = (page, address, how) => (address.startsWith('file:') ? address : load(page, address, how))
  return desktop
}

const LAST_WORDS = [
  '“Forty sacks, Osric?” asked Mrs. Thorne at the gate.',
  '“Forty,” said Osric.',
  '“You are a poor liar,” said Mrs. Thorne.',
  '“I have had little practice,” said Osric.',
  '“Then come in and have your tea,” said Mrs. Thorne.',
  '“Gladly,” said Osric, and he did.',
]

/** "The Salt Road": three short chapters. Osric and Mrs. Thorne are its main characters, the girl a minor one. */
function sampleEpub() {
  const { title, paragraphs } = STORY.chapters[2]
  const body = [...paragraphs, ...LAST_WORDS].map(text => `<p>${text}</p>`).join('')
  return handMade({ 'OEBPS/text/chapter 3.xhtml': `<html><body><h1>${title}</h1>${body}</body></html>` })
}

function sampleBooks(call: AudioBridge['call'], profile: string) {
  async function prepared() {
    const path = join(profile, 'The Salt Road.epub')
    writeFileSync(path, sampleEpub())
    return call('import.draft', { kind: 'file', path })
  }

  /** Waits until the queue holds nothing that may run. */
  const recordingEnded = () =>
    until(async () => {
      const queue = await call('record.queue')
      return queue.jobs.every(({ held }) => held) ? queue : null
    })

  /** 'made' is read by one narrator. The other two have their cast; a recorded book's chapters are not checked yet. */
  async function sampleBook(state: 'made' | 'cast' | 'recorded' = 'made') {
    const { id } = await call('import.create', (await prepared()).draftId)
    if (state !== 'made') await call('cast.scan', id, { ai: false })
    if (state === 'recorded') {
      await call('review.mode', id, 'later')
      await call('record.start', { pid: id })
      const [failed] = (await recordingEnded()).failed
      if (failed) throw new Error(`The sample book was not recorded: ${failed.error}`)
    }
    return call('project.get', id)
  }

  return { prepared, sampleBook, recordingEnded }
}

export async function audioSuite(options: AudioSuiteOptions = {}) {
  const profile = options.profile ?? newProfile(options)
  const desktop = browsingDesktop(profile)
  process.env.QF_USER_DATA_DIR = profile
  process.env.QF_QA_VOICE_HW = JSON.stringify({ ...COMPUTER, ...options.computer })
  await options.prepare?.(profile, desktop)
  const suite = await (await import('../../../test/suite.ts')).testSuite(desktop)
  const { ctx } = suite

  async function signIn({ email, password }: Person) {
    await suite.ask('account.signIn', { email, password })
    await until(() => ctx.account?.hasSiteToken())
  }
  const person = options.signedIn === true ? somebodyNew() : options.signedIn || null
  if (person) await signIn(person)

  await suite.ask('nav.open', 'audio')
  const page = suite.page('audio')
  await until(() => page.address())
  const listeners = new Set<(channel: string, payload: unknown) => void>()
  const { send } = page
  page.send = (name, message) => {
    send(name, message)
    const { channel, payload } = structuredClone(message) as Heard
    for (const listener of listeners) listener(channel, payload)
  }

  /** Any request at all, as a page that went wrong might send it. */
  const callAnyhow = async (method: unknown, ...args: unknown[]) =>
    structuredClone(await desktop.request(page, 'xa:call', structuredClone([method, args])))
  const call = callAnyhow as AudioBridge['call']

  return {
    ctx,
    desktop,
    page,
    profile,
    person,
    signIn,
    call,
    callAnyhow,
    ...sampleBooks(call, profile),
    /** What the shell page asks, and what it was told as [channel, payload]. */
    shell: { ask: suite.ask, events: suite.events },
    /** What the audiobook page was told on a channel, in order. */
    heard: <Channel extends keyof AudioEvents>(channel: Channel) =>
      page.sent
        .map(({ args: [message] }) => message as Heard)
        .filter(message => message.channel === channel)
        .map(({ payload }) => payload as AudioEvents[Channel]),
    onEvent(listener: (channel: string, payload: unknown) => void) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    /** Loads an `xa-media:` address as the page would, with byte ranges. */
    media: (address: string, headers: Record<string, string> = {}) =>
      answerScheme(asked => desktop.partition('').open(address, asked), { method: 'GET', address, headers, page }),
    /** What goes wrong with the voices from now on; `tones: false` has them really speak. */
    steer: (steering: Steering) => steer(join(profile, 'audio/voice-models'), { tones: true, ...steering }),
    /** Quits without asking. The profile stays until the world is closed. */
    async close() {
      ctx.quitting = true
      desktop.app.quit()
      await until(() => desktop.state.ended !== null)
    },
  }
}

export type AudioSuite = Awaited<ReturnType<typeof audioSuite>>
