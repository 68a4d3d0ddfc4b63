// The desk's copy of a record, and its way to the disk: one save at a time, in order, and nothing typed is lost to a
// save that fails or to an answer that comes late.

import { isRecord } from '../../../common/values.ts'
import type { BookRecord, RecordPatch } from '../../pub/desk.ts'

const DELAY_MS = 700
const NOT_SAVED = 'That couldn’t be saved. Try again.'
/** The main process's sentence for a record that is gone: nothing can be carried to it. */
export const GONE = 'That title is no longer here.'

/** Groups are laid over each other, one level deep; all else is replaced. */
function merged<Target extends object>(target: Target, patch: RecordPatch): Target {
  const old: Record<string, unknown> = { ...(target as object) }
  for (const [key, value] of Object.entries(patch)) {
    const before = old[key]
    old[key] = isRecord(before) && isRecord(value) ? { ...before, ...value } : value
  }
  return old as Target
}

/** A store that is taken off is null only in a patch: no section meets one. */
function changed(rec: BookRecord, patch: RecordPatch) {
  const next = merged(rec, patch)
  return { ...next, stores: Object.fromEntries(Object.entries(next.stores).filter(([, entry]) => entry)) }
}

export interface SavingOptions {
  save(patch: RecordPatch): Promise<{ ok: true; rec: BookRecord } | { ok: false; error: string }>
  onSaved(): void
  onFailed(sentence: string): void
}

export function saving(first: BookRecord, { save, onSaved, onFailed }: SavingOptions) {
  let rec = first
  let waiting: RecordPatch | null = null
  /** Sent, and not answered yet. */
  let sent: RecordPatch | null = null
  let underWay: Promise<void> | null = null
  let lastFailed = false
  let timer: ReturnType<typeof setTimeout> | undefined

  /** The record as it is stored, under whatever has not reached it yet. */
  function take(stored: BookRecord) {
    rec = changed(stored, merged(sent ?? {}, waiting ?? {}))
  }

  async function send() {
    const patch = waiting
    if (!patch) return
    waiting = null
    sent = patch
    const answer = await save(patch).catch(() => null)
    if (sent === patch) sent = null
    lastFailed = !answer?.ok
    if (answer?.ok) {
      take(answer.rec)
      return onSaved()
    }
    // It goes with the next change, or when the desk is left.
    if (answer?.error !== GONE) waiting = merged(patch, waiting ?? {})
    onFailed(answer?.error || NOT_SAVED)
  }

  function flush() {
    clearTimeout(timer)
    const mine: Promise<void> = (underWay?.then(send) ?? send()).finally(() => {
      if (underWay === mine) underWay = null
    })
    underWay = mine
    return mine
  }

  return {
    rec: () => rec,
    take,
    /** What waits, or failed. */
    unsaved: () => waiting,
    flush,
    async confirmSaved() {
      await flush()
      return !lastFailed && !sent
    },
    /** For a page that is closing, which can't wait for the save before. */
    sendNow: () => Promise.all([underWay, send()]),
    async set(patch: RecordPatch, now = false) {
      rec = changed(rec, patch)
      waiting = merged(waiting ?? {}, patch)
      if (now) return flush()
      clearTimeout(timer)
      timer = setTimeout(flush, DELAY_MS)
      await underWay
    },
  }
}
