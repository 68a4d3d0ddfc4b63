// The studio's keys: those that the sheet lists, and the command that a key stands for. None is one of the suite's menus.

import { keyOf } from '../../common/pages/shortcuts.ts'
import type { Shortcut } from '../../write/keys-sheet.ts'
import type { Build } from './start.ts'

/** Keys apart by blanks, and other keys on one system. */
type Row = [group: string, label: string, keys: string, other?: Partial<Record<Build, string>>]

const SHORTCUTS: readonly Row[] = [
  ['Project', 'Save', 'Mod S'],
  ['Project', 'Save manga file…', 'Mod Shift S'],
  ['Project', 'Open manga file…', 'Mod O'],
  ['Project', 'Export…', 'Mod E'],
  ['Project', 'Post this page…', 'Mod Alt S'],
  ['Project', 'Show exports folder', 'Mod Shift E'],
  ['Project', 'Generate / continue to the next step', 'Mod G'],
  ['Steps', 'Script', 'Alt 1', { mac: 'Mod Alt 1' }],
  ['Steps', 'Art', 'Alt 2', { mac: 'Mod Alt 2' }],
  ['Steps', 'Letter', 'Alt 3', { mac: 'Mod Alt 3' }],
  ['Pages', 'Previous page', 'Mod PgUp'],
  ['Pages', 'Next page', 'Mod PgDn'],
  ['Pages', 'Add a page', 'Mod Shift N'],
  ['Pages', 'Duplicate page', 'Mod Shift D'],
  ['Canvas', 'Undo', 'Mod Z'],
  ['Canvas', 'Redo', 'Mod Shift Z', { win: 'Mod Y' }],
  ['Canvas', 'Zoom in', 'Mod ='],
  ['Canvas', 'Zoom out', 'Mod −'],
  ['Canvas', 'Fit page', 'Mod 0'],
  ['Canvas', 'Next balloon', 'Tab'],
  ['Canvas', 'Print guides', 'G'],
  ['App', 'To the sidebar, and back', 'F6'],
  ['Help', 'Search help', 'F1'],
  ['Help', 'Keyboard shortcuts', 'Mod /'],
  ['Help', 'Canvas and balloon keys', '?'],
]

export function shortcutsOn(build: Build): Shortcut[] {
  const caps: Record<string, string> = build === 'mac' ? { Mod: '⌘', Alt: '⌥', Shift: '⇧' } : { Mod: 'Ctrl' }
  return SHORTCUTS.map(([group, label, keys, other]) => ({
    group,
    label,
    keys: (other?.[build] ?? keys).split(' ').map(key => caps[key] ?? key),
  }))
}

const WITH_SHIFT = new Map([
  ['s', 'save-manga'],
  ['e', 'exports-folder'],
  ['n', 'add-page'],
  ['d', 'dup-page'],
  ['+', 'zoom-in'],
  ['/', 'keys'],
])

const WITHOUT_SHIFT = new Map([
  ['/', 'keys'],
  ['s', 'save'],
  ['o', 'open-file'],
  ['e', 'export'],
  ['g', 'primary'],
  ['pageup', 'prev-page'],
  ['pagedown', 'next-page'],
  ['=', 'zoom-in'],
  ['+', 'zoom-in'],
  ['-', 'zoom-out'],
  ['0', 'zoom-fit'],
])

export type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

export function commandFor(press: KeyPress, build: Build) {
  const { code, ctrlKey, metaKey, altKey, shiftKey } = press
  const key = keyOf(press)
  const mod = build === 'mac' ? metaKey && !ctrlKey : ctrlKey && !metaKey
  const neither = !ctrlKey && !metaKey
  if (key === 'f1' && neither && !altKey) return 'help-search'
  const step = /^Digit([123])$/.exec(code)?.[1]
  if (step && altKey && !shiftKey && (build === 'mac' ? mod : neither)) return `step-${step}`
  if (!mod) return undefined
  // On a Mac, Option changes the character.
  if (altKey) return !shiftKey && key === 's' ? 'share' : undefined
  return (shiftKey ? WITH_SHIFT : WITHOUT_SHIFT).get(code === 'Digit0' ? '0' : key)
}
