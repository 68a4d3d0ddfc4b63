/*
 * Draws the Library page and keeps its state in module variables, so that group, query, order and
 * lists outlive a visit. `load` fills `state.shelf`, `search` fills `state.found` from it, and
 * `paint` draws the tabs and the grid from both. A changed query has to pass through `search`; a
 * changed group or order needs only `paint`. `load` and `search` check after waiting that they are
 * still wanted, since a newer search or another person may have come between. The item menu at the
 * end uses the same shelf, even when the page was never opened.
 */
import { keyOf } from '../../../common/pages/shortcuts.ts'
import { type KeyedItem, type LibraryItem, MOST_LISTED } from '../../../common/records/library-item.ts'
import type { Workspace } from '../../../common/records/route.ts'
import { inTime } from '../../../common/time.ts'
import { readAccountLists } from '../../frame/routing.ts'
import { add, type Child, h, icon } from '../../kit/elements.ts'
import { note } from '../../kit/rows.ts'
import { QF, takeTurns } from '../../lib.ts'
import { allOf } from './all-of.ts'
import { actions, asItem, type Held } from './library-actions.ts'
import { card } from './library-card.ts'
import { GROUPS, type Group, inGroup, inOrder, isGroup, type Shelf, type Sort, shelf } from './library-items.ts'

declare module '../../lib.ts' {
  interface Forge {
    /** What can be done with a thing that another list shows, at the pointer. */
    itemMenu(event: MouseEvent, ws: Workspace, row: LibraryItem): Promise<void>
    /** The audiobook made from a Write book; null when there is none. */
    audiobookMadeFrom(bookId: string | number): Promise<LibraryItem | null>
  }
}

/** What the window shows is drawn at once (a card takes about 185 by 430 pixels), the next ones as they are neared. */
const screenful = () => Math.ceil((innerWidth * innerHeight) / 75_000)

const fresh = () => ({
  group: 'all' as Group,
  query: '',
  sort: 'recent' as Sort,
  /** Null before the first read. */
  shelf: null as Shelf | null,
  shared: {} as Held['shared'],
  /** What the query finds; null without one. */
  found: null as readonly KeyedItem[] | null,
  /** Something changed while the Library was not in front. */
  stale: false,
})

/** So long the cards wait for their marks of what is shared, and a menu for newer lists. */
const PATIENCE_MS = 1000

let state = fresh()
/** The parts of the screen while it is drawn. */
let view: { find: HTMLInputElement; tabs: HTMLElement; box: HTMLElement } | null = null
/** Another person's lists are never taken over. */
const person = takeTurns()
let isPerson = person.take()

const held = (): Held => ({ shelf: state.shelf ?? shelf([]), shared: state.shared, reload: () => load(true) })

/**
 * A failed read keeps the shelf there was. When there was none an empty one takes its place, so
 * that the waiting message ends.
 */
async function load(force: boolean) {
  // Copied before the wait: after `forget` the variable holds the next person's turn, which would
  // let this person's answer in.
  const current = isPerson
  const marks = markShared(force)
  const all = await QF.call('library.all', force).catch(() => null)
  // Asked for before the list, but waited for at most a second after it. `markShared` answers only
  // true or false, so null means that time ran out: the cards are drawn without the new marks, and
  // the last line paints again once those come.
  const marked = await inTime(marks, PATIENCE_MS, () => null)
  if (!current()) return
  if (all) state.shelf = shelf(all.items)
  state.shelf ??= shelf([])
  // As far down as the person has come: the list must not jump under them.
  await search(drawn)
  if (marked === null) marks.then(came => came && current() && paint(drawn))
}

/** False when it can't be told what is shared. */
async function markShared(force: boolean) {
  const current = isPerson
  const shared = await QF.sharedMap(force).catch(() => null)
  if (!shared || !current()) return false
  state.shared = Object.fromEntries(Object.entries(shared).filter(([, item]) => !item?.removed))
  return true
}

// Empty places

const home = (ws: Workspace) => () => QF.go({ page: 'home', ws, focus: true })

