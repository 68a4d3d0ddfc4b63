/*
 * Replays a person's moves over a plain places record and checks where Back leads, what it says
 * and what is kept of a place. `walk` stands in for the shell: it asks `moveTo`, `openStudio`,
 * `openAgain` or `backButton` what should happen and writes the answer into one record that its
 * helpers share. What a studio would report is fed in through `hear` or `shows`, so the order of
 * those calls is part of each case. A studio that is opened has shown nothing until it is heard.
 */
import { expect, test } from 'vitest'
import {
  backButton,
  heardNav,
  lastPlace,
  moveTo,
  noPlaces,
  openAgain,
  openStudio,
  type Places,
  pageKey,
  placesToSave,
  placeToKeep,
  type ScreenRoute,
  type StudioTarget,
} from './routes.ts'

const SITE = 'https://studio.example'

/** A person who walks through the suite; only the record moves. */
function walk(start: Partial<Places> = {}) {
  // `start` is spread last, so a case can replace the workspace or the route. `noPlaces` makes new
  // `at` and `nav` objects on each call, which is why the helpers may write into them without one
  // walk touching another.
  const s = { ...noPlaces(), ws: 'write' as const, route: { page: 'home' }, signedIn: true, ...start } as Places & {
    signedIn: boolean
  }
  function show(ws: Places['ws'], { target, places }: ReturnType<typeof openStudio>) {
    // An opening without a target has empty `places`, so the studio's record stays as it was and
    // only the route and workspace change.
    Object.assign(s, places, { ws, route: { page: 'studio' } })
    // From here on a screen without a `back` of its own leads to this studio instead of the
    // workspace's home.
    s.at[ws] = 'studio'
    return target
  }
  const open = (ws: Places['ws'], target?: StudioTarget) => show(ws, openStudio(s, ws, target))
  function go(route: Partial<ScreenRoute>, title?: string) {
    // Always framed, so settings and AI set-up answer `window` here and none of the branches below
    // moves the record.
    const move = moveTo(s, route, true, title)
    if (move.to === 'studio') open(move.ws, move.target)
    else if (move.to === 'again') show(move.place.ws, openAgain(s, move.place))
    else if (move.to !== 'window') {
      s.route = move.route
      // A place reached by Back carries the workspace it was left in; a plain move carries none
      // and stays in the current one.
      s.ws = move.route.ws ?? s.ws
    }
    return move
  }
  const hear = (state: Parameters<typeof heardNav>[1]) => Object.assign(s, heardNav(s, state))
  return {
    s,
    open,
    go,
    hear,
    /** The audio studio tells what it shows, after the last of what it was asked for. */
    shows: (route: string, arg = '', more = {}) =>
      hear({ ws: 'audio', route, arg, title: arg || route, asked: s.asked, ...more }),
    back: () => backButton(s)?.label,
    /** Presses Back, and answers what it said. */
    press() {
      // Throws on Home, where there is no Back, so a case must stop pressing once it gets there.
      const { label, way, forget } = backButton(s)!
      // Dropped before the move, or the studio would offer the same way back again when it is next
      // opened as it was. `way` already holds the whole chain, so nothing is lost for the move
      // itself.
      if (forget) s.studios = { ...s.studios, [forget]: { ...s.studios[forget]!, back: undefined } }
      // A `history` way matches neither branch: the record waits until the studio tells where it
      // went.
      if ('go' in way) go(way.go)
      else if ('open' in way) open(way.open)
      return label
    },
  }
}

test('signed out, every road leads to the sign-in screen', () => {
  const { s, go } = walk()
  s.signedIn = false
  // The whole route is replaced, so the workspace that was asked for is gone too.
  expect(go({ page: 'library', ws: 'manga' })).toEqual({ to: 'bare', route: { page: 'signin' } })
})

test('settings open over the screen in front and leave no trace in Back', () => {
  const { s, go } = walk()
  go({ page: 'library' })
  const before = s.route
  expect(go({ page: 'settings' }).to).toBe('window')
  expect(s.route).toBe(before)
  // Without sidebar and top bar there is nothing to open over, so the same request becomes a page.
  expect(moveTo(s, { page: 'settings' }, false).to).toBe('page')
})

