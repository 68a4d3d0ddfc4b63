// What the accounts service holds of a title: its shared parts, their pages, passes and notes.

import type { BookRecord } from '../../../common/records/book-record.ts'
import type { ReadersPage, ReadersState } from '../../../main/readers/types.ts'
import type { ShelfItem } from '../../../main/share/types.ts'
import { QF } from '../../lib.ts'
import type { Desk } from '../desk.ts'

export const PARTS = [
  ['book', 'The book'],
  ['comic', 'The comic'],
  ['audio', 'The audiobook'],
] as const

export interface Heard {
  sharing: 'ok' | 'off' | 'signin' | 'offline'
  /** By Library key, those that were taken down too. */
  shelf: Record<string, ShelfItem | undefined>
  readers: ReadersState | null
  /** Why there are no `readers`; '' when the request itself failed. */
  refused: string
  /** On the person's public page. */
  publicName: string
}

/** The open section, as its groups see it. */
export interface Screen {
  desk: Desk
  heard: Heard
  /** Asks the service again and draws. */
  load(): Promise<void>
  draw(): void
}

const itemsOf = (rec: BookRecord, shelf: Heard['shelf']) =>
  PARTS.flatMap(([slot]) => shelf[rec.parts[slot] ?? ''] ?? [])

export const sharedParts = ({ desk, heard }: Screen) => itemsOf(desk.rec, heard.shelf).filter(item => !item.removed)

export const notesOn = (items: readonly ShelfItem[], readers: ReadersState | null) =>
  readers?.notes.filter(note => items.some(item => item.id === note.item)) ?? []

export const pageOf = ({ heard }: Screen, item: ShelfItem): Pick<ReadersPage, 'follow' | 'gate'> =>
  heard.readers?.pages.find(page => page.item === item.id) ?? { follow: false, gate: '' }

export async function askReaders(afresh: boolean) {
  const [answer, shelf] = await Promise.all([QF.call('readers.state', afresh).catch(() => null), QF.sharedMap(false)])
  const refused = answer && !answer.ok ? (answer.code ?? 'refused') : ''
  return { readers: answer?.ok ? answer : null, refused, shelf: shelf ?? {} }
}

export async function askAll(): Promise<Heard> {
  const known = await askReaders(true)
  const state = await QF.call('share.state', false).catch(() => null)
  if (state?.ok) return { ...known, sharing: 'ok', publicName: state.profile.name }
  const code = state?.code
  return { ...known, sharing: code === 'off' || code === 'signin' ? code : 'offline', publicName: '' }
}

export function keepFacts(desk: Desk, { readers, shelf }: Pick<Heard, 'readers' | 'shelf'>) {
  const notes = notesOn(itemsOf(desk.rec, shelf), readers)
  desk.facts.readers = { on: !!readers, unread: notes.filter(note => !note.read).length, notes }
}

/** Says why a change was refused, then shows what the service holds. */
export async function afterChange(screen: Screen, change: Promise<{ ok: boolean; error?: string }>) {
  const answer = await change.catch(() => null)
  if (!answer?.ok) QF.toast(answer?.error || 'That couldn’t be changed. Try again.')
  await screen.load()
}
