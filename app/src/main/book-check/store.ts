// The checks on disk: one file for each book.

import { statSync } from 'node:fs'
import { join } from 'node:path'
import { isNewer, savedByNewer } from '../../common/files/form-version.ts'
import { jsonFile } from '../../common/files/json-file.ts'
import { thread } from '../../common/thread.ts'
import { sleep } from '../../common/time.ts'
import { isRecord, listOf, recordOf, stringOf } from '../../common/values.ts'
import { oneAtATime } from './one-at-a-time.ts'
import type { Jobs } from './store.worker.ts'
import type { Beat, BookFinding, Check, CheckedChapter, Note, Sending, Verdict } from './types.ts'

const numberOf = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : 0)
const isText = (value: unknown) => typeof value === 'string'
const isTexts = (value: unknown) => Array.isArray(value) && value.every(isText)

/** A test for records with these fields of text, and these of numbers. */
const shaped =
  <Shape>(texts: string[], numbers: string[], more = (_value: Record<string, unknown>) => true) =>
  (value: unknown): value is Shape =>
    isRecord(value) &&
    texts.every(name => isText(value[name])) &&
    numbers.every(name => typeof value[name] === 'number') &&
    more(value)

const isFinding = shaped<BookFinding>(
  ['id', 'kind', 'group', 'quote', 'fix', 'why'],
  ['chapter', 'at'],
  ({ hints }) => hints === undefined || isTexts(hints),
)
const isStoredNote = shaped<Note>(['summary', 'hash'], [], ({ facts }) => isTexts(facts))
const isBeat = shaped<Beat>(['text', 'state'], ['chapter'])
const isSending = shaped<Sending>(['chapter', 'was', 'sent', 'witness'], [], ({ ids }) => isTexts(ids))
const isVerdict = (value: unknown): value is Verdict => value === 'yes' || value === 'no' || value === 'done'

/** Without a prototype: the site's chapter ids are keys here. */
export const tableOf = <Value>(entries: Iterable<readonly [string, Value]> = []): Record<string, Value | undefined> =>
  Object.assign(Object.create(null), Object.fromEntries(entries))

const storedTable = <Value>(table: unknown, fits: (value: unknown) => value is Value) =>
  tableOf(Object.entries(recordOf(table)).filter((entry): entry is [string, Value] => fits(entry[1])))

/** None is left out, whatever it holds: findings name their chapter by its place. */
function chapterOf(stored: unknown): CheckedChapter {
  const { id, n, title, hash, words, sig } = recordOf(stored)
  return {
    id: typeof id === 'number' ? id : stringOf(id),
    n: numberOf(n),
    title: stringOf(title),
    hash: stringOf(hash),
    words: numberOf(words),
    sig: listOf(sig).filter(isText),
  }
}

function checkOf(file: Record<string, unknown> | null): Check {
  if (isNewer(file)) throw savedByNewer('This check was')
  const stored = file ?? {}
  return {
    v: 1,
    ranAt: numberOf(stored.ranAt),
    title: stringOf(stored.title),
    goal: numberOf(stored.goal),
    chapters: listOf(stored.chapters).map(chapterOf),
    findings: listOf(stored.findings).filter(isFinding),
    decided: storedTable(stored.decided, isVerdict),
    notes: storedTable(stored.notes, isStoredNote),
    read: storedTable(stored.read, isText),
    applied: listOf(stored.applied).filter(isText),
    appliedAt: numberOf(stored.appliedAt),
    ...(isText(stored.brief) && { brief: stored.brief }),
    ...(Array.isArray(stored.beats) && { beats: stored.beats.filter(isBeat) }),
    ...(isText(stored.beatsFor) && { beatsFor: stored.beatsFor }),
    aiAsked: storedTable(stored.aiAsked, value => value === true),
    lineTries: storedTable(stored.lineTries, value => typeof value === 'number'),
    rounds: numberOf(stored.rounds),
    ...(isSending(stored.sending) && { sending: stored.sending }),
  }
}

