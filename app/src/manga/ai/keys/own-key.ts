// The person's own keys, one for each AI company, and which of them writes and which draws. A key leaves here only on
// the studio's AI requests and on its own test; everybody else sees it masked. Every change runs to its end without
// waiting, so no two interleave.

import { join } from 'node:path'
import { refusal } from '../../../common/result.ts'
import { recordOf } from '../../../common/values.ts'
import type { Fetch } from '../../../desktop/types.ts'
import type { KeyJob, KeyResult, KeyStatus, KeyTest } from '../../host/channels.ts'
import { choiceOf, copyOf, emptyRecord, type KeyBook, type Keychain, type KeyRecord, keyBook } from './key-book.ts'
import { AI_PATH, type Headers, withKeys } from './key-headers.ts'
import { testKey } from './key-test.ts'
import { isOwnerTag, labelOf, mask, okModel, PROVIDERS, plausible, ROLES } from './providers.ts'

const UNKNOWN_COMPANY = 'Pick an AI company from the list.'
const NOT_WHOLE = 'Paste the whole API key, with no spaces.'
const NO_KEYCHAIN =
  'This computer has no keychain the app can use, so the key was not saved. Use the browser, or set up your desktop’s keyring (GNOME Keyring or KWallet).'
const NOT_REMOVED = 'The key could not be removed from this computer. Try again.'
const NO_OWNER = 'Sign in first.'

const masked = ({ keys }: KeyRecord) =>
  [...keys].map(([provider, { key }]) => ({ provider, label: labelOf(provider), mask: mask(key) }))

/** '' when the record can do as it is asked. */
function whyNot(record: KeyRecord, job: KeyJob, wish: unknown) {
  const { provider, model } = recordOf(wish)
  const company = typeof provider === 'string' && PROVIDERS.get(provider)
  if (!company) return 'Add a key for that AI first.'
  if (!record.keys.has(provider)) return `Add a key for ${company.label} first.`
  if (!company[job]) return `${company.label} cannot ${job === 'text' ? 'write text' : 'draw pictures'}.`
  return model && !okModel(model) ? 'That model name is not one the app can use.' : ''
}

export function createOwnKey({ dir, keychain, fetch }: { dir: string; keychain: Keychain; fetch: Fetch }) {
  const { isUsable, loadBook, writeBook, encrypted } = keyBook(join(dir, 'own-key.json'), keychain)
  /** The signed-in account's tag; without one, the keys that belong to nobody are in use. */
  let owner = ''

  const current = (book = loadBook()) => (owner ? (book.accounts.get(owner) ?? emptyRecord()) : book.legacy)

  const withCurrent = (book: KeyBook, record: KeyRecord): KeyBook =>
    owner ? { ...book, accounts: new Map(book.accounts).set(owner, record) } : { ...book, legacy: record }

  function status(): KeyStatus {
    const book = loadBook()
    const keys = masked(current(book))
    const choice = choiceOf(current(book))
    const main = keys.find(({ provider }) => provider === (choice.image ?? choice.text)?.provider) ?? keys[0]
    return { has: keys.length > 0, multi: true, ...main, keys, choice, unclaimed: owner ? masked(book.legacy) : [] }
  }

  /** The change gets copies of the current record and of the book, which are then written. */
  function transact(failure: string, change: (record: KeyRecord, book: KeyBook) => void): KeyResult {
    try {
      const book = { ...loadBook() }
      const record = copyOf(current(book))
      change(record, book)
      // Without a keychain no key is readable, and cleaning would lose what was chosen.
      if (isUsable()) record.choice = choiceOf(record)
      writeBook(withCurrent(book, record))
      return { ok: true, status: status() }
    } catch {
      return refusal(failure)
    }
  }

  const withStatus = (result: KeyResult): KeyResult => ({ status: status(), ...result })

  function set(provider: string, given: string): KeyResult {
    const key = given.trim()
    if (!PROVIDERS.has(provider)) return refusal(UNKNOWN_COMPANY)
    if (!plausible(key)) return refusal(NOT_WHOLE)
    if (!isUsable()) return refusal(NO_KEYCHAIN)
    return transact('The key could not be saved on this computer.', record => {
      record.keys.set(provider, { key, stored: encrypted(key) })
      record.raw.delete(provider)
    })
  }

  /** Without a company, all of them. */
  function remove(provider = '') {
    if (provider && !PROVIDERS.has(provider)) return withStatus(refusal('That AI company is not in the list.'))
    const removed = transact(NOT_REMOVED, record => {
      if (!provider) Object.assign(record, emptyRecord())
      record.keys.delete(provider)
      record.raw.delete(provider)
      for (const job of ROLES) if (recordOf(record.choice[job]).provider === provider) delete record.choice[job]
    })
    return withStatus(removed)
  }

  function choose(wishes: Record<string, unknown>): KeyResult {
    const jobs = ROLES.filter(job => wishes[job])
    const problem = jobs.map(job => whyNot(current(), job, wishes[job])).find(Boolean)
    if (problem) return refusal(problem)
    return transact('The choice could not be saved on this computer.', record => {
      for (const job of jobs) {
        const { provider, model } = recordOf(wishes[job])
        record.choice[job] = { provider, model: model || '' }
      }
    })
  }

  /** The keys that belong to nobody become the account's, except where it has one of that company. */
  function claim() {
    if (!owner) return refusal(NO_OWNER)
    const claimed = transact('The key could not be moved. Try again.', (record, book) => {
      const { keys, raw, choice } = book.legacy
      for (const [id, entry] of keys) {
        if (record.keys.has(id)) continue
        record.keys.set(id, entry)
        record.raw.delete(id)
      }
      record.choice = { ...choice, ...record.choice }
      book.legacy = { ...emptyRecord(), raw }
    })
    return withStatus(claimed)
  }

  function drop() {
    if (!owner) return refusal(NO_OWNER)
    const dropped = transact(NOT_REMOVED, (_record, book) => {
      book.legacy = emptyRecord()
    })
    return withStatus(dropped)
  }

  /** An empty key tries the saved one. */
  async function test(provider: string, given: string): Promise<KeyTest> {
    const company = PROVIDERS.get(provider)
    if (!company) return refusal(UNKNOWN_COMPANY)
    const key = given.trim() || (current().keys.get(provider)?.key ?? '')
    return plausible(key) ? testKey(fetch, company, key) : refusal(NOT_WHOLE)
  }

  return {
    status,
    set,
    remove,
    choose,
    claim,
    drop,
    test,
    /** What is no tag means nobody. */
    setOwner(tag: string) {
      owner = isOwnerTag(tag) ? tag : ''
    },
    /** Keys were saved, and none can be read: the keyring is closed, or it isn't the one they were saved with. */
    isLocked() {
      const { keys, raw } = current()
      return !keys.size && raw.size > 0
    },
    /** Null leaves the request as it is. */
    headersFor: (url: string, headers: Headers, keysStayOff: boolean) =>
      keysStayOff || !AI_PATH.test(url) ? null : withKeys(headers, current()),
  }
}

export type OwnKeys = ReturnType<typeof createOwnKey>
