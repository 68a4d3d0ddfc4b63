import type { BookRecord, StoreEntry } from '../../../common/records/book-record.ts'
import { listOf, recordOf } from '../../../common/values.ts'

const GROUPS = [
  'ids',
  'price',
  'ai',
  'print',
  'wrap',
  'launch',
  'kit',
  'parts',
  'manuscript',
  'front',
  'picture',
  'rights',
] as const
type Group = (typeof GROUPS)[number]

/** What is to change. A group's members are laid over the old ones, a store given as null is taken off, and all else is replaced whole. */
export type RecordPatch = Partial<Omit<BookRecord, Group | 'stores' | 'v' | 'id' | 'created' | 'updated'>> & {
  [Name in Group]?: Partial<BookRecord[Name]>
} & { stores?: Record<string, Partial<StoreEntry> | null> }

/** A member that is undefined is not named. */
const named = (patch: unknown) => Object.entries(recordOf(patch)).filter(([, value]) => value !== undefined)

const laidOver = (old: unknown, patch: unknown) => ({ ...recordOf(old), ...Object.fromEntries(named(patch)) })

/** An answer that is named is the author's. */
function patchedAi({ ai }: BookRecord, patch: unknown) {
  const answers = recordOf(patch)
  const unseen = listOf(answers.unseen ?? ai.unseen).filter(part => answers[String(part)] === undefined)
  return { ...laidOver(ai, answers), unseen }
}

function patchedStores(old: BookRecord['stores'], patch: unknown) {
  const stores = new Map<string, unknown>(Object.entries(old))
  for (const [id, entry] of named(patch)) {
    if (entry === null) stores.delete(id)
    else stores.set(id, laidOver(stores.get(id), entry))
  }
  return Object.fromEntries(stores)
}

/** The record with a patch laid over it, still to be cleaned. */
export function patched(old: BookRecord, patch: unknown) {
  const given = recordOf(patch)
  return {
    ...laidOver(old, given),
    ...Object.fromEntries(GROUPS.map(group => [group, laidOver(old[group], given[group])])),
    ai: patchedAi(old, given.ai),
    stores: patchedStores(old.stores, given.stores),
    created: old.created,
    updated: Date.now(),
  }
}
