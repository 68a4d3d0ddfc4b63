// What comes from the page, a service or a stored file, brought to the kind that the studio works with.

import { statSync } from 'node:fs'
import { isAbsolute } from 'node:path'
import { PersonError } from '../../common/errors.ts'
import { WENT_WRONG } from '../../common/result.ts'
import { clamp, listOf, recordOf } from '../../common/values.ts'

/** Gives the value to keep, or undefined for one that is of no use. */
export type Check<Value> = (value: unknown) => Value | undefined

export const finite: Check<number> = value => (typeof value === 'number' && Number.isFinite(value) ? value : undefined)

export const between =
  (low: number, high: number): Check<number> =>
  value => {
    const number = finite(value)
    return number === undefined ? undefined : clamp(number, low, high)
  }

export const yesOrNo: Check<boolean> = value => (typeof value === 'boolean' ? value : undefined)

export const oneOf =
  <const Word extends string>(words: readonly Word[]): Check<Word> =>
  value =>
    words.find(word => word === value)

export const textUpTo =
  (most: number): Check<string> =>
  value =>
    typeof value === 'string' || finite(value) !== undefined ? String(value).slice(0, most) : undefined

/** Null and '' both say "none". */
export const orNone =
  <Value>(check: Check<Value>): Check<Value | null> =>
  value =>
    value === null || value === '' ? null : check(value)

/** The fields of a record that pass their check; the others, and those without one, are left out. */
export function checked<Checks extends Record<string, Check<unknown>>>(given: unknown, checks: Checks) {
  const record = recordOf(given)
  const fields = Object.entries(checks).map(([key, check]) => [key, check(record[key])])
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined)) as {
    [Key in keyof Checks]?: Exclude<ReturnType<Checks[Key]>, undefined>
  }
}

export const textsOf = (value: unknown) => listOf(value).filter(item => typeof item === 'string')

/** A place in a list of `length` things; -1 for anything else. */
export const placeIn = (value: unknown, length: number) =>
  typeof value === 'number' && Number.isInteger(value) && value >= 0 && value < length ? value : -1

/** A file that the person chose. Only a full path will do: the converter would take other words for an address. */
export function chosenFile(value: unknown) {
  try {
    if (typeof value === 'string' && isAbsolute(value) && statSync(value).isFile()) return value
  } catch {}
  throw new PersonError('This file can’t be opened. It may have been moved, or another program may be using it.', {
    code: 'no_file',
  })
}

/** A text that takes another's place. A missing one must not pass for an empty one, which deletes. */
export function newText(value: unknown) {
  if (typeof value !== 'string') throw new PersonError(WENT_WRONG)
  return value
}
