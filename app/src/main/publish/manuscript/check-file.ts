// check.json, beside a title's record: what was found in its manuscript, what the person decided, what the AI has read.
// Of other manuscripts that the title had before, a file each.
// Every change loads, changes and keeps it with no wait in between, so none writes over another.

import { existsSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { writeFileAtomic } from '../../../common/files/atomic-file.ts'
import { isNewer, savedByNewer } from '../../../common/files/form-version.ts'
import { asNumber } from '../../../common/given.ts'
import type { Finding } from '../../../common/records/finding.ts'
import type { KnownChapter } from '../../../common/records/same-chapters.ts'
import { isRecord, listOf, recordOf, stringOf } from '../../../common/values.ts'
import { hashText } from '../../book-rules/ids.ts'
import type { BookStats } from '../../book-rules/index.ts'
import type { Context } from '../../context.ts'
import { readStored } from '../stored.ts'
import { READ_V } from './questions.ts'
import { FACT_KINDS, type Fact, type KeptFinding, type SourceName } from './types.ts'

export interface CheckedChapter extends KnownChapter {
  title: string
  words: number
}

/** Carried to the text as it is now by `carryOver`. What the AI read goes by the hash of a chapter's text. */
export interface CheckState {
  ranAt: number
  /** The `sourceKey` of the text; '' while there is no check. */
  of: string
  source: SourceName | null
  chapters: CheckedChapter[]
  stats: BookStats | null
  findings: KeptFinding[]
  /** By finding id. */
  decided: Map<string, 'yes' | 'no'>
  proof: Map<string, { at: number; found: number }>
  facts: Map<string, Fact[]>
  factsAt: number
  /** Of a manuscript that is laid by: the chapters, counted from 1, that pictures stood at the head of, by picture id. */
  heads: Map<string, number>
}

export const blank = (): CheckState => ({
  ranAt: 0,
  of: '',
  source: null,
  chapters: [],
  stats: null,
  findings: [],
  decided: new Map(),
  proof: new Map(),
  facts: new Map(),
  factsAt: 0,
  heads: new Map(),
})

/** The accepted findings that have words to put in or to cut, also those whose place is gone. */
const acceptedIn = ({ findings, decided }: CheckState) =>
  findings.filter(({ id, fix, cut }) => decided.get(id) === 'yes' && (fix || cut))

/** What goes into every file. */
export const fixesOf = (state: CheckState) => acceptedIn(state).filter(({ gone }) => !gone)

/** What should go into every file, and can't. */
export const lostFixesOf = (state: CheckState) => acceptedIn(state).filter(({ gone }) => gone)

const has = (value: unknown, type: 'string' | 'number', names: readonly string[]) =>
  isRecord(value) && names.every(name => typeof value[name] === type)

const isFinding = (value: unknown): value is Finding =>
  has(value, 'string', ['id', 'kind', 'group', 'quote', 'fix', 'why']) && has(value, 'number', ['chapter', 'at'])

const isFact = (value: unknown): value is Fact =>
  has(value, 'string', ['name', 'value']) && FACT_KINDS.some(kind => kind === recordOf(value).what)

const isStats = (value: unknown): value is BookStats =>
  has(value, 'number', ['words', 'chapters', 'median', 'minutes', 'dialogue']) &&
  Array.isArray(recordOf(value).perChapter) &&
  Array.isArray(recordOf(value).names)

function mapOf<T>(stored: unknown, read: (value: unknown) => T | undefined) {
  const map = new Map<string, T>()
  for (const [key, value] of Object.entries(recordOf(stored))) {
    const entry = read(value)
    if (entry !== undefined) map.set(key, entry)
  }
  return map
}

function stateOf(stored: Record<string, unknown>): CheckState {
  const { source, stats } = stored
  const state: CheckState = {
    ...blank(),
    ranAt: asNumber(stored.ranAt),
    of: stringOf(stored.of),
    source: isRecord(source) ? { kind: source.kind === 'file' ? 'file' : 'book', name: stringOf(source.name) } : null,
    chapters: listOf(stored.chapters)
      .map(recordOf)
      .map(({ title, hash, words, sig }) => ({
        title: stringOf(title),
        hash: stringOf(hash),
        words: asNumber(words),
        sig: listOf(sig).filter(entry => typeof entry === 'string'),
      })),
    stats: isStats(stats) ? stats : null,
    findings: listOf(stored.findings).filter(isFinding),
    decided: mapOf(stored.decided, verdict => (verdict === 'yes' || verdict === 'no' ? verdict : undefined)),
    heads: mapOf(stored.heads, chapter => asNumber(chapter) || undefined),
  }
  // What the AI read under other questions is not kept.
  if (stored.ai !== READ_V)
    return { ...state, findings: state.findings.filter(({ kind }) => kind !== 'proof' && kind !== 'continuity') }
  return {
    ...state,
    proof: mapOf(stored.proof, read => ({ at: asNumber(recordOf(read).at), found: asNumber(recordOf(read).found) })),
    facts: mapOf(stored.facts, facts => listOf(facts).filter(isFact)),
    factsAt: asNumber(stored.factsAt),
  }
}

export function checkFiles(ctx: Context) {
  const fileOf = (id: string, laidBy: string) =>
    join(ctx.records.dirOf(id), laidBy ? `check-${hashText(laidBy)}.json` : 'check.json')
  const broken = new Set<string>()

  return {
    /**
     * Missing or broken, it reads as never checked. Throws while it can't be read: its verdicts are not gone for that.
     * `laidBy` is the `sourceKey` of a manuscript that another has taken the place of.
     */
    load(id: string, laidBy = '') {
      const file = fileOf(id, laidBy)
      const stored = readStored(file)
      if (stored === 'broken') broken.add(file)
      else broken.delete(file)
      if (isNewer(stored)) throw savedByNewer('This check was')
      return typeof stored === 'string' ? blank() : stateOf(stored)
    },

    /** Makes no folder: a title that was removed meanwhile stays removed. */
    keep(id: string, { decided, proof, facts, factsAt, heads, ...found }: CheckState, laidBy = '') {
      const file = fileOf(id, laidBy)
      if (broken.delete(file) && existsSync(file)) renameSync(file, `${file}.bad`)
      const stored = {
        v: 1,
        ai: READ_V,
        ...found,
        decided: Object.fromEntries(decided),
        proof: Object.fromEntries(proof),
        facts: Object.fromEntries(facts),
        factsAt,
        ...(laidBy && { heads: Object.fromEntries(heads) }),
      }
      writeFileAtomic(file, JSON.stringify(stored))
    },
  }
}

export type CheckFiles = ReturnType<typeof checkFiles>
