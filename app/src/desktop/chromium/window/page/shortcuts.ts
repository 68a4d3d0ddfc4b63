import type { KeyPress } from '../../own-pages/messages.ts'
import type { MenuRow } from '../protocol.ts'

type Entry = Extract<MenuRow, { id: number }>

/**
 * A key press fits "Ctrl+Shift+S": by what it writes, or by where it lies for figures, as layouts differ there, and for
 * keys that write no Latin letter.
 */
export function fits(shortcut: string, press: KeyPress) {
  const parts = shortcut.split(/\+(?=.)/)
  const key = (parts.pop() ?? '').toLowerCase()
  if (!key) return false
  const has = (...names: string[]) => parts.some(part => names.includes(part.toLowerCase()))
  const held =
    press.ctrlKey === has('ctrl', 'control') && press.altKey === has('alt') && press.metaKey === has('cmd', 'super')
  if (!held) return false
  const pressed = press.key.toLowerCase()
  const isPlace = press.code === `Digit${key}` || (pressed > '~' && press.code === `Key${key.toUpperCase()}`)
  const isSame = pressed === (key === 'plus' ? '+' : key) || isPlace
  // Some layouts need Shift for signs such as "+".
  return isSame && (press.shiftKey === has('shift') || /^[^\p{L}\d]$/u.test(pressed))
}

/** The entries whose keys come before any page. */
export const withShortcuts = (rows: MenuRow[]): Entry[] =>
  rows.flatMap(row => {
    if ('items' in row) return withShortcuts(row.items)
    return 'id' in row && row.enabled && !row.pageKeys && row.shortcut ? [row] : []
  })

export const entryFor = (press: KeyPress, rows: MenuRow[]) =>
  withShortcuts(rows).find(entry => fits(entry.shortcut, press)) ?? null
