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
/** Before each new try of a part: a line may be away for some minutes. */
const WAITS_MS = [2_000, 4_000, 10_000, 20_000, 30_000, 60_000, 60_000, 60_000]
/** A site that answers, but can't take it, is asked no more often. */
const MOST_REFUSALS = 3

export const UNREACHABLE = 'Your library couldn’t be reached. Check your connection, then try again.'

const isGood = ({ status, json }: SiteReply) => status === 200 && !!json?.success
const numberOf = (value: unknown) => Number(value) || 0

/** 0 when nothing answered; undefined for a failure that is not the site's. */
const statusOf = (error: unknown) => (error as { status?: number }).status
export const mayPass = (error: unknown) => statusOf(error) === 0 || Number(statusOf(error)) >= 500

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

  /** Part of an upload. One that fails begins again at its start, maybe hours back. */
  async function steadily(work: () => Promise<unknown>, signal?: AbortSignal) {
    let refusals = 0
    for (let tries = 0; ; tries++) {
      try {
        await work()
        return throwIfStopped(signal)
      } catch (error) {
        throwIfStopped(signal)
        if (statusOf(error) !== 0) refusals++
        if (!mayPass(error) || refusals === MOST_REFUSALS || tries === WAITS_MS.length) throw error
      }
      await sleep(WAITS_MS[tries], signal)
    }
  }

  const sendPart = (pid: string, n: number, bytes: Uint8Array, signal?: AbortSignal) =>
    steadily(async () => {
      const answer = await account.callRaw(`audio_part&pid=${encodeURIComponent(pid)}&n=${n}`, bytes, { signal })
      if (!isGood(answer)) throw failure(answer, UPLOAD_STOPPED)
    }, signal)

  const sendTimings = (pid: string, bytes: Uint8Array) =>
    account.callRaw(`audio_timings&pid=${encodeURIComponent(pid)}`, bytes)

  return { call, list, steadily, sendPart, sendTimings }
}

export type LibrarySite = ReturnType<typeof librarySite>
