// What belongs to somebody who is not signed in now waits for their return, sealed: nobody reads it by looking into the
// profile. The key lies with the sign-in tokens.

import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readdir, readFile, rename, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { saveWhole } from '../../common/files/atomic-file.ts'
import { parseJson } from '../../common/files/json.ts'
import { isRecord, recordOf } from '../../common/values.ts'
import { log } from './logger.ts'
import type { Secrets } from './secrets.ts'

const CIPHER = 'aes-256-gcm'
const KEY = /^[\w-]{43}$/
/** Of the number used once, and of the seal. */
const [ONCE, SEAL] = [12, 16]
const PERSON = /^[0-9a-f]{24}$/
const NAME = /^\w[\w.-]{0,100}$/
/** What could not be opened when something newer came under its name. */
const EARLIER = /\.earlier-\d+$/

function opened(sealed: Buffer, key: Buffer) {
  const cipher = createDecipheriv(CIPHER, key, sealed.subarray(0, ONCE))
  cipher.setAuthTag(sealed.subarray(ONCE, ONCE + SEAL))
  return Buffer.concat([cipher.update(sealed.subarray(ONCE + SEAL)), cipher.final()])
}

/** `person` is an account's fingerprint. */
export function setAside(profile: string, secrets: Secrets) {
  /** While the keychain doesn't answer, what is sealed gets a further key, and the earlier ones stay for the rest. */
  function keys() {
    const known: Buffer[] = []
    for (let n = 1; ; n++) {
      const name = n === 1 ? 'aside' : `aside-${n}`
      const slot = secrets.slot(name, KEY)
      if (slot.get()) known.push(Buffer.from(slot.get(), 'base64url'))
      else if (!secrets.isOutOfReach(name)) return { known, free: slot }
    }
  }

  function keyToSeal() {
    const { known, free } = keys()
    if (!known.length) free.set(randomBytes(32).toString('base64url'))
    return known[0] ?? Buffer.from(free.get(), 'base64url')
  }

  function folderOf(person: string) {
    if (!PERSON.test(person)) throw new Error('Nobody is named by that.')
    return join(profile, 'aside', person)
  }

  function fileOf(person: string, name: string) {
    if (!NAME.test(name)) throw new Error(`Nothing can wait as “${name}”.`)
    return join(folderOf(person), name)
  }

  /** Newest first. */
  async function layersOf(file: string) {
    const names = await readdir(dirname(file)).catch(() => [])
    const earlier = names.filter(name => EARLIER.test(name) && name.replace(EARLIER, '') === basename(file))
    return [basename(file), ...earlier.sort().reverse()].map(name => join(dirname(file), name))
  }

  /** Null when there is none, or its key is out of reach. */
  async function read(file: string) {
    const sealed = await readFile(file).catch(() => null)
    if (!sealed) return null
    for (const key of keys().known) {
      try {
        return opened(sealed, key)
      } catch {
        // Another one may fit.
      }
    }
    log('warn', 'account', `What waits for somebody as “${basename(file)}” can’t be opened now.`)
    return null
  }

  /** Newest first, without what is out of reach. */
  async function readAll(person: string, name: string) {
    const layers = await layersOf(fileOf(person, name))
    return (await Promise.all(layers.map(read))).filter(found => found !== null)
  }

  return {
    async put(person: string, name: string, bytes: Uint8Array) {
      const file = fileOf(person, name)
      // What can't be opened now may be at another start, and is not written over.
      if (existsSync(file) && !(await read(file))) await rename(file, `${file}.earlier-${Date.now()}`)
      const once = randomBytes(ONCE)
      const cipher = createCipheriv(CIPHER, keyToSeal(), once)
      const sealed = [cipher.update(bytes), cipher.final()]
      await mkdir(dirname(file), { recursive: true, mode: 0o700 })
      await saveWhole(file, Buffer.concat([once, cipher.getAuthTag(), ...sealed]))
    },

    /** Null when there is none, or its key is out of reach. It stays until it is dropped. */
    get: async (person: string, name: string) => (await readAll(person, name)).at(0) ?? null,

    getAll: readAll,

    /** What can't be opened now may be at another start, and stays. */
    async drop(person: string, name: string) {
      for (const file of (await layersOf(fileOf(person, name))).reverse())
        if (await read(file)) await rm(file, { force: true })
    },

    async names(person: string) {
      const files = await readdir(folderOf(person)).catch(() => [])
      return [...new Set(files.map(file => file.replace(EARLIER, '')))]
    },
  }
}

export type SetAside = ReturnType<typeof setAside>

export interface Waiting {
  /** Lays fields over those that wait for a person already, under one name. A person is an account's fingerprint. */
  leave(person: string, name: string, fields: Record<string, unknown>): Promise<void>
}

export interface ChangeOfPerson extends Waiting {
  last: string
  next: string
  /** Answers what waits for the next person, until it has come back; without fields when nothing does. */
  take(name: string): Promise<Record<string, unknown>>
}

/** Nothing that was left empty, or not known then, takes the place of what waits. */
function laidOver(under: unknown, over: unknown): unknown {
  if (Array.isArray(under) && Array.isArray(over)) return [...new Set([...under, ...over])]
  if (!isRecord(under) || !isRecord(over)) return over === '' ? (under ?? over) : over
  const all = new Map(Object.entries(under))
  for (const [key, value] of Object.entries(over)) all.set(key, laidOver(all.get(key), value))
  return Object.fromEntries(all)
}

/** All that waits under a name, the newest on top. */
export async function readWaiting(aside: SetAside, person: string, name: string) {
  const layers = (await aside.getAll(person, `${name}.json`)).map(found => recordOf(parseJson(String(found))))
  return recordOf(layers.reduceRight<unknown>(laidOver, {}))
}

export function waitingRoom(aside: SetAside): Waiting {
  return {
    async leave(person, name, fields) {
      const all = recordOf(laidOver(await readWaiting(aside, person, name), fields))
      if (Object.keys(all).length) await aside.put(person, `${name}.json`, Buffer.from(JSON.stringify(all)))
    },
  }
}
