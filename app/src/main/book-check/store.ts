// The checks on disk: one file for each book.

import { mkdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { jsonFile } from '../../common/json-file.ts'
import { isRecord, listOf, recordOf, stringOf } from '../../common/values.ts'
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
const isNote = shaped<Note>(['summary', 'hash'], [], ({ facts }) => isTexts(facts))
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
  const stored = file?.v === 1 ? file : {}
  return {
    v: 1,
    ranAt: numberOf(stored.ranAt),
    title: stringOf(stored.title),
    goal: numberOf(stored.goal),
    chapters: listOf(stored.chapters).map(chapterOf),
    findings: listOf(stored.findings).filter(isFinding),
    decided: storedTable(stored.decided, isVerdict),
    notes: storedTable(stored.notes, isNote),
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
    return `${path} ${ino} ${size} ${mtimeMs}`
  } catch {
    return ''
  }
}

export function checkStore(folder: string) {
  /** The check last used, as its file has it: a long book's takes longer to read than a verdict may take to show. */
  let last: { stamp: string; check: Check } | null = null

  function open(bookId: string) {
    const path = join(folder, `${bookId.replace(/\D/g, '')}.json`)
    const file = jsonFile(path)
    const stamp = stampOf(path)
    if (last?.stamp === stamp) return { path, file, check: last.check }
    const stored = file.read()
    const check = checkOf(stored)
    last = stored && stamp ? { stamp, check } : null
    return { path, file, check }
  }

  return {
    /** Only to look at, and good until the next wait. */
    read: (bookId: string) => open(bookId).check,
    /** Reads, changes and writes with no wait between, so that nobody writes over what another just wrote. */
    change<Made>(bookId: string, work: (check: Check) => Made): Made {
      const { path, file, check } = open(bookId)
      last = null
      const made = work(check)
      mkdirSync(folder, { recursive: true })
      file.write(JSON.stringify(check))
      const stamp = stampOf(path)
      if (stamp) last = { stamp, check }
      return made
    },
  }
}

export type CheckStore = ReturnType<typeof checkStore>
