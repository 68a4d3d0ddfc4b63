import { storedItems } from '../items.ts'
import type { Setup } from '../messages.ts'
import type { Send } from './link.ts'

/** Puts a local storage that the main process keeps in the place of the browser's. Answers what puts others in the place of its items here. */
export function replaceStorage(stored: Setup['stored'], send: Send) {
  const { items, change, replace } = storedItems(stored)

  function store(key: string | null, value: string | null) {
    if (key !== null && (items.get(key) ?? null) === value) return
    if (!change(key, value)) throw new DOMException('The local storage is full.', 'QuotaExceededError')
    send({ kind: 'store', key, value })
  }

  const members: Storage = {
    get length() {
      return items.size
    },
    key: index => [...items.keys()][index] ?? null,
    getItem: key => items.get(String(key)) ?? null,
    setItem: (key, value) => store(String(key), String(value)),
    removeItem: key => store(String(key), null),
    clear: () => store(null, null),
  }

  const storage = new Proxy(members, {
    get: (_, key) => (key in members ? Reflect.get(members, key) : items.get(String(key))),
    has: (_, key) => key in members || items.has(String(key)),
    ownKeys: () => [...items.keys()],
    getOwnPropertyDescriptor(_, key) {
      const value = items.get(String(key))
      return value === undefined ? undefined : { value, enumerable: true, writable: true, configurable: true }
    },
    set(_, key, value) {
      store(String(key), String(value))
      return true
    },
    deleteProperty(_, key) {
      store(String(key), null)
      return true
    },
  })
  Object.defineProperty(window, 'localStorage', { value: storage, enumerable: true })
  return replace
}
