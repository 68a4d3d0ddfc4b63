// The person's books, manga and comics, as the studio site lists them. Whatever the site says is checked here.

import type { LibraryItem } from '../../common/records/library-item.ts'
import { inTime, timeOf } from '../../common/time.ts'
import { isRecord } from '../../common/values.ts'
import { PAGES, SITE } from '../core/config.ts'
import { isSite, studioUrl } from '../core/link-policy.ts'

const LONGEST_PICTURE = 400_000
const FRESH_MS = 20_000
/** A site that keeps silent so long counts as out of reach, unless newer lists than the known ones are wanted. */
const SILENT_MS = 4_000
/** Who is told of lists that came late asks for them at once, and need not wait for the site again. */
const TOLD_MS = 1_000

export interface SiteLists {
  write: LibraryItem[]
  manga: LibraryItem[]
}

const NONE: SiteLists = { write: [], manga: [] }

export const isSiteId = (id: string) => /^\d{1,12}$/.test(id)
const text = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value) : '')

/** A picture the shell may show: small ones as they are, the site's through `qf-media`; '' for any other. */
export function picture(thumb: unknown) {
  const given = text(thumb)
  if (/^data:image\//i.test(given)) return given.length < LONGEST_PICTURE ? given : ''
  const address = studioUrl(/^\/(?!\/)/.test(given) ? SITE + given : given)
  return given && isSite(address) ? `qf-media://thumb/?u=${encodeURIComponent(address)}` : ''
}

type Entry = Record<string, unknown>

/** What only audiobooks have. */
const NO_AUDIOBOOK = { fromBook: '', listenUrl: '' }

const entries = (list: unknown) =>
  Array.isArray(list) ? list.filter((entry): entry is Entry => isRecord(entry) && isSiteId(text(entry.id))) : []

function bookItem(entry: Entry): LibraryItem {
  const id = text(entry.id)
  return {
    id,
    kind: 'book',
    title: text(entry.title).trim() || 'Untitled book',
    sub: text(entry.sub),
    updated: timeOf(text(entry.updated_at)) || 0,
    cover: picture(entry.thumb),
    ...NO_AUDIOBOOK,
    target: { path: `/dashboard/write.php?id=${id}` },
  }
}

function mangaItem(entry: Entry): LibraryItem {
  const id = text(entry.id)
  const isComic = /[?&]studio=comic(?!\w)/.test(text(entry.app_link))
  const label = text(entry.kind) || (isComic ? 'Comic' : 'Manga')
  return {
    id,
    kind: isComic ? 'comic' : 'manga',
    title: text(entry.title).trim() || 'Untitled',
    sub: [label, text(entry.sub)].filter(Boolean).join(' · '),
    updated: timeOf(text(entry.updated_at)) || 0,
    cover: picture(entry.thumb),
    ...NO_AUDIOBOOK,
    target: { path: `${isComic ? PAGES.manga.comic : PAGES.manga.studio}?manga_project_id=${id}` },
  }
}

/** Null when the answer is no list. */
export function readLists(answer: unknown): SiteLists | null {
  if (!isRecord(answer) || answer.success !== true || !isRecord(answer.items)) return null
  return { write: entries(answer.items.text).map(bookItem), manga: entries(answer.items.manga).map(mangaItem) }
}

/**
 * Keeps the last good answer for 20 seconds, and as the fallback for as long as the person stays. `ask` gives the
 * site's answer, or anything else when there is none. `cameLate` hears of lists that somebody no longer waited for.
 */
export function siteLists(ask: () => Promise<unknown>, cameLate: () => void) {
  let copy: SiteLists | null = null
  /** Somebody was answered without the site's lists while it was still asked. */
  let gaveUp = false
  let readAt = 0
  let reading: Promise<SiteLists> | null = null

  function read() {
    gaveUp = false
    const run = ask()
      .catch(() => null)
      .then(answer => {
        const lists = readLists(answer)
        // The person left while the site was asked: theirs is for nobody.
        if (reading !== run) return NONE
        reading = null
        if (lists) {
          copy = lists
          readAt = Date.now()
          if (gaveUp) cameLate()
        }
        return copy ?? NONE
      })
    reading = run
    return run
  }

  return {
    lists(force: boolean) {
      const age = Date.now() - readAt
      if (copy && (force ? gaveUp && age < TOLD_MS : age < FRESH_MS)) return Promise.resolve(copy)
      const asked = reading ?? read()
      if (copy && force) return asked
      return inTime(asked, SILENT_MS, () => {
        // The person left meanwhile: what is known by now is another's.
        if (reading !== asked) return NONE
        gaveUp = true
        return copy ?? NONE
      })
    },
    /** No list has come since the person did: none are known, which is not the same as having none. */
    isUnread: () => !copy,
    /** The next call asks the site again. */
    markStale() {
      readAt = 0
    },
    forget() {
      copy = null
      readAt = 0
      reading = null
      gaveUp = false
    },
  }
}
