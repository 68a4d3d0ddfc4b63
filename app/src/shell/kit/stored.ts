// Small things that a page keeps for itself across restarts. Where its storage can't be used, nothing is kept.

import { parseJson } from '../../common/files/json.ts'

/** Undefined when there is none, or it can't be read. */
export function readStored(key: string): unknown {
  try {
    return parseJson(localStorage.getItem(key) ?? '')
  } catch {
    return undefined
  }
}

/** Null removes it. */
export function store(key: string, value: unknown) {
  try {
    if (value === null) localStorage.removeItem(key)
    else localStorage.setItem(key, JSON.stringify(value))
  } catch {
    // The page works on without it.
  }
}