test('a book opened from the Library goes back there until the studio shows another page', () => {
  const { open, go, hear, back } = walk()
  go({ page: 'library' })
  open('write', { path: '/dashboard/write.php?id=7' })
  expect(back()).toBe('Back to Library')

  const at = (path: string, more = {}) =>
    hear({ ws: 'write', url: SITE + path, canBack: true, backTitle: 'Plan', ...more })
  // A page still loading changes `nav` but not the studio's place, so it does not use up the way
  // back to the Library.
  at('/dashboard/', { loading: true })
  at('/dashboard/write.php?id=7')
  // The key is made of the path and the book's number; another tab or hash leaves it alone, and
  // Back with it.
  at('/dashboard/write.php?id=7&tab=publish#stores')
  expect(back()).toBe('Back to Library')
  at('/dashboard/write.php?id=8')
  expect(back()).toBe('Back to Plan')
  // A partial message is merged into what was heard before. With `canBack` now false and no `back`
  // on the place, only the workspace's home is left.
  hear({ ws: 'write', canBack: false, partial: true })
  expect(back()).toBe('Back to Write home')
})

test('a book that the suite reads in Write meanwhile is not the one that was opened from here', () => {
  const { open, go, hear, back } = walk()
  const page = (id: number) => ({ ws: 'write' as const, url: `${SITE}/write.php?id=${id}` })
  go({ page: 'publish' })
  open('write', { path: '/write.php?id=101' })
  // The studio was asked for 101, so book 7 is passed over and the place goes on waiting. Once 101
  // has come the wait ends, and book 8 counts as a page of its own.
  hear(page(7))
  hear(page(101))
  expect(back()).toBe('Back to Publish')
  hear(page(8))
  expect(back()).not.toBe('Back to Publish')
})

test('where the site leads elsewhere than to the book that was opened, its next page has a Back of its own', () => {
  const { open, go, hear, back } = walk()
  const at = (path: string) => hear({ ws: 'write', url: SITE + path, canBack: true, backTitle: 'Plan' })
  go({ page: 'library' })
  open('write', { path: '/dashboard/write.php?id=7' })
  // An address without a book number cannot contradict the wanted 7, so it is taken as the page
  // that was opened and gets the Library as its Back.
  at('/dashboard/projects.php')
  expect(back()).toBe('Back to Library')
  at('/dashboard/write.php?id=8')
  expect(back()).toBe('Back to Plan')
})

test('a site’s own Back finds the pages again that were opened from elsewhere, with their way back', () => {
  const { open, go, hear, back, press } = walk()
  const at = (entry: number) =>
    hear({ ws: 'write', url: `${SITE}/dashboard/write.php?id=${entry}`, entry, canBack: true, backTitle: 'Plan' })
  go({ page: 'library' })
  open('write', { path: '/dashboard/write.php?id=1' })
  // On its way, there, and left before it had loaded whole.
  const first = { ws: 'write', url: `${SITE}/dashboard/write.php?id=1` } as const
  hear({ ...first, front: true })
  // Still loading, but its entry number and known key are enough to tie entry 1 to the Library.
  // Without that number the page could not be found again later.
  hear({ ...first, entry: 1, loading: true })
  at(2)
  go({ page: 'covers' })
  open('write', { path: '/dashboard/write.php?id=3' })
  at(3)
  open('write', { path: '/dashboard/write.php?id=4' })
  at(4)
  // Entries 1 and 3 were opened from the Library and from Book covers, and are remembered as
  // doors. Entries 2 and 4 were reached inside the site, so they get the site's own `backTitle`.
  const said = [4, 3, 2, 1].map(entry => {
    at(entry)
    return back()
  })
  expect(said).toEqual(['Back to Plan', 'Back to Book covers', 'Back to Plan', 'Back to Library'])
  press()
  open('write')
  expect(back()).toBe('Back to Plan')
})

test('the page key takes the first numeric id of the address', () => {
  // `id=new` is skipped because it is not a number, and 12 is taken before the later 3.
  expect(pageKey({ ws: 'manga', url: `${SITE}/tools/x?id=new&manga_project_id=12&id=3` })).toContain('/tools/x#12')
  expect(pageKey({ ws: 'audio', route: 'project', arg: 'p1' })).toBe('["project","p1",""]')
})

