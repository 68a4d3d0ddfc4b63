// The Publish screen: the list of titles, or one title's desk.

import type { KeyedItem } from '../../../common/records/library-item.ts'
import type { Route } from '../../../common/records/route.ts'
import { h } from '../../kit/elements.ts'
import { waiting } from '../../kit/rows.ts'
import { QF, takeTurns } from '../../lib.ts'
import { type BookRecord, type Desk, type PubEvent, pubSections, sectionOf } from '../../pub/desk.ts'
import { pubUi } from '../../pub/kit/ui.ts'
import '../../pub/sections.ts'
import { forgetItems, itemOf, readItems, staleItems } from '../../pub/library-cache.ts'
import { renderList } from './list.ts'
import { openDesk } from './open-desk.ts'
import { allTitles } from './rail.ts'
import { GONE } from './saving.ts'

declare module '../../lib.ts' {
  interface Forge {
    pubSections: typeof pubSections
    pubUi: typeof pubUi
    /** Opens the desk of a thing of the Library, starting its record when it has none. */
    publish(thing: Pick<KeyedItem, 'key' | 'kind' | 'id' | 'title'>, section?: string): Promise<void>
    /** The record that holds a Library key. */
    recordOf(key: string): Promise<BookRecord | null>
    /** From the Library as the desk last read it. */
    pubItemOf(key: string): KeyedItem | null
  }
}

const SLOW_MS = 400

let paintList: (() => unknown) | null = null
let desk: Desk | null = null
/** The saves of the desk that was left last: the next one must read what they wrote. */
let leaving: Promise<void> | undefined
const turns = takeTurns()

async function renderDesk(root: HTMLElement, id: string, section?: string) {
  const current = turns.take()
  const sign = waiting('Opening the title…')
  // Most open at once; without a connection the Library takes its time.
  const slow = setTimeout(() => current() && root.append(sign), SLOW_MS)
  await leaving
  const [answer] = await Promise.all([QF.call('pub.get', id).catch(() => null), readItems()])
  clearTimeout(slow)
  if (!current()) return
  sign.remove()
  if (!answer?.ok) return root.append(h('div.empty', h('h2', answer?.error || GONE), h('div.row', allTitles(null))))
  desk = openDesk(root, answer.rec, section)
  QF.retitle()
}

function heard(message: PubEvent | null) {
  if (!message) return
  if (message.type === 'change') paintList?.()
  desk?.heard(message)
}

/** A book that was just brought into Write is offered at once. */
function listsChanged() {
  staleItems()
  paintList?.()
}

const page = {
  render(root: HTMLElement, { id, section }: Route) {
    if (id) return void renderDesk(root, id, section)
    paintList = renderList(root)
    // The top bar was drawn while the last title's desk was still there.
    QF.retitle()
  },
  leave() {
    turns.end()
    if (desk) leaving = desk.leave()
    paintList = desk = null
    return leaving
  },
  title: () => (desk ? desk.rec.title || 'Untitled' : 'Publish'),
  /** The account can be reached again, or no longer. */
  changed: listsChanged,
  actions: () => desk && sectionOf(desk.section)?.actions?.(desk),
  forget: forgetItems,
  desk: () => desk,
}

QF.pages.publish = page
QF.on('pub', heard)
QF.on('library', listsChanged)
QF.on('covers', ({ type }) => type === 'change' && staleItems())
Object.assign(QF, { pubSections, pubUi, pubItemOf: itemOf })

QF.recordOf = async key => {
  const answer = await QF.call('pub.find', key).catch(() => null)
  return answer?.ok ? answer.rec : null
}

QF.publish = async (thing, section) => {
  const { key, kind, id, title } = thing
  const stays = QF.stays()
  const name = QF.S.account?.name ?? ''
  // They are on this computer, whatever the site's lists do.
  const audiobooks = (await QF.call('library.every', 'audio').catch(() => null)) ?? []
  const made = kind === 'book' && audiobooks.find(audiobook => audiobook.fromBook === id)
  const audioOf = made ? `audio:${made.id}` : undefined
  const fromBook = kind === 'audiobook' ? audiobooks.find(audiobook => audiobook.id === id)?.fromBook : undefined
  const seed = { title, kind, fromBook, author: name.includes('@') ? '' : name, audioOf }
  const answer = await QF.call('pub.forItem', key, seed).catch(() => null)
  if (!stays()) return
  if (!answer?.ok) return QF.toast(answer?.error || 'That couldn’t be opened. Try again.')
  QF.go({ page: 'publish', id: answer.rec.id, section: section ?? (answer.created ? 'overview' : undefined) })
}
