import { expect, test } from 'vitest'
import {
  backButton,
  heardNav,
  lastPlace,
  moveTo,
  noPlaces,
  openStudio,
  type Places,
  pageKey,
  placesToSave,
  placeToKeep,
  type ScreenRoute,
  type StudioTarget,
  wayOut,
} from './routes.ts'

const SITE = 'https://studio.example'

/** A person who walks through the suite; only the record moves. */
function walk(start: Partial<Places> = {}) {
  const s = { ...noPlaces(), ws: 'write' as const, route: { page: 'home' }, signedIn: true, ...start } as Places & {
    signedIn: boolean
  }
  const open = (ws: Places['ws'], target?: StudioTarget) => {
    const opened = openStudio(s, ws, target)
    Object.assign(s, opened.places, { ws, route: { page: 'studio' } })
    s.at[ws] = 'studio'
    return opened.target
  }
  return {
    s,
    open,
    go(route: Partial<ScreenRoute>, title?: string) {
      const move = moveTo(s, route, true, title)
      if (move.to === 'studio') open(move.ws, move.target)
      else if (move.to !== 'window') s.route = move.route
      return move
    },
    hear: (state: Parameters<typeof heardNav>[1]) => Object.assign(s, heardNav(s, state)),
    back: () => backButton(s)?.label,
  }
}

test('signed out, every road leads to the sign-in screen', () => {
  const { s, go } = walk()
  s.signedIn = false
  expect(go({ page: 'library', ws: 'manga' })).toEqual({ to: 'bare', route: { page: 'signin' } })
})

test('settings open over the screen in front and leave no trace in Back', () => {
  const { s, go } = walk()
  go({ page: 'library' })
  const before = s.route
  expect(go({ page: 'settings' }).to).toBe('window')
  expect(s.route).toBe(before)
  expect(moveTo(s, { page: 'settings' }, false).to).toBe('page')
})

test('a book opened from the Library goes back there until the studio shows another page', () => {
  const { open, go, hear, back } = walk()
  go({ page: 'library' })
  open('write', { path: '/dashboard/write.php?id=7' })
  expect(back()).toBe('Back to Library')

  const at = (path: string, more = {}) =>
    hear({ ws: 'write', url: SITE + path, canBack: true, backTitle: 'Plan', ...more })
  at('/dashboard/', { loading: true })
  at('/dashboard/write.php?id=7')
  at('/dashboard/write.php?id=7&tab=publish#stores')
  expect(back()).toBe('Back to Library')
  at('/dashboard/write.php?id=8')
  expect(back()).toBe('Back to Plan')
  hear({ ws: 'write', canBack: false, partial: true })
  expect(back()).toBe('Back to Write home')
})

test('the page key takes the first numeric id of the address', () => {
  expect(pageKey({ ws: 'manga', url: `${SITE}/tools/x?id=new&manga_project_id=12&id=3` })).toContain('/tools/x#12')
  expect(pageKey({ ws: 'audio', route: 'project', arg: 'p1' })).toBe('["project","p1",""]')
})

test('the audio studio is told where it was opened from, and that place keeps its own Back', () => {
  const { s, go, open } = walk()
  go({ page: 'library' })
  go({ page: 'publish', id: 'r1' }, 'The Salt Road')
  const target = open('audio', { route: 'project', arg: 'p1' })
  expect(target).toMatchObject({ from: { page: 'publish', id: 'r1' }, fromName: 'the title in Publish' })
  expect(target?.from).not.toHaveProperty('back')
  expect(s.studioFrom.audio?.back).toEqual({ page: 'library', back: { page: 'home' } })
})

test('a chain of titled screens keeps five places', () => {
  const { s, go } = walk()
  for (const id of ['1', '2', '3', '4', '5', '6', '7']) go({ page: 'cover', id }, `Cover ${id}`)
  const chain = []
  for (let place = s.route.back; place; place = place.back) chain.push(place.id)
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
  const { s, go, back } = walk({ route: { page: 'cover', id: 'c' } })
  const way = wayOut(s)
  if ('go' in way) go(way.go, 'Blue hour')
  expect([s.route.page, back()]).toEqual(['covers', 'Back to Write home'])
})

test('what is kept of a place, and how a workspace comes back to it', () => {
  const { s, open, hear, go } = walk()
  open('audio', { route: 'library' })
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
  expect(lastPlace(walk().s, 'audio', kept)).toEqual({ to: 'studio', ws: 'audio', target: kept.target })
  expect(lastPlace(walk().s, 'manga', { page: 'bookcheck', id: '3' })).toMatchObject({ route: { page: 'home' } })
})
