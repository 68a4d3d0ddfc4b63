import type { BookRef } from '../../../common/records/route.ts'
import { QF } from '../../lib.ts'
import { QF_PUB } from '../../pub-rules/lib.ts'
import type { Desk } from '../desk.ts'

export const idIn = (key: string) => key.slice(key.indexOf(':') + 1)

/** One that was deleted is not there. Before the Library's list is, nothing counts as gone. */
const isThere = ({ rec, item, items }: Desk) => !!item(rec.parts.cover ?? '') || !items().length

/** '' also for one that was only begun. One that has artwork may only lack its small picture, as when it was left at once. */
export function coverIdOf(desk: Desk) {
  const { cover = '' } = desk.rec.parts
  const made = desk.item(cover)
  const isOnlyBegun = made?.cover === '' && !made.hasArt
  return isOnlyBegun || !isThere(desk) ? '' : idIn(cover)
}

/** Opens the title's cover, or starts one from its record; Back leads to the section in front. */
export async function pubCoverFor(desk: Desk) {
  const { rec } = desk
  const { parts, title, subtitle, author, tagline, series } = rec
  // One that was deleted gives way to the next.
  if (parts.cover && isThere(desk)) return QF.go({ page: 'cover', id: idIn(parts.cover) })
  const key = parts.book || parts.comic || parts.audio
  const ws = parts.book ? 'write' : parts.comic ? 'manga' : 'audio'
  const book: BookRef | null = key ? { ws, id: idIn(key), title } : null
  const genre = QF_PUB.coverGenre(rec)
  const words = { title, subtitle, author, tagline, series, about: rec.blurb || rec.premise }
  const shape = book?.ws === 'audio' && { size: 'square' as const }
  await QF.startCover({ ...words, ...(genre && { genre }), ...(book && { book }), ...shape })
}
