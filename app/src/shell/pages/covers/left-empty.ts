// Whoever opens a new cover, looks round and goes back to the covers has started nothing, and finds nothing there.

import type { CoverDoc } from '../../../main/covers/types.ts'
import type { ScreenRoute } from '../../frame/routes.ts'
import { QF } from '../../lib.ts'

/** The title of a cover that was started without one. */
export const UNTITLED = 'Untitled'

const TYPED = ['subtitle', 'tagline', 'narrator', 'series', 'about', 'artNote', 'textNote'] as const

/** Nothing was chosen, typed, drawn or lettered: a title that came with its book comes again with it. */
const isEmpty = (doc: CoverDoc) =>
  doc.updated === doc.created &&
  [UNTITLED, doc.book?.title].includes(doc.title) &&
  !doc.arts.length &&
  !doc.design &&
  !doc.designs.length &&
  TYPED.every(field => !doc[field])

const left = new Set<string>()

export function noteLeaving(doc: CoverDoc) {
  if (isEmpty(doc)) left.add(doc.id)
}

export const noteOpened = (id: string) => void left.delete(id)

export const wasLeftEmpty = (id: string) => left.has(id)

const leadsTo = (id: string, { back }: ScreenRoute): boolean =>
  !!back && ((back.page === 'cover' && back.id === id) || leadsTo(id, back))

/** For the list of covers, as it opens. One that Back still leads to waits for the next time, unlisted. */
export function removeLeftEmpty(route: ScreenRoute) {
  for (const id of left) {
    if (leadsTo(id, route)) continue
    QF.call('covers.remove', id)
      .catch(() => {})
      .finally(() => left.delete(id))
  }
}
