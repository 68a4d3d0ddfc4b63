// The account library's side of the studio site.

import { PersonError, throwIfStopped } from '../../../common/errors.ts'
import { sleep } from '../../../common/time.ts'
import { listOf, recordOf, stringOf } from '../../../common/values.ts'
import type { SiteReply } from '../../../main/account/account-site.ts'
import type { Json } from '../../../main/core/service-calls.ts'
import type { AudioAccount } from '../account.ts'
import { UPLOAD_STOPPED } from '../steady-file.ts'

export interface ShelvedBook {
  /** The library's key: the book's id on the computer that saved it. */
  pid: string
  title: string
  author: string
  updated: number
  /** 0 without a backed-up audiobook. */
  audio_bytes: number
  share_url: string
  share_public: boolean
}

export interface Shelf {
  books: ShelvedBook[]
  /** Bytes of audiobooks, and the number of voices. */
  usage: { audio: number; voices: number }
  limits: { audio: number }
}

export type LibraryAccount = Pick<AudioAccount, 'callQ' | 'callRaw'>

const CALL_LIMIT_MS = 120_000
/** Before the second and the third try of a part. */
const WAITS_MS = [2_000, 4_000]

export const UNREACHABLE = 'Your library couldn’t be reached. Check your connection, then try again.'

const isGood = ({ status, json }: SiteReply) => status === 200 && !!json?.success
const mayPass = ({ status }: SiteReply) => status === 0 || status >= 500
const numberOf = (value: unknown) => Number(value) || 0

function failure({ status, json }: SiteReply, otherwise: string) {
  const code = stringOf(json?.error_code) || undefined
  return Object.assign(new PersonError(stringOf(json?.error) || otherwise, { code }), { status })
}

export function librarySite(account: LibraryAccount) {
  /** A good answer, whole; else the site's sentence as the failure. */
  async function call(query: string, body?: Json, signal?: AbortSignal) {
    const answer = await account.callQ(query, body, { timeoutMs: CALL_LIMIT_MS, signal })
    throwIfStopped(signal)
    if (!isGood(answer)) throw failure(answer, UNREACHABLE)
    return answer.json ?? {}
  }

  async function list(): Promise<Shelf> {
    const { books, usage, limits } = await call('lib_list')
    return {
      books: listOf(books)
        .map(recordOf)
        .map(book => ({
          pid: stringOf(book.pid),
          title: stringOf(book.title),
          author: stringOf(book.author),
          updated: numberOf(book.updated),
          audio_bytes: numberOf(book.audio_bytes),
          share_url: stringOf(book.share_url),
          share_public: !!Number(book.share_public),
        })),
      usage: { audio: numberOf(recordOf(usage).audio), voices: numberOf(recordOf(usage).voices) },
      limits: { audio: numberOf(recordOf(limits).audio) },
    }
  }

  async function sendPart(pid: string, n: number, bytes: Uint8Array, signal?: AbortSignal) {
    const send = () => account.callRaw(`audio_part&pid=${encodeURIComponent(pid)}&n=${n}`, bytes, { signal })
    let answer = await send()
    for (const ms of WAITS_MS) {
      if (!mayPass(answer)) break
      await sleep(ms, signal)
      answer = await send()
    }
    throwIfStopped(signal)
    if (!isGood(answer)) throw failure(answer, UPLOAD_STOPPED)
  }

  const sendTimings = (pid: string, bytes: Uint8Array) =>
    account.callRaw(`audio_timings&pid=${encodeURIComponent(pid)}`, bytes)

  return { call, list, sendPart, sendTimings }
}

export type LibrarySite = ReturnType<typeof librarySite>