/**
 * `button` labels the action in the group's own empty place, `first` the same action where all
 * four stand side by side. `all` has no entry, because `nothingYet` serves it.
 */
const EMPTY: Record<
  Exclude<Group, 'all'>,
  { line: string; button: string; icon: string; first: string; run(): void }
> = {
  books: {
    line: 'No books yet.',
    button: 'Write a book',
    first: 'Write a book',
    icon: 'pen-line',
    run: home('write'),
  },
  comics: {
    line: 'No manga or comics yet.',
    button: 'Draw one',
    first: 'Draw a manga',
    icon: 'book-image',
    run: home('manga'),
  },
  audio: {
    line: 'No audiobooks yet.',
    button: 'Make an audiobook',
    first: 'Make an audiobook',
    icon: 'headphones',
    run: home('audio'),
  },
  covers: {
    line: 'No covers yet.',
    button: 'Make a cover',
    first: 'Make a cover',
    icon: 'image',
    run: () => QF.go({ page: 'covers' }),
  },
}

const empty = (title: string, ...rest: Child[]) => h('div.empty', h('h2', title), rest)

const nothingYet = () =>
  empty(
    'Nothing here yet',
    h('p', 'Whatever you make appears here: books, manga and comics, audiobooks and covers, all in one place.'),
    h(
      'div.row',
      Object.values(EMPTY).map(({ icon, first, run }) => QF.btn('', icon, first, run)),
    ),
  )

/**
 * Needs no new search: `found` holds the matches of every group, and `contents` picks out the open
 * one's.
 */
function show(group: Group) {
  state.group = group
  paint()
}

/**
 * Without a query `search` never waits, so the screen is redrawn before the focus moves. The Clear
 * button vanishes in that redraw, and the keyboard would be left nowhere.
 */
function clearFind() {
  state.query = ''
  if (view) view.find.value = ''
  search()
  view?.find.focus()
}

const searches = takeTurns()

/** Draws what the query finds, at least so many cards of it; until then what was there stays. */
async function search(least = 0) {
  // Taken for an empty query too, so that a slower search still running can't bring its matches
  // back after the field was cleared.
  const current = searches.take()
  const { shelf: now, query } = state
  if (now && query.trim()) {
    const found = await now.find(query, current)
    if (!found || !current()) return
    state.found = found
  } else state.found = null
  paint(least)
}

/** Where the account has more than it lists. */
function olderOnes({ counts }: Shelf, group: Group) {
  // A count that reaches `MOST_LISTED` is read as a list cut short. In `all` both hints can
  // appear, in books or comics only their own, and under audiobooks or covers none.
  const isCut = (one: Group) => (group === 'all' || group === one) && (counts.get(one) ?? 0) >= MOST_LISTED
  const places = [
    isCut('books') && 'Older books are in Write, under “My books”.',
    isCut('comics') && 'Older manga and comics are in Manga, under “My comics”.',
  ].filter(Boolean)
  return places.length > 0 && h('p', `Only your newest are listed here. ${places.join(' ')}`)
}

function nothingMatches(now: Shelf, elsewhere: number) {
  const query = state.query.trim()
  const older = olderOnes(now, state.group)
  const clearButton = QF.btn('', 'x', 'Clear', clearFind)
  if (!elsewhere)
    return empty(
      `Nothing matches “${query}”`,
      h('p', 'Check the spelling, or try a shorter word.'),
      older,
      h('div.row', clearButton),
    )
  return empty(
    `Nothing matches “${query}”`,
    h('p', `${elsewhere} ${elsewhere === 1 ? 'match' : 'matches'} in the rest of your library.`),
    older,
    h(
      'div.row',
      QF.btn('', 'search', 'Look in everything', () => show('all')),
      clearButton,
    ),
  )
}

// The grid

let more: IntersectionObserver | null = null
/** How many cards there are so far. */
let drawn = 0

/**
 * `least` keeps a redraw from shortening the list: with 60 cards drawn and a window of 1500 by
 * 1000, whose screenful is 20, the first batch is 60. `drawn` can start again at 0 because its old
 * value was passed in before.
 */
