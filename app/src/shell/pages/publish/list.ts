// The list of titles, and under it the things of the Library that have no record yet.

import { hasSquareLetters } from '../../../common/language/every-script.ts'
import type { KeyedItem } from '../../../common/records/library-item.ts'
import type { Workspace } from '../../../common/records/route.ts'
import type { TitleRow } from '../../../main/publish/records/records.ts'
import { btn, h, icon } from '../../kit/elements.ts'
import { note, waiting } from '../../kit/rows.ts'
import { QF, takeTurns } from '../../lib.ts'
import { noonOf, soldLine } from '../../pub/kit/figures.ts'
import { isUnread, KIND, readItems, thumb, tile } from '../../pub/library-cache.ts'

/**
 * So many cards are drawn at first; a button offers the rest.
 */
const FIRST_OFFERED = 60
const DAY_MS = 86_400_000

/**
 * Drops false, undefined and empty text, so that callers can write a condition in place: “Ann”,
 * false and “Audiobook” give “Ann · Audiobook”.
 */
const joined = (...parts: (string | false | undefined)[]) => parts.filter(Boolean).join(' · ')

function launchLine(day: string) {
  const noon = noonOf(day)
  if (!noon) return ''
  // Noon to noon: in the evening, tomorrow is still tomorrow.
  const days = Math.round((noon.getTime() - new Date().setHours(12, 0, 0, 0)) / DAY_MS)
  // Rounding absorbs a change of the clocks: 23 hours are 0.96 of a day and still give 1, “Out
  // tomorrow”. A day of -1 ends here, 0 reads “Out today” and 3 reads “Out in 3 days”.
  if (days < 0) return `Out since ${noon.toLocaleDateString(undefined, { day: 'numeric', month: 'short' })}`
  return days > 1 ? `Out in ${days} days` : days ? 'Out tomorrow' : 'Out today'
}

function titleRow({ id, title, author, parts, stores, live, launch, sold }: TitleRow) {
  const who = joined(author, parts.book && 'Book', parts.comic && 'Comic', parts.audio && 'Audiobook')
  // Sales are told for any number of units but 0, a negative one included, and with 0 units when
  // there is a royalty entry. With one store chosen and none live the line begins “0 of 1 store
  // live”.
  const facts = joined(
    stores ? `${live} of ${stores} ${stores === 1 ? 'store' : 'stores'} live` : 'No stores chosen yet',
    launchLine(launch),
    sold && (sold.units !== 0 || Object.keys(sold.royalty).length > 0) && soldLine(sold.units, sold.royalty),
  )
  const name = title || 'Untitled'
  return h(
    'button.item.pub-title',
    { type: 'button', title: `Open “${name}”`, onclick: () => QF.go({ page: 'publish', id }) },
    thumb(parts),
    h('span.item-words', h('b', name), h('span', who || 'No author yet'), h('small.pub-note', facts)),
    icon('chevron-right', 'sm'),
  )
}

function offered(rows: TitleRow[], items: KeyedItem[]) {
  const taken = new Set(rows.flatMap(row => Object.values(row.parts)))
  const keys = new Set(items.map(item => item.key))
  // An audiobook gets no card of its own while its book is in the Library or already belongs to a
  // title. One made from book 12 is looked up as `write:12`; when neither set has that key, the
  // audiobook is offered by itself.
  const goesWithBook = ({ kind, fromBook }: KeyedItem) =>
    kind === 'audiobook' && !!fromBook && (keys.has(`write:${fromBook}`) || taken.has(`write:${fromBook}`))
  return items.filter(item => item.kind !== 'cover' && !taken.has(item.key) && !goesWithBook(item))
}

