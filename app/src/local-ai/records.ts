import { recordOf } from '../common/values.ts'

export type UnknownRecord = Record<string, unknown>

/**
 * The members that `read` knows, in a record without a prototype: a model called `constructor` is only there when it
 * was put there. Empty for anything but an object.
 */
export function plainRecord<T>(value: unknown, read: (item: unknown) => T | undefined): Record<string, T> {
  const record: Record<string, T> = Object.create(null)
  for (const [key, item] of Object.entries(recordOf(value))) {
    const known = read(item)
    if (known !== undefined) record[key] = known
  }
  return record
}
