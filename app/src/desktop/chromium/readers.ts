// What a browser says comes from outside: a reader takes it apart and puts it together anew, or throws.

import { isRecord } from '../../common/values.ts'

/**
 * A reader either returns a value of type T or throws; none reports failure through its result.
 */
export type Reader<T> = (value: unknown) => T

function fail(what: string): never {
  throw new TypeError(`Not ${what}`)
}

/**
 * Nothing is converted: '5', NaN and Infinity all fail.
 */
export const number: Reader<number> = value => (Number.isFinite(value) ? (value as number) : fail('a number'))
export const text: Reader<string> = value => (typeof value === 'string' ? value : fail('a text'))
export const flag: Reader<boolean> = value => (typeof value === 'boolean' ? value : fail('yes or no'))
export const anything: Reader<unknown> = value => value

/**
 * Returns the matching word from the list itself. `??` steps in only when nothing matched, so an
 * empty string among the words is still accepted.
 */
export const only =
  <const T extends string>(...words: T[]): Reader<T> =>
  value =>
    words.find(word => word === value) ?? fail(words.join(' or '))

export const orNull =
  <T>(reader: Reader<T>): Reader<T | null> =>
  value =>
    value === null ? null : reader(value)

export const list =
  <T>(reader: Reader<T>): Reader<T[]> =>
  value =>
    Array.isArray(value) ? Array.from(value, reader) : fail('a list')

export const record =
  <T>(fields: { [Key in keyof T]-?: Reader<T[Key]> }): Reader<T> =>
  value => {
    // `fail` returns never, so from here on the value counts as a record.
    if (!isRecord(value)) fail('a record')
    const result: Partial<T> = {}
    // Only the declared fields are copied, so extra ones are dropped. A missing field reaches its
    // reader as undefined, which `orNull` does not take for null.
    for (const key in fields) result[key] = fields[key](value[key])
    return result as T
  }

/** Records told apart by one field. */
export const variants =
  <Key extends string, T extends Record<Key, string>>(
    key: Key,
    readers: { [Kind in T[Key]]: Reader<Extract<T, Record<Key, Kind>>> },
  ): Reader<T> =>
  value => {
    const kind = isRecord(value) ? value[key] : undefined
    // Only own keys count, so a kind such as 'toString' finds no inherited function.
    if (typeof kind !== 'string' || !Object.hasOwn(readers, kind)) fail(`known: ${String(kind).slice(0, 40)}`)
    return readers[kind as T[Key]](value)
  }