test('through audiobooks and screens in turns, Back leads to each of them once, and then home', () => {
  const { go, open, shows, press, s } = walk({ ws: 'audio' })
  open('audio', { route: 'project', arg: 'one' })
  shows('project', 'one')
  go({ page: 'library' })
  expect(open('audio', { route: 'project', arg: 'two' })).toEqual({ route: 'project', arg: 'two', asked: 2 })
  shows('project', 'two')
  shows('voices')
  const said = []
  // The limit of five ends the loop even if Back should go round in circles; four presses are
  // expected.
  for (let presses = 0; presses < 5 && s.route.page !== 'home'; presses++) {
    said.push(press())
    // After a press into the studio its place is still awaited. The studio has to confirm it
    // before the next step, as it would in use.
    const target = s.route.page === 'studio' && s.studios.audio?.target
    if (target) shows(target.route!, target.arg)
  }
  expect(said).toEqual(['Back to two', 'Back to Library', 'Back to one', 'Back to Audio home'])
})

test('what the audio studio says of a place that was left already is no step', () => {
  const { open, shows, press, s } = walk({ ws: 'audio' })
  open('audio', { route: 'library' })
  for (const place of ['library', 'voices', 'queue']) shows(place)
  press()
  press()
  // The two presses raised `asked` to 3 and this message carries 2, so it is ignored. Taken as
  // news it would become a step, and Back would then say "Back to voices".
  shows('voices', '', { asked: s.asked - 1 })
  shows('library')
  expect(backButton(s)?.label).toBe('Back to Audio home')
})

test('a place that the audio studio only passes through is never gone back to', () => {
  const { go, open, shows, back } = walk()
  go({ page: 'bookcheck', id: '7' })
  open('audio', { route: 'library', start: { fromBooks: true } })
  shows('library')
  expect(back()).toBe('Back to Check the book')
  // The library was opened with a `start`, so it is only passed through, and `prepare` is never a
  // step either. Both hand their own Back on, which still is the book check.
  shows('prepare')
  shows('project', 'new')
  expect(back()).toBe('Back to Check the book')
  // The person's own new book, begun from the list, and one that was cancelled.
  shows('library')
  shows('prepare')
  shows('library')
  expect(back()).toBe('Back to new')
  shows('prepare')
  shows('project', 'next')
  expect(back()).toBe('Back to library')
  // `instead` drops the project that showed. The place below it is this same library, so that one
  // is taken up again with its Back to "new", not stacked twice.
  shows('library', '', { instead: true })
  expect(back()).toBe('Back to new')
})

test('a window over the audio studio is closed first', () => {
  const { open, shows, s } = walk()
  open('audio', { route: 'voices' })
  shows('voices', '', { covered: true })
  // The label still names the place under the window, but the press goes to the studio's history.
  expect(backButton(s)).toEqual({ label: 'Back to Write home', way: { history: true } })
})

test('from one studio to another and back, to the page that was left there', () => {
  const { open, hear, shows, press, s } = walk()
  const book = (id: number) => hear({ ws: 'write', url: `${SITE}/dashboard/write.php?id=${id}`, title: `Book ${id}` })
  open('write', { path: '/x' })
  book(7)
  open('audio', { route: 'project', arg: 'p1' })
  shows('project', 'p1')
  // Write moves on in the background. The way back took its address and title when audio was
  // opened, so it still leads to book 7, and Write is asked for that address again.
  book(8)
  expect(press()).toBe('Back to Book 7')
  expect([s.ws, s.studios.write?.target]).toEqual(['write', { url: `${SITE}/dashboard/write.php?id=7` }])
})

test('a link on a page of one studio into another is a way back too', () => {
  const { s, open, hear, back } = walk()
  open('write', { path: '/x' })
  hear({ ws: 'write', url: `${SITE}/dashboard/`, title: 'My books' })
  // Has to be heard while Write is still in front, since the way back is taken from the place that
  // shows at that moment.
  hear({ ws: 'manga', partial: true, led: true })
  Object.assign(s, { ws: 'manga', route: { page: 'studio' } })
  hear({ ws: 'manga', url: `${SITE}/manga-gallery.php`, title: 'Gallery', front: true })
  expect(back()).toBe('Back to My books')
})

