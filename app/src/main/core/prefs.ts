// The suite's own settings, in one file. A value is kept only when it is of its default's kind, so a damaged or
// hand-edited file never gives a module something else; what an object holds is its owner's to check.

import { randomBytes } from 'node:crypto'
import { WORKSPACES } from './config.ts'
import { settingsFile } from './settings-file.ts'

type Entries = Readonly<Record<string, unknown>>

/** The signed-in person's: the next one begins with these. */
const OF_THE_PERSON = {
  /** First-run step: 'account', 'purpose', 'ai', 'done'. */
  step: 'account',
  onboarded: false,
  purpose: '',
  /** Workspaces whose AI was set up or passed over at least once. */
  aiSeen: {} as Entries,
  /** How each workspace's AI runs: 'local', 'own_key', 'plan' or ''. */
  routes: {} as Entries,
  /** The 18+ answer that allows uncensored writers. */
  adultOk: false,
  /** The last page of each site workspace. */
  lastUrl: {} as Entries,
  /** The screen each workspace was left on. */
  lastPlace: {} as Entries,
}

/** The computer user's, whoever is signed in. */
const OF_THE_COMPUTER = {
  appearance: 'system',
  workspace: 'write',
  sidebar: true,
  /** This install's id; the site keeps one Local AI line for each. */
  appId: '',
  /** Fingerprint of the signed-in account. */
  accountId: '',
  /** While somebody else signs in: by room, the fingerprint of who has it already. */
  movedIn: {} as Entries,
  /** The last sign-in here still lacks its two-step code. */
  needs2fa: false,
  /** Interface size of the manga studio's pages, -1 to 2. */
  uiZoom: 0,
  usageCounts: true,
  seenVersion: '',
  /** By path: files that a title out of a backup names, and nobody has chosen here. */
  unchosenManuscripts: {} as Entries,
  backup: { folder: '', every: 'off', last: 0, audio: true, books: true } as Entries,
}

const DEFAULTS = { ...OF_THE_PERSON, ...OF_THE_COMPUTER }

export type Settings = typeof DEFAULTS
type Key = keyof Settings

const KEYS = Object.keys(DEFAULTS) as Key[]
const APPEARANCES = ['system', 'light', 'dark']

const kind = (value: unknown) => (Array.isArray(value) ? 'list' : value === null ? 'null' : typeof value)
const fits = (key: Key, value: unknown) => kind(value) === kind(DEFAULTS[key])

export class Prefs {
  readonly data: Settings = structuredClone(DEFAULTS)
  readonly #file: ReturnType<typeof settingsFile>

  constructor(folder: string) {
    this.#file = settingsFile(folder, 'prefs.json', 'settings')
    const stored = this.#file.read()
    for (const key of KEYS) if (Object.hasOwn(stored, key)) this.#take(key, stored[key])

    if (!APPEARANCES.includes(this.data.appearance)) this.data.appearance = 'system'
    if (!WORKSPACES.some(ws => ws === this.data.workspace)) this.data.workspace = 'write'
    if (!/^[0-9a-f]{32}$/.test(this.data.appId)) {
      this.data.appId = randomBytes(16).toString('hex')
      this.save()
    }
  }

  get<K extends Key>(key: K): Settings[K] {
    return this.data[key]
  }

  /** Takes what fits and passes over the rest; writes only when something changed. */
  set(patch: { readonly [K in Key]?: unknown }): Settings {
    let changed = false
    for (const key of KEYS) if (Object.hasOwn(patch, key)) changed = this.#take(key, patch[key]) || changed
    if (changed) this.save()
    return this.data
  }

  /** Somebody else is signed in, and begins the first run after that. */
  forgetPerson() {
    this.set({ ...structuredClone(OF_THE_PERSON), step: 'purpose' })
  }

  /** Sets one entry of an object setting. */
  setIn(key: Key, sub: string, value: unknown): Settings {
    const held: unknown = this.data[key]
    return this.set({ [key]: { ...(kind(held) === 'object' ? (held as Entries) : {}), [sub]: value } })
  }

  save() {
    this.#file.write(this.data)
  }

  #take(key: Key, value: unknown) {
    if (!fits(key, value) || JSON.stringify(value) === JSON.stringify(this.data[key])) return false
    Object.assign(this.data, { [key]: value })
    return true
  }
}
