// A book's two menus: its cover, and More.

import { h } from '../../../shell/kit/elements.ts'
import type { Book } from '../frame/page-state.ts'
import { A } from '../kit/lib.ts'
import type { MenuEntry } from '../kit/windows.ts'
import { toolsShown } from './standing.ts'
import { TABS } from './tabs.ts'
import { translateBook } from './translate.ts'

/** The tools have no room in the top bar: book.css has the same width. */
const NARROW = '(width <= 760px)'

async function choosePicture(pid: string) {
  const file = await A.try('app.pickFile', 'image')
  if (!file) return
  A.project.set(await A.try('project.cover', pid, file))
  A.refreshRecent()
}

export function coverMenu(event: Event) {
  const book = A.project.summary()
  if (!book) return
  A.menu(event, [
    {
      label: book.coverUrl ? 'Make a new cover with AI' : 'Make a cover with AI',
      icon: 'sparkles',
      run: () => A.try('app.shell', { page: 'cover', pid: book.id, title: book.data.title }),
    },
    { label: 'Choose a picture…', icon: 'image', run: () => choosePicture(book.id) },
  ])
}

async function rename({ id, data }: Book) {
  const title = (await A.prompt('Title', 'Title', data.title))?.trim()
  if (!title) return
  if (A.project.set(await A.try('project.update', id, { title }))) A.project.redraw()
  A.refreshRecent()
}

async function saveSnapshot({ id }: Book) {
  const name = (await A.prompt('Save a snapshot', 'Name', 'Before changes'))?.trim()
  const saved = name && (await A.try('project.snapshot', id, name))
  if (!saved) return
  A.project.set(saved)
  A.toast('Snapshot saved.', 'good')
}

async function goBackToSnapshot({ id, data: { snapshots } }: Book) {
  if (!snapshots?.length) return A.toast('No snapshots yet. Save one before big changes.')
  const list = h('div.rows.snapshots')
  const chosen = await A.modal<string>({
    title: 'Go back to a snapshot',
    icon: 'history',
    body: [
      list,
      h(
        'small.dim',
        'The book as it is now is kept here too, as “Before going back”. Recordings made since stay available as other takes.',
      ),
    ],
    onMount(_root, close) {
      for (const { id: snapshot, name, at } of snapshots)
        list.append(
          h(
            'button.item',
            { type: 'button', onclick: () => close(snapshot) },
            h('span.item-words.item-title', name),
            ' ',
            h('small.dim', new Date(at).toLocaleString()),
          ),
        )
      list.querySelector('button')?.focus()
    },
  })
  if (!chosen) return
  const card = A.library.busy('Going back to the snapshot…')
  if (!A.project.set(await A.try('project.restore', id, chosen).finally(card.close))) return
  A.toast('The book is back at that snapshot.', 'good')
  A.project.redraw()
  A.refreshRecent()
}

export function moreMenu(event: Event) {
  const book = A.project.summary()
  if (!book) return
  const tools = toolsShown(book, A.state.projectTab).map(tool => ({ ...TABS[tool], run: () => A.project.goTab(tool) }))
  const inNarrowWindow: MenuEntry[] = matchMedia(NARROW).matches ? [...tools, '-'] : []
  A.menu(event, [
    ...inNarrowWindow,
    { label: 'Rename the book', icon: 'pencil', run: () => rename(book) },
    { label: 'Save a snapshot', icon: 'save', run: () => saveSnapshot(book) },
    { label: 'Go back to a snapshot…', icon: 'history', run: () => goBackToSnapshot(book) },
    { label: 'Translate the book…', icon: 'languages', run: () => translateBook(book) },
    { label: 'Show the files', icon: 'folder-open', run: () => A.try('project.folder', book.id) },
  ])
}