function card(thing: KeyedItem, items: KeyedItem[]) {
  const { ws, id, title } = thing
  const kind = KIND[ws] ?? KIND.write
  const audiobook = thing.kind === 'book' ? items.findLast(item => item.fromBook === id) : undefined
  // A cover that has no picture yet is passed over, so it can't push aside one that could be
  // shown.
  const covers = items.filter(({ book, cover }) => cover && book?.ws === ws && String(book.id) === id)
  // Audio takes a square cover and everything else one that isn't square. When no cover has the
  // fitting shape the first one is used, so a book with only a square cover still shows it.
  const made = covers.find(({ size }) => (size === 'square') === (ws === 'audio')) ?? covers[0]
  const letters = { class: hasSquareLetters(title) && 'square-letters' }
  const onclick = () => QF.publish(thing)
  return h(
    'button.pub-card',
    { type: 'button', title: `Get “${title}” ready to publish`, onclick },
    tile(kind, made?.cover || thing.cover || audiobook?.cover || '', h('span.tile-title', letters, title)),
    h('b.card-title', letters, title),
    // A comic's own line begins with what it is.
    h('small.pub-note', joined(ws !== 'manga' && kind.label, thing.sub, audiobook && 'with its audiobook')),
  )
}

function nothingYet() {
  const start = (ws: Workspace, label: string) =>
    btn(null, KIND[ws].icon, label, () => QF.go({ page: 'home', ws, focus: true }))
  return h(
    'div.empty',
    h('h2', 'Nothing to publish yet'),
    h(
      'p',
      'Write a book, draw a comic or make an audiobook first. It appears here, ready to be given a description, a cover and its stores.',
    ),
    h('div.row', start('write', 'Write a book'), start('manga', 'Draw a manga'), start('audio', 'Make an audiobook')),
  )
}

const unreadNote = () =>
  note('warn', [
    h('b', 'Your account can’t be reached just now. '),
    'Your books, manga and comics are kept there, and are offered here again once it can.',
  ])

function listed(rows: TitleRow[], items: KeyedItem[], all: boolean, showAll: () => void) {
  const every = offered(rows, items)
  const things = all ? every : every.slice(0, FIRST_OFFERED)
  // An account that can't be reached must not look like one where nothing was ever made, so the
  // two cases get different words.
  if (!rows.length && !things.length) return isUnread() ? unreadNote() : nothingYet()
  // Each card gets all `items` and not just `things`, because it looks up covers and audiobooks
  // that `offered` has left out.
  const cards = things.map(thing => card(thing, items))
  return [
    rows.length > 0 && [h('h2', 'Your titles'), h('div.rows', rows.map(titleRow))],
    things.length > 0 && [
      h('h2', rows.length ? 'Get another one ready' : 'Choose what to publish'),
      h('div.pub-cards', cards),
      things.length < every.length && btn('sm', null, `Show all ${every.length.toLocaleString()}`, showAll),
    ],
    isUnread() && unreadNote(),
  ]
}

/** Answers a function that reads and draws it again. */
export function renderList(root: HTMLElement) {
  const box = h('div.pub-list', { 'aria-busy': 'true' }, waiting('Gathering your titles…'))
  const lead =
    'Everything a title needs to go on sale, in one place: its description, its cover and print files, a checklist for each store, the marketing, and the readers.'
  root.append(h('div.pub-home', h('h1', 'Publish'), h('p.pub-lead', lead), box))
  const turns = takeTurns()
  // Kept outside `paint`, so that a list once opened in full stays so when it is read again.
  let all = false

  async function paint() {
    const current = turns.take()
    const [rows, items] = await Promise.all([QF.call('pub.list').catch(() => null), readItems()])
    // Either a newer `paint` has started, whose answer should win, or the list has left the page
    // and there is nothing to draw in.
    if (!current() || !box.isConnected) return
    box.ariaBusy = null
    // Uses the rows and items already read, so `showAll` needs no new call. Titles that could not
    // be read are drawn as an empty list.
    const draw = () => QF.redraw(box, () => listed(Array.isArray(rows) ? rows : [], items, all, showAll))
    function showAll() {
      all = true
      draw()
    }
    draw()
  }
  paint()
  return paint
}
