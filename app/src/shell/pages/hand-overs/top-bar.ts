// The next steps of what a studio shows: buttons in the top bar, and an offer in the strip under it.

import type { KeyedItem, LibraryKind } from '../../../common/records/library-item.ts'
import type { BookRef } from '../../../common/records/route.ts'
import { listOf } from '../../../common/values.ts'
import { btn, type Child, h, iconBtn } from '../../kit/elements.ts'
import { readStored, store } from '../../kit/stored.ts'
import { QF } from '../../lib.ts'
import { lastStep } from './finish.ts'
import { audiobookOfBook, coverForBook } from './next-craft.ts'
import { audiobookOnScreen, bookOnScreen, isSiteId, mangaOnScreen } from './on-screen.ts'
import type { Book } from './things.ts'
import { KIND, wholeThing } from './whole-thing.ts'

const DISMISSED = 'qfPublishTip'
const MOST_DISMISSED = 200

const action = (iconName: string, label: string, title: string, run: () => unknown) =>
  btn('sm quiet', iconName, label, run, { title, 'aria-label': label })

interface Shown extends BookRef {
  kind?: LibraryKind
}

async function withWhole(shown: Shown, use: (thing: KeyedItem) => unknown) {
  const stays = QF.stays()
  const thing = await wholeThing(shown)
  if (stays()) use(thing)
}

/** The desk finds the rest by itself: the site's lists may take long. */
const publish = ({ ws, id, title, kind = KIND[ws] }: Shown) => QF.publish({ key: `${ws}:${id}`, id, title, kind })

/** `between` stands after Cover. */
function actionsOf(shown: Shown, between?: HTMLElement) {
  const { title } = shown
  return [
    action('image', 'Cover', `Make a cover for “${title}”`, () => coverForBook(shown)),
    between,
    !QF.sharingOff() &&
      action('share-2', 'Share', `Share “${title}” with a private link, or on your public page`, () =>
        withWhole(shown, QF.share),
      ),
    action(
      'rocket',
      'Publish',
      `Get “${title}” ready for the stores: its description, files, each store’s checklist and its marketing`,
      () => publish(shown),
    ),
  ]
}

function actionsOfBook({ id, title }: Book) {
  const book = { id, title }
  const reading = `Read “${title}” as a whole for continuity, repeats and lines that sound machine-written, and fix them`
  return [
    action('search-check', 'Check', reading, () => QF.checkBook(book)),
    ...actionsOf(
      { ws: 'write', ...book },
      action('headphones', 'Audiobook', `Turn “${title}” into an audiobook`, () => audiobookOfBook(book)),
    ),
  ]
}

export function bookActions(): Child {
  const book = bookOnScreen(QF.S)
  if (book) return actionsOfBook(book)
  const manga = mangaOnScreen(QF.S)
  if (manga) return actionsOf({ ws: 'manga', ...manga })
  const audiobook = audiobookOnScreen(QF.S)
  return audiobook ? actionsOf({ ws: 'audio', ...audiobook }) : []
}

const dismissed = () => listOf(readStored(DISMISSED))

function offer(name: string, words: HTMLElement, ...buttons: Child[]) {
  if (dismissed().includes(name)) return null
  const notNow = () => {
    store(DISMISSED, [...dismissed(), name].slice(-MOST_DISMISSED))
    QF.restrip()
  }
  return h('div.offer', h('div.offer-parts', words, buttons), iconBtn('x', 'Not now', notNow))
}

function writtenOffer(book: Book) {
  const title = `Read “${book.title}” through as a whole, then give it a cover and an audiobook.`
  return offer(
    `done:${book.id}`,
    h('p', { title }, h('b', 'Your book is written.'), ' Finish it:'),
    btn('sm primary', 'search-check', 'Check the book', () => QF.checkBook(book)),
    QF.finishSteps(null, book),
  )
}

const publishingOffer = (book: Book) =>
  offer(
    book.id,
    h(
      'p',
      h('b', `Getting “${book.title}” ready to publish?`),
      ' Its cover, audiobook, store checklists and marketing are made here too.',
    ),
    h(
      'div.offer-buttons',
      btn('sm', 'image', 'Make its cover', () => coverForBook({ ws: 'write', ...book })),
      btn('sm', 'headphones', 'Make the audiobook', () => audiobookOfBook(book)),
      btn('sm', 'rocket', 'Open its Publish desk', () => publish({ ws: 'write', ...book })),
    ),
  )

export function publishStrip() {
  const shown = bookOnScreen(QF.S)
  if (!shown) return lastStep()
  const { publishing, ...book } = shown
  const written = QF.S.doneBooks?.has(book.id) ? writtenOffer(book) : null
  return written ?? (publishing ? publishingOffer(book) : null)
}

export function bookDone(id: unknown) {
  if (!isSiteId(id) || QF.S.doneBooks?.has(id)) return
  QF.S.doneBooks = new Set(QF.S.doneBooks).add(id)
  QF.restrip()
}
