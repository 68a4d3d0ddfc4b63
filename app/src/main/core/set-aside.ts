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

/** `person` is an account's fingerprint. */
export function setAside(profile: string, secrets: Secrets) {
  const kept = secrets.slot('aside', KEY)

  function key() {
    if (!kept.get()) kept.set(randomBytes(32).toString('base64url'))
    return Buffer.from(kept.get(), 'base64url')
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
      const cipher = createCipheriv(CIPHER, key(), once)
      const sealed = [cipher.update(bytes), cipher.final()]
      await mkdir(dirname(file), { recursive: true, mode: 0o700 })
      await saveWhole(file, Buffer.concat([once, cipher.getAuthTag(), ...sealed]))
    },

    /** Null when there is none, or it was sealed with a key that is lost. It stays until it is dropped. */
    async get(person: string, name: string) {
      try {
        const sealed = await readFile(fileOf(person, name))
        const cipher = createDecipheriv(CIPHER, key(), sealed.subarray(0, ONCE))
        cipher.setAuthTag(sealed.subarray(ONCE, ONCE + SEAL))
        return Buffer.concat([cipher.update(sealed.subarray(ONCE + SEAL)), cipher.final()])
      } catch {
        return null
      }
    },

    drop: (person: string, name: string) => rm(fileOf(person, name), { force: true }),

    names: (person: string) => readdir(folderOf(person)).catch(() => []),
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
  /** Answers what waits for the next person, until the change is done; without fields when nothing does. */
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
