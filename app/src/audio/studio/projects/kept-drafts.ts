// What was begun in Prepare outlives the suite: at its end the drafts go to the disk, and the first one that is asked
// for after the next start brings them back.

import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { writeFileAtomic } from '../../../common/atomic-file.ts'
import { readJson } from '../../../common/json-file.ts'
import { isRecord, listOf } from '../../../common/values.ts'
import type { StudioCore } from '../core.ts'
import type { Draft } from '../state.ts'

const fileOf = ({ paths }: StudioCore) => join(paths.userData, 'drafts.json')

/** By studio: when each of those that it brought back was last used. */
const broughtBack = new WeakMap<StudioCore, Map<string, number>>()

const isDraft = (value: unknown): value is Draft =>
  isRecord(value) &&
  typeof value.id === 'string' &&
  Array.isArray(value.raw) &&
  Array.isArray(value.cleaned) &&
  value.raw.length === value.cleaned.length

function bringBack(studio: StudioCore) {
  if (broughtBack.has(studio)) return
  const kept = listOf(readJson(fileOf(studio))).filter(isDraft)
  broughtBack.set(studio, new Map(kept.map(({ id, usedAt }) => [id, usedAt])))
  for (const draft of kept) if (!studio.drafts.has(draft.id)) studio.drafts.set(draft.id, draft)
}

export function findDraft(studio: StudioCore, id: string) {
  if (!studio.drafts.has(id)) bringBack(studio)
  return studio.drafts.get(id)
}

/** Without those that were brought back and then asked for by nobody: their Prepare was cancelled. */
export function keepDrafts(studio: StudioCore) {
  const before = broughtBack.get(studio)
  if (!before && !studio.drafts.size) return
  bringBack(studio)
  const wanted = [...studio.drafts.values()].filter(({ id, usedAt }) => before?.get(id) !== usedAt)
  if (wanted.length) writeFileAtomic(fileOf(studio), JSON.stringify(wanted))
  else rmSync(fileOf(studio), { force: true })
}
