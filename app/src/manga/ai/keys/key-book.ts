// `own-key.json`: every account's keys, each encrypted by itself with the system's keychain. An entry that this
// computer can't read now is carried along as it is, since another keychain may.

import { existsSync, rmSync } from 'node:fs'
import { isNewer } from '../../../common/files/form-version.ts'
import { jsonFile } from '../../../common/files/json-file.ts'
import { isRecord, recordOf } from '../../../common/values.ts'
import type { StringCrypto } from '../../../desktop/types.ts'
import { cleanChoice, isOwnerTag, PROVIDERS, plausible } from './providers.ts'

/** `backend` is there on a desktop that has several kinds of keychain. */
export type Keychain = StringCrypto & { backend?(): string }

type Entry = Record<string, unknown>

/** By company. An id is never in both maps. */
export interface KeyRecord {
  keys: Map<string, { key: string; stored: Entry }>
  raw: Map<string, Entry>
  /** Cleaned only while a keychain is usable. */
  choice: Record<string, unknown>
}

export interface KeyBook {
  /** From before accounts were told apart. */
  legacy: KeyRecord
  /** By owner tag. */
  accounts: Map<string, KeyRecord>
}

/** The version of the file's form. */
const KEYS_V = 3

/** What some Linux desktops fall back on: one password that everybody knows. */
const FIXED_PASSWORD = 'basic_text'

export const emptyRecord = (): KeyRecord => ({ keys: new Map(), raw: new Map(), choice: {} })

export const copyOf = ({ keys, raw, choice }: KeyRecord): KeyRecord => ({
  keys: new Map(keys),
  raw: new Map(raw),
  choice: { ...choice },
})

export const choiceOf = ({ keys, choice }: KeyRecord) => cleanChoice(choice, [...keys.keys()])

const hasEntries = ({ keys, raw }: KeyRecord) => keys.size + raw.size > 0

const storedForm = (record: KeyRecord) => ({
  keys: Object.fromEntries([...record.raw, ...[...record.keys].map(([id, { stored }]) => [id, stored])]),
  choice: hasEntries(record) ? record.choice : {},
})

/** The earliest files held one key, at the top. */
function entriesOf({ keys, provider, enc, backend, savedAt }: Entry): [string, unknown][] {
  if (isRecord(keys)) return Object.entries(keys)
  return typeof provider === 'string' ? [[provider, { enc, backend, savedAt }]] : []
}

export function keyBook(path: string, keychain: Keychain) {
  const file = jsonFile(path, { mode: 0o600, known: KEYS_V })
  /** Only while a keychain is usable: what was read without one says nothing of the keys. */
  let cache: KeyBook | null = null

  function isUsable() {
    try {
      return keychain.available() && ![FIXED_PASSWORD, 'unknown'].includes(keychain.backend?.() ?? '')
    } catch {
      return false
    }
  }

  function decrypted(id: string, { enc, backend }: Entry) {
    if (!PROVIDERS.has(id) || backend === FIXED_PASSWORD) return ''
    try {
      return keychain.decrypt(Buffer.from(String(enc), 'base64'))
    } catch {
      return ''
    }
  }

  function parseRec(section: Entry, usable: boolean) {
    const record = { ...emptyRecord(), choice: recordOf(section.choice) }
    for (const [id, stored] of entriesOf(section)) {
      if (!isRecord(stored) || typeof stored.enc !== 'string') continue
      const key = usable ? decrypted(id, stored) : ''
      if (plausible(key)) record.keys.set(id, { key, stored })
      else record.raw.set(id, stored)
    }
    return usable ? { ...record, choice: choiceOf(record) } : record
  }

  function loadBook(): KeyBook {
    if (cache) return cache
    const stored = file.read() ?? {}
    const usable = isUsable()
    const sections = Object.entries(recordOf(stored.accounts)).filter(([tag]) => isOwnerTag(tag))
    const accounts = new Map(sections.map(([tag, section]) => [tag, parseRec(recordOf(section), usable)]))
    const book = { legacy: parseRec(stored, usable), accounts }
    if (usable) cache = book
    return book
  }

  function erase() {
    // A file that can't be read, or not all of it, may hold other people's keys: writing sets it aside, or fails.
    const stored = file.read()
    if ((!stored || isNewer(stored, KEYS_V)) && existsSync(path)) file.write('{}')
    rmSync(path, { force: true })
  }

  /** Never encrypts, so keys can be removed without a keychain. Throws when the file can't be written. */
  function writeBook(book: KeyBook) {
    // Also when the keychain has gone meanwhile: the old book would bring a removed key back.
    cache = null
    const owners = [...book.accounts].filter(([, record]) => hasEntries(record))
    const accounts = Object.fromEntries(owners.map(([tag, record]) => [tag, storedForm(record)]))
    if (!owners.length && !hasEntries(book.legacy)) erase()
    else file.write(JSON.stringify({ v: KEYS_V, ...storedForm(book.legacy), ...(owners.length > 0 && { accounts }) }))
    if (isUsable()) cache = book
  }

  const encrypted = (key: string): Entry => ({
    enc: Buffer.from(keychain.encrypt(key)).toString('base64'),
    backend: keychain.backend?.() || undefined,
    savedAt: new Date().toISOString(),
  })

  return { isUsable, loadBook, writeBook, encrypted }
}
