// The suite's own small secrets by name, encrypted with the system's keychain. Where there is none they lie in a file
// that only this user can read, and the log says so.

import { closeSync, fsyncSync, mkdirSync, openSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { isDiskFull, messageOf } from '../../common/errors.ts'
import { ANY } from '../../common/files/form-version.ts'
import { jsonFile } from '../../common/files/json-file.ts'
import type { StringCrypto } from '../../desktop/types.ts'
import type { log } from './logger.ts'

const FILE = 'secrets.json'

export interface Slot {
  get(): string
  set(value: string): void
  clear(): void
}

/** A full disk still takes what is no longer than before, in its place. */
function writeOver(file: string, text: string) {
  const room = statSync(file).size - Buffer.byteLength(text)
  if (room < 0) throw new Error('there is no room for it')
  const handle = openSync(file, 'r+')
  try {
    writeFileSync(handle, text + ' '.repeat(room))
    fsyncSync(handle)
  } finally {
    closeSync(handle)
  }
}

export class Secrets {
  readonly #folder: string
  readonly #file: ReturnType<typeof jsonFile>
  readonly #storage: StringCrypto
  readonly #logger: { log: typeof log }
  #held: Map<string, string> | null = null
  /** As they are stored. A keychain that doesn't answer today may do so at the next start. */
  readonly #outOfReach = new Map<string, unknown>()
  #warned = false

  constructor(folder: string, storage: StringCrypto, logger: { log: typeof log }) {
    this.#folder = folder
    // Also a newer suite's, whose other secrets are carried along: whoever signs out leaves no token behind.
    this.#file = jsonFile(join(folder, FILE), { mode: 0o600, known: ANY })
    this.#storage = storage
    this.#logger = logger
  }

  canEncrypt() {
    try {
      return this.#storage.available()
    } catch {
      return false
    }
  }

  get(name: string) {
    return this.#all().get(name) ?? ''
  }

  /** There is one of that name, which nobody can read now. It stays until another takes its place. */
  isOutOfReach(name: string) {
    this.#all()
    return this.#outOfReach.has(name)
  }

  set(name: string, value: string) {
    const all = this.#all()
    this.#outOfReach.delete(name)
    if (value) all.set(name, value)
    else all.delete(name)
    const encrypt = this.canEncrypt()
    if (!encrypt && value && !this.#warned) {
      this.#warned = true
      const where = 'No system keychain: sign-in tokens are kept in a file only this user can read.'
      this.#logger.log('warn', 'account', where)
    }
    try {
      mkdirSync(this.#folder, { recursive: true })
      const entries = [...all].map(([key, text]) => [key, encrypt ? { enc: this.#encrypt(text) } : { plain: text }])
      const text = JSON.stringify(Object.fromEntries([...this.#outOfReach, ...entries]))
      try {
        this.#file.write(text)
      } catch (error) {
        // Whoever signs out leaves no token behind.
        if (value || !isDiskFull(error)) throw error
        writeOver(join(this.#folder, FILE), text)
      }
    } catch (error) {
      this.#logger.log('error', 'account', `Could not save a sign-in token: ${messageOf(error)}`)
    }
  }

  clear(name: string) {
    this.set(name, '')
  }

  /** One secret by itself; a stored value of another form than the pattern's reads as ''. */
  slot(name: string, pattern?: RegExp): Slot {
    return {
      get: () => {
        const value = this.get(name)
        return pattern && !pattern.test(value) ? '' : value
      },
      set: value => this.set(name, value),
      clear: () => this.clear(name),
    }
  }

  #encrypt(text: string) {
    return Buffer.from(this.#storage.encrypt(text)).toString('base64')
  }

  #all() {
    if (this.#held) return this.#held
    this.#held = new Map()
    const encrypted = this.canEncrypt()
    for (const [name, entry] of Object.entries(this.#file.read() ?? {})) {
      const text = this.#read(entry, encrypted)
      if (text) this.#held.set(name, text)
      else this.#outOfReach.set(name, entry)
    }
    return this.#held
  }

  /** What another keychain or another user encrypted counts as not there. */
  #read(entry: unknown, encrypted: boolean) {
    const { enc, plain } = (entry ?? {}) as { enc?: unknown; plain?: unknown }
    if (typeof enc !== 'string') return typeof plain === 'string' ? plain : ''
    if (!encrypted) return ''
    try {
      return this.#storage.decrypt(Buffer.from(enc, 'base64'))
    } catch {
      return ''
    }
  }
}
