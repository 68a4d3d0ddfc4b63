import { expect, test } from 'vitest'
import type { LibraryItem } from '../../../common/records/library-item.ts'
import type { NavState, Workspace } from '../../../common/records/route.ts'
import { bookOnScreen, mangaOnScreen } from './on-screen.ts'

const showing = (ws: Workspace, nav: Omit<NavState, 'ws'>, recent: Partial<LibraryItem>[] = []) => ({
  ws,
  route: { page: 'studio' },
  nav: { write: null, manga: null, audio: null, [ws]: { ws, ...nav } },
  recents: { write: null, manga: null, audio: null, [ws]: recent },
})

test.each([
  ['/dashboard/write.php?id=abc', 'A', null],
  ['/dashboard/books.php?id=7', 'A', null],
  ['/dashboard/write.php?id=7&tab=write', 'My Book · Write · Studio', { title: 'My Book', publishing: false }],
  ['/dashboard/write.php?tab=ship&id=7', '', { title: 'Untitled book', publishing: true }],
])('the book at %s', (path, title, book) => {
  expect(bookOnScreen(showing('write', { path, title }))).toEqual(book && { id: '7', ...book })
})

test('a book that is named like the site keeps its name', () => {
  const recent = [{ id: '7', title: 'Read - Write - Repeat' }]
  expect(bookOnScreen(showing('write', { path: '/dashboard/write.php?id=7' }, recent))?.title).toBe(recent[0].title)
})

test('the comic that the studio says it has open counts, not the one in its address', () => {
  const path = '/tools/ai-comic-studio?manga_project_id=42'
  const sky = [{ id: '42', title: 'Sky', kind: 'comic' } as const]
  expect(mangaOnScreen(showing('manga', { path }))).toBeNull()
  expect(mangaOnScreen(showing('manga', { path }, sky))).toEqual(sky[0])
  expect(mangaOnScreen(showing('manga', { path, project: { title: 'New' } }, sky))).toBeNull()
  expect(mangaOnScreen(showing('manga', { path, project: { id: 5, title: 'Sea' } }, sky))).toMatchObject({
    id: '5',
    kind: 'manga',
  })
})
