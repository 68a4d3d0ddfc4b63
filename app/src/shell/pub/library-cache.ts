// The Library's list as the desk last read it, and the pictures that titles wear.

import type { KeyedItem } from '../../common/records/library-item.ts'
import { h, icon } from '../kit/elements.ts'
import { wear } from '../kit/pictures.ts'
import { QF } from '../lib.ts'
import type { BookRecord } from './desk.ts'

const FRESH_MS = 20_000

const EMPTY = { items: [] as KeyedItem[], unread: false, at: 0 }

let cache = { ...EMPTY }
/** Counts what was made or changed: a list that was asked for before holds nothing of it. */
let changes = 0

export const items = () => cache.items
export const itemOf = (key: string | undefined) => cache.items.find(item => item.key === key) ?? null

/** Whether the account's books and comics are missing because it can't be reached. */
export const isUnread = () => cache.unread && !cache.items.some(({ ws }) => ws === 'write' || ws === 'manga')

export function forgetItems() {
  cache = { ...EMPTY }
}

/** A thing was made or changed: the next use asks again, or a new cover would count as gone from the Library. */
export function staleItems() {
  cache.at = 0
  changes++
}

export async function readItems(force = false) {
  if (!force && Date.now() - cache.at < FRESH_MS) return cache.items
  const [before, known] = [cache, changes]
  const answer = await QF.call('library.all', force).catch(() => null)
  const unread = await QF.call('library.unread').catch(() => false)
  // Written into what was there: after a sign-out meanwhile, that is nobody's cache.
  const at = changes === known ? Date.now() : 0
  if (Array.isArray(answer?.items)) Object.assign(before, { items: answer.items, unread, at })
  return cache.items
}

export const KIND = {
  write: { label: 'Book', icon: 'book-open', tint: 'write' },
  manga: { label: 'Manga or comic', icon: 'book-image', tint: 'manga' },
  audio: { label: 'Audiobook', icon: 'headphones', tint: 'audio' },
  cover: { label: 'Cover', icon: 'image', tint: 'covers' },
}

type Parts = BookRecord['parts']

export const pictureOf = ({ cover, book, comic, audio }: Parts) =>
  [cover, book, comic, audio].map(key => itemOf(key)?.cover).find(Boolean) ?? ''

/** A title given is lettered on it where there is no picture. */
export function tile(kind: (typeof KIND)['write'], picture: string, title?: HTMLElement) {
  const isSquare = kind === KIND.audio
  const look = { class: `${kind.tint} ${isSquare ? 'square' : ''}`, 'aria-hidden': 'true' }
  const box = h('div.tile', look, title, icon(kind.icon, title ? 'xl' : 'lg'))
  wear(box, picture, isSquare)
  return box
}

export function thumb(parts: Parts) {
  const { book, comic, audio } = parts
  return tile(book ? KIND.write : comic ? KIND.manga : audio ? KIND.audio : KIND.write, pictureOf(parts))
}
