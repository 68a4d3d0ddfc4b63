// Where a title stands at one store.

import type { BookRecord, StoreEntry, StoreStatus } from '../../../common/records/book-record.ts'
import { badge, listBox, pick } from '../../kit/rows.ts'
import type { StoreRow } from '../../pub-rules/types.ts'
import type { Desk } from '../desk.ts'
import { today } from '../kit/figures.ts'
import { aiClash } from './fit.ts'

const STATUS: readonly (readonly [StoreStatus, string])[] = [
  ['', 'Not started'],
  ['todo', 'Working on it'],
  ['ready', 'Ready to upload'],
  ['sent', 'Sent, in review'],
  ['live', 'Live'],
]

const BLANK: StoreEntry = { on: false, status: '', url: '', date: '', notes: '', done: {} }

export const entryOf = (desk: Desk, store: StoreRow) => desk.rec.stores[store.id] ?? BLANK

/** Writes the whole entry, since the desk merges only one level deep. */
export const changeEntry = (desk: Desk, store: StoreRow, change: Partial<StoreEntry>, now = false) =>
  desk.set({ stores: { [store.id]: { ...entryOf(desk, store), ...change } } }, now)

/** The change that makes a store one of the title's. */
export const begun = (desk: Desk, store: StoreRow) => ({ on: true, status: entryOf(desk, store).status || 'todo' })

export function statusMenu(desk: Desk, store: StoreRow, name: string, changed: () => void) {
  function choose() {
    const [status] = STATUS[list.selectedIndex]
    const date = entryOf(desk, store).date || (status === 'live' ? today() : '')
    changeEntry(desk, store, { on: true, status, date }, true)
    changed()
  }
  const list = listBox(STATUS, { 'aria-label': name, value: entryOf(desk, store).status, onchange: choose })
  return pick(list)
}

export function aiBadge(rec: BookRecord, store: StoreRow) {
  const clash = aiClash(rec, store)
  if (clash === 'no') return badge('Does not take AI-made work', 'warn', 'circle-alert')
  return clash && badge(clash === 'label' ? 'AI must be declared' : 'AI allowed with conditions')
}