function grid(items: readonly KeyedItem[], least: number) {
  const now = held()
  const list = h('div.library-grid')
  const end = h('div.library-end')
  drawn = 0
  const next = (count = screenful()) => {
    const batch = items.slice(drawn, drawn + count)
    drawn += batch.length
    list.append(...batch.map(item => card(now, item)))
    if (drawn >= items.length) more?.disconnect()
  }
  more = new IntersectionObserver(
    seen => {
      if (!seen.at(-1)!.isIntersecting) return
      next()
      // Still in reach after the batch: looking again tells.
      more?.unobserve(end)
      // An observer reports changes, and once for each newly observed element. An end mark that
      // stays within the 1200 pixels changes nothing, so without being observed anew it would not
      // report again and the list would stop growing.
      if (drawn < items.length) more?.observe(end)
    },
    { root: document.getElementById('page'), rootMargin: '1200px' },
  )
  next(Math.max(least, screenful()))
  if (drawn < items.length) more.observe(end)
  return [list, end]
}

/** The account's things are missing from this group. */
const lacksThings = ({ counts }: Shelf, group: Group) =>
  QF.S.unread && group !== 'audio' && group !== 'covers' && !counts.get('books') && !counts.get('comics')

function unreadNote() {
  async function again() {
    button.disabled = true
    button.replaceChildren(icon('loader-circle', 'spin'), 'Try again')
    await readAccountLists()
    // Once the lists have come, the Library is drawn with them.
    if (QF.S.unread) paint(drawn)
  }
  const button = QF.btn('', 'refresh-cw', 'Try again', again)
  const words = [
    h('b', 'Your account can’t be reached just now. '),
    'Your books, manga and comics are kept there, and are listed here again once it can.',
  ]
  return h('div.library-unread', note('warn', words, { action: button }))
}

function contents(now: Shelf, least: number): Child {
  const { items } = now
  const { group, sort, found } = state
  if (!items.length && !QF.S.unread) return nothingYet()
  // Until the first search has ended, `found` is null though letters are already typed. The query
  // counts as empty for that long, so the whole list stays in its order and no one is told that
  // nothing matches.
  const query = found ? state.query : ''
  const matches = found ?? items
  const left = inOrder(
    matches.filter(item => inGroup(item, group)),
    sort,
    query,
  )
  if (left.length) return grid(left, least)
  if (query.trim()) return nothingMatches(now, group === 'all' ? 0 : matches.length)
  if (lacksThings(now, group)) return null
  // This also rules out `all` for the lookup below, since `EMPTY` has no such key.
  if (group === 'all') return nothingYet()
  const { line, button, run } = EMPTY[group]
  return empty(line, h('div.row', QF.btn('primary', 'plus', button, run)))
}

/**
 * Does nothing while the page is closed, so `load` may run for a menu on another page.
 */
function paint(least = 0) {
  if (!view) return
  const { tabs, box } = view
  QF.redraw(tabs, () =>
    GROUPS.map(([group, name]) => {
      // Counted over the whole shelf, so a search doesn't change it. A group without items has no
      // entry and shows no number.
      const count = state.shelf?.counts.get(group)
      return h(
        'button.tab',
        { type: 'button', role: 'tab', 'aria-selected': String(group === state.group), onclick: () => show(group) },
        name,
        count && h('span.count', count.toLocaleString()),
      )
    }),
  )
  // The old observer would otherwise go on filling a grid that is gone, and move the shared
  // `drawn` with it.
  more?.disconnect()
  const { shelf: now } = state
  QF.redraw(box, () =>
    now
      ? [lacksThings(now, state.group) && unreadNote(), contents(now, least)]
      : h('div.gathering', { role: 'status' }, icon('loader-circle', 'spin'), 'Gathering what you have made…'),
  )
}

// Find

let typing: ReturnType<typeof setTimeout> | undefined

function findField() {
  const input = h('input', {
    type: 'search',
    placeholder: 'Find by title…',
    'aria-label': 'Find in your library',
    spellcheck: 'false',
    value: state.query,
    // Each key starts the 90 ms anew: letters typed 60 ms apart lead to one search, after the last
    // of them.
    oninput: () => {
      state.query = input.value
      clearTimeout(typing)
      typing = setTimeout(search, 90)
    },
    onkeydown: (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || !input.value) return
      event.preventDefault()
      event.stopPropagation()
      clearTimeout(typing)
      clearFind()
    },
  })
  return input
}

