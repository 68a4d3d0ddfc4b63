// What belongs to somebody who is not signed in now waits for their return, sealed: nobody reads it by looking into the
// profile. The key lies with the sign-in tokens.

import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { mkdir, readdir, readFile, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { saveWhole } from '../../common/atomic-file.ts'
import { parseJson } from '../../common/json.ts'
import { recordOf } from '../../common/values.ts'
import type { Secrets } from './secrets.ts'

const CIPHER = 'aes-256-gcm'
const KEY = /^[\w-]{43}$/
/** Of the number used once, and of the seal. */
const [ONCE, SEAL] = [12, 16]
const PERSON = /^[0-9a-f]{24}$/
const NAME = /^\w[\w.-]{0,100}$/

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

  return {
    async put(person: string, name: string, bytes: Uint8Array) {
      const file = fileOf(person, name)
      const once = randomBytes(ONCE)
      const cipher = createCipheriv(CIPHER, keyToSeal(), once)
      const sealed = [cipher.update(bytes), cipher.final()]
      await mkdir(dirname(file), { recursive: true, mode: 0o700 })
      await saveWhole(file, Buffer.concat([once, cipher.getAuthTag(), ...sealed]))
    },

    /** Null when there is none, or its key is out of reach. It stays until it is dropped. */
    async get(person: string, name: string) {
      const sealed = await readFile(fileOf(person, name)).catch(() => null)
      for (const key of sealed ? keys().known : []) {
        try {
          return opened(sealed!, key)
        } catch {
          // Another one may fit.
        }
      }
      return null
    },

    drop: (person: string, name: string) => rm(fileOf(person, name), { force: true }),

    names: (person: string) => readdir(folderOf(person)).catch(() => []),

    people: async () => (await readdir(join(profile, 'aside')).catch(() => [])).filter(name => PERSON.test(name)),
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

export const readWaiting = async (aside: SetAside, person: string, name: string) =>
  recordOf(parseJson(String((await aside.get(person, `${name}.json`)) ?? '')))

export function waitingRoom(aside: SetAside): Waiting {
  return {
    async leave(person, name, fields) {
      const all = { ...(await readWaiting(aside, person, name)), ...fields }
      if (Object.keys(all).length) await aside.put(person, `${name}.json`, Buffer.from(JSON.stringify(all)))
    },
  }
}