test('Back to a screen brings the workspace along that it was opened in', () => {
  const { go, open, shows, press, s } = walk()
  go({ page: 'library' })
  open('audio', { route: 'voices' })
  shows('voices')
  press()
  expect([s.ws, s.route.page, backButton(s)?.label]).toEqual(['write', 'library', 'Back to Write home'])
  go({ page: 'library' })
  expect(backButton(s)?.label).not.toBe('Back to Library')
})

test('a chain of titled screens keeps five places', () => {
  const { s, go } = walk()
  for (const id of ['1', '2', '3', '4', '5', '6', '7']) go({ page: 'cover', id }, `Cover ${id}`)
  const chain = []
  for (let place = s.route.back; place; place = place.back) chain.push(place.id)
  // The way back is cut to one place with four below it, so cover 1 and the Home beneath it fall
  // off.
  expect(chain).toEqual(['6', '5', '4', '3', '2'])
})

test('going to the same place records no Back to itself', () => {
  const { s, go } = walk()
  go({ page: 'covers' })
  go({ page: 'covers' })
  expect(s.route.back).toBeUndefined()
})

test('from a title to the Publish list, Back leads where the title’s did before the list', () => {
  const { go, back } = walk()
  go({ page: 'library' })
  go({ page: 'publish' })
  go({ page: 'publish', id: 'r1' }, 'The Salt Road')
  // The title's Back is the list itself, so the new list skips it and takes that list's own Back,
  // the Library.
  go({ page: 'publish' }, 'The Salt Road')
  expect(back()).toBe('Back to Library')
})

test.each<[string, ScreenRoute, string]>([
  ['a cover without a Back', { page: 'cover', id: 'c' }, 'Back to your covers'],
  ['one title of the desk', { page: 'publish', id: 'r' }, 'All titles'],
  ['any other screen', { page: 'library' }, 'Back to Write home'],
  ['from a named place', { page: 'library', back: { page: 'cover', id: 'c', name: 'Blue hour' } }, 'Back to Blue hour'],
  ['from another Home', { page: 'covers', back: { page: 'home', ws: 'audio' } }, 'Back to Audio home'],
])('Back of %s', (_, route, label) => {
  expect(walk({ route }).back()).toBe(label)
})

test('from a cover that the suite opened with, Back leads up to the list and then out', () => {
  const { s, press, back } = walk({ route: { page: 'cover', id: 'c' } })
  press()
  expect([s.route.page, back()]).toEqual(['covers', 'Back to Write home'])
})

test('what is kept of a place, and how a workspace comes back to it', () => {
  const { s, open, hear, go } = walk()
  open('audio', { route: 'library' })
  // Carries no `asked`, so the studio's place stays at the library; `nav` is updated all the same,
  // and that is what `placeToKeep` reads.
  hear({ ws: 'audio', route: 'project', arg: 'p1' })
  expect(placeToKeep(s)).toEqual({ page: 'studio', target: { route: 'project', arg: 'p1' } })
  hear({ ws: 'audio', route: 'settings:voices' })
  expect(placeToKeep(s)).toEqual({ page: 'studio' })

  go({ page: 'cover', id: 'c1', ws: 'audio', back: { page: 'covers' } })
  s.last.audio = placeToKeep(s)!
  expect(s.last.audio).toEqual({ page: 'cover', id: 'c1', back: { page: 'covers' } })
  expect(placesToSave(s.last)).toEqual({ audio: { page: 'cover', id: 'c1' } })
  expect(lastPlace(s, 'audio', null)).toMatchObject({ to: 'page', route: { id: 'c1', ws: 'audio', _back: true } })

  const kept = { page: 'studio', target: { route: 'project', arg: 'p9' } }
  // A new walk has audio at `home`, so the kept target is asked for. Had the studio been left
  // open, it would simply come back as it was.
  expect(lastPlace(walk().s, 'audio', kept)).toEqual({ to: 'again', place: { ...kept, ws: 'audio' } })
  expect(lastPlace(walk().s, 'manga', { page: 'bookcheck', id: '3' })).toMatchObject({ route: { page: 'home' } })
})
