import { fits } from '../../../../common/pages/shortcuts.ts'
import type { KeyPress } from '../../own-pages/messages.ts'
import type { MenuRow } from '../protocol.ts'

type Entry = Extract<MenuRow, { id: number }>

/** The entries whose keys come before any page. */
export const withShortcuts = (rows: MenuRow[]): Entry[] =>
  rows.flatMap(row => {
    if ('items' in row) return withShortcuts(row.items)
    return 'id' in row && row.enabled && !row.pageKeys && row.shortcut ? [row] : []
  })

export const entryFor = (press: KeyPress, rows: MenuRow[]) =>
  withShortcuts(rows).find(entry => fits(entry.shortcut, press)) ?? null