/** Differs whenever the file was written or replaced. */
function stampOf(path: string) {
  try {
    const { ino, size, mtimeMs } = statSync(path)
    return `${ino} ${size} ${mtimeMs}`
  } catch {
    return ''
  }
}

const files = thread<Jobs>('main/book-check/store.worker.ts', { restMs: 60_000 })

const FINDINGS_AT_ONCE = 500

/** The file's bytes in parts, with a turn for whatever waits before each. The check must stay as it is meanwhile. */
async function spelledOut({ findings, ...rest }: Check) {
  const encoder = new TextEncoder()
  const parts: Uint8Array<ArrayBuffer>[] = []
  for (let from = 0; from < findings.length; from += FINDINGS_AT_ONCE) {
    await sleep(0)
    const some = JSON.stringify(findings.slice(from, from + FINDINGS_AT_ONCE)).slice(1, -1)
    parts.push(encoder.encode(from ? `,${some}` : some))
  }
  return [encoder.encode(`${JSON.stringify(rest).slice(0, -1)},"findings":[`), ...parts, encoder.encode(']}')]
}

/** Checks kept in memory: the one on the screen, and those that the AI is reading meanwhile. */
const MOST_HELD = 4

interface Held {
  check: Check
  /** Of the file that it came from or went to; null while it is on its way there. */
  stamp: string | null
  /** The file held nothing readable. */
  unread: boolean
}

export function checkStore(folder: string) {
  /** By file, the one used longest ago first. */
  const held = new Map<string, Held>()
  const inTurn = oneAtATime()
  const pathOf = (bookId: string) => join(folder, `${bookId.replace(/\D/g, '')}.json`)

  function hold(path: string, entry: Held) {
    held.delete(path)
    held.set(path, entry)
    for (const [other, { stamp }] of held) if (held.size > MOST_HELD && stamp !== null) held.delete(other)
    return entry
  }

  /** A file that could not be read is tried again each time: it may only have been locked. */
  function current(path: string) {
    const entry = held.get(path)
    const holds = entry && (entry.stamp === null || (!entry.unread && entry.stamp === stampOf(path)))
    return holds ? hold(path, entry) : undefined
  }

  const taken = (path: string, stamp: string, stored: Record<string, unknown> | null) =>
    hold(path, { check: checkOf(stored), stamp, unread: !stored })

  async function load(path: string) {
    const entry = current(path)
    if (entry) return entry
    const stamp = stampOf(path)
    return taken(path, stamp, stamp ? await files.run('read', path) : null)
  }

  async function change<Made>(path: string, work: (check: Check) => Made) {
    const entry = await load(path)
    entry.stamp = null
    hold(path, entry)
    try {
      const made = work(entry.check)
      const parts = await spelledOut(entry.check)
      await files.run('write', { path, parts, unread: entry.unread }, { transfer: parts.map(part => part.buffer) })
      entry.stamp = stampOf(path)
      entry.unread = false
      return made
    } catch (error) {
      // What isn't on disk is not shown either.
      held.delete(path)
      throw error
    }
  }

  return {
    /** Brings the check into memory, so that `read` needn't stand still for its file. */
    async open(bookId: string) {
      const path = pathOf(bookId)
      if (!current(path)) await inTurn(() => load(path), path)
    },
    /** Only to look at, and good until the next wait. */
    read(bookId: string) {
      const path = pathOf(bookId)
      return (current(path) ?? taken(path, stampOf(path), jsonFile(path).read())).check
    },
    /** Changes are made one after another, each on what the last one left. Answers once it is on disk. */
    change<Made>(bookId: string, work: (check: Check) => Made) {
      const path = pathOf(bookId)
      return inTurn(() => change(path, work), path)
    },
  }
}

export type CheckStore = ReturnType<typeof checkStore>
