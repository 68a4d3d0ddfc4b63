// The title's stores, and those it could still go to.

import { btn, type Child, h, icon, iconBtn } from '../../kit/elements.ts'
import { badge, row } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import { QF_PUB } from '../../pub-rules/lib.ts'
import { STORE_GROUPS, type StoreRow } from '../../pub-rules/types.ts'
import type { Desk } from '../desk.ts'
import { group } from '../kit/fields.ts'
import { foldOut } from '../kit/lists.ts'
import { footNote, onDay } from '../kit/sources.ts'
import { aiBadge, begun, changeEntry, entryOf, statusMenu } from './entry.ts'
import { FOR, fits, lacking, whereToStart } from './fit.ts'

/** Shows a store's checklist, or with '' the list. */
export type Show = (storeId: string) => void

function opener(store: StoreRow, badges: Child, line: string, show: Show, title?: string) {
  const onclick = () => show(store.id)
  return h(
    'button.item-words.store-opener',
    { type: 'button', title, 'data-store': store.id, onclick },
    h('span.item-title', store.name, badges),
    h('small.dim', line),
  )
}

function chosenRow(desk: Desk, store: StoreRow, show: Show) {
  const { done, url, status } = entryOf(desk, store)
  const ticked = store.steps.filter((_, at) => done[`s${at}`]).length
  const facts = [FOR[store.for].name, store.steps.length && `${ticked} of ${store.steps.length} steps done`]
  const line = [...facts, url && 'link saved'].filter(Boolean).join(' · ')
  const badges = [aiBadge(desk.rec, store), !store.open && badge('Closed', 'warn')]
  return h(
    'div.item.store-row',
    { class: status === 'live' && 'live' },
    icon(status === 'live' ? 'circle-check:fill' : 'circle'),
    opener(store, badges, line, show),
    statusMenu(desk, store, `Where it stands at ${store.name}`, () => show('')),
    iconBtn('chevron-right', 'Open the checklist', () => show(store.id)),
  )
}

function offeredRow(desk: Desk, store: StoreRow, show: Show) {
  const title = 'See what it asks for'
  if (!store.open) return h('div.item.store-row.closed', opener(store, null, store.closed || 'Closed', show, title))
  const fitting = fits(desk.rec, store)
  const line = fitting ? store.about : `Needs ${FOR[store.for].needs} in this title`
  function add() {
    changeEntry(desk, store, begun(desk, store), true)
    show(store.id)
  }
  return h(
    'div.item.store-row',
    opener(store, aiBadge(desk.rec, store), line, show, title),
    btn('sm', 'plus', 'Add', add, {
      'aria-label': `Add ${store.name}`,
      disabled: !fitting,
      title: !fitting && lacking(store),
    }),
  )
}

function underHeadings(desk: Desk, stores: readonly StoreRow[], show: Show) {
  return STORE_GROUPS.map(name => {
    const rows = stores.filter(store => store.group === name).map(store => offeredRow(desk, store, show))
    return rows.length > 0 && h('div.store-heading', h('h3', name), h('div.rows', rows))
  })
}

function offered(desk: Desk, stores: readonly StoreRow[], show: Show) {
  const fitting = stores.filter(store => fits(desk.rec, store))
  const others = stores.filter(store => !fitting.includes(store))
  const more = others.length === 1 ? 'One more store' : `${others.length} more stores`
  return [
    underHeadings(desk, fitting, show),
    others.length > 0 && foldOut(`${more}, for what this title does not have yet`, underHeadings(desk, others, show)),
  ]
}

function gallery(desk: Desk) {
  const key = desk.rec.parts.comic ?? ''
  if (!/^manga:\d{1,12}$/.test(key)) return null
  async function publish() {
    await desk.flush()
    QF.openMangaWith({ id: key, kind: desk.item(key)?.kind === 'comic' ? 'comic' : 'manga' }, 'publish')
  }
  const line = 'Free for anyone to read online. Choose its title, description, rating and cover page in the studio.'
  return group(
    'Our gallery',
    'Readers find it there; it links back to your other stores.',
    h('div.rows', row('Manga gallery', h('small.dim', line), btn('sm', 'globe', 'Publish to the gallery', publish))),
  )
}

export function storeList(desk: Desk, show: Show): Child {
  const { stores, checked } = QF_PUB.STORES
  if (!stores.length) return h('p.dim', 'The stores’ rules are missing from this copy of the app.')
  const chosen = stores.filter(store => entryOf(desk, store).on)
  const others = stores.filter(store => !chosen.includes(store))
  const rows = chosen.map(store => chosenRow(desk, store, show))
  return [
    rows.length > 0 &&
      group(
        'Your stores',
        'Open one for its checklist: every answer it asks for is filled in and ready to copy.',
        h('div.rows', rows),
      ),
    gallery(desk),
    rows.length
      ? group('Add another', null, offered(desk, others, show))
      : group('Choose where it will be sold', whereToStart(desk.rec), offered(desk, others, show)),
    footNote(
      'info',
      `Stores change their rules. These were checked${onDay(checked)} against each store’s own help pages: look at the store’s page before you rely on a number.`,
    ),
  ]
}