window.addEventListener('keydown', event => {
  // Alt is ruled out because AltGr can report itself as Ctrl with Alt. The browser's own find is
  // replaced only with the Library in front and no sheet open.
  const asked = (event.ctrlKey || event.metaKey) && !event.altKey && keyOf(event) === 'f'
  if (!asked || !view || QF.S.route.page !== 'library' || document.querySelector('#sheets > *')) return
  event.preventDefault()
  view.find.focus()
  view.find.select()
})

const ORDERS: readonly (readonly [Sort, string])[] = [
  ['recent', 'Newest first'],
  ['title', 'By title'],
]

function orderList() {
  const list = h(
    'select',
    {
      'aria-label': 'Order',
      title: 'The order of the list',
      value: state.sort,
      onchange: () => {
        state.sort = list.value === 'title' ? 'title' : 'recent'
        paint()
      },
    },
    ORDERS.map(([sort, name]) => h('option', { value: sort }, name)),
  )
  return list
}

let changing: ReturnType<typeof setTimeout> | undefined

QF.pages.library = {
  render(root, route) {
    if (isGroup(route.group)) state.group = route.group
    const find = findField()
    const tabs = h('div.tabs', { role: 'tablist', 'aria-label': 'What to show' })
    const box = h('div.library-box')
    view = { find, tabs, box }
    add(
      root,
      h(
        'div.library',
        h(
          'div.library-bar',
          h('div.find', icon('search'), find),
          h('div.pick', orderList(), icon('chevron-down', 'sm')),
        ),
        tabs,
        box,
      ),
    )
    // Shows the shelf of an earlier visit at once, or the waiting message; the read that follows
    // paints again when it ends.
    paint()
    load(false)
    if (route.find) setTimeout(() => find.focus(), 30)
  },
  leave() {
    more?.disconnect()
    clearTimeout(typing)
    view = null
  },
  actions: () => QF.shareActions(),
  changed() {
    if (QF.S.route.page !== 'library') {
      state.stale = true
      return
    }
    clearTimeout(changing)
    // A burst of changes ends in one read, 250 ms after the last. The `true` is handed to `load`
    // as `force`.
    changing = setTimeout(load, 250, true)
  },
  reload: () => load(true),
  // Ends both kinds of turn, so that an answer still on its way for the last person is dropped and
  // doesn't fill the new state.
  forget() {
    clearTimeout(changing)
    searches.end()
    isPerson = person.take()
    state = fresh()
  },
}

QF.itemMenu = async (event, ws, row) => {
  if (!row.id) return
  event.preventDefault()
  const point = new DOMRect(event.clientX, event.clientY)
  const { route } = QF.S
  if (!state.shelf || state.stale) {
    // Read and cleared before loading, so that a change arriving meanwhile can mark the lists
    // stale again.
    const force = state.stale
    state.stale = false
    const loading = load(force)
    // With older lists at hand a second is the longest wait, and then they serve. With none there
    // is nothing to fall back on, so the read is awaited to its end.
    await (state.shelf ? inTime(loading, PATIENCE_MS) : loading)
    if (QF.S.route !== route) return
  }
  const now = held()
  const item = now.shelf.byKey(`${ws}:${row.id}`) ?? asItem(ws, row)
  QF.menu({ getBoundingClientRect: () => point }, actions(now, item))
}

QF.audiobookMadeFrom = async bookId => {
  // Compared as text, so that a book id of 12 also matches “12”. `allOf` is asked only when the
  // recent audiobooks hold none made from this book.
  const isOfBook = ({ fromBook }: LibraryItem) => !!fromBook && String(fromBook) === String(bookId)
  const recent = await QF.call('library.recent', 'audio', false).catch(() => [])
  return recent.find(isOfBook) ?? (await allOf('audio', recent)).find(isOfBook) ?? null
}
