import { STORAGE_LIMIT } from './messages.ts'

/** What a local storage holds, counted the same way in the page and in the main process. */
export function storedItems(first: Iterable<[string, string]>) {
  const items = new Map(first)
  const sizeOf = (key: string, value: string | null | undefined) => (value == null ? 0 : key.length + value.length)
  let size = [...items].reduce((sum, [key, value]) => sum + sizeOf(key, value), 0)
  function change(key: string | null, value: string | null) {
    const next = key === null ? 0 : size - sizeOf(key, items.get(key)) + sizeOf(key, value)
    if (next > STORAGE_LIMIT && next > size) return false
    size = next
    if (key === null) items.clear()
    else if (value === null) items.delete(key)
    else items.set(key, value)
    return true
  }
  return {
    items: items as ReadonlyMap<string, string>,
    /** A value of null removes the key, a key of null all of them. False, with nothing changed, when it is full. */
    change,
    replace(others: Iterable<readonly [string, string]>) {
      change(null, null)
      for (const [key, value] of others) change(key, value)
    },
  }
}
