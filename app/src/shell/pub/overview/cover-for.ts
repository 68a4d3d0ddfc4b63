import type { BookRef } from '../../../common/route.ts'
import { QF } from '../../lib.ts'
import { QF_PUB } from '../../pub-rules/lib.ts'
import type { Desk } from '../desk.ts'

export const idIn = (key: string) => key.slice(key.indexOf(':') + 1)

/** The id of the title's cover; '' without one, also once it was deleted. */
export function coverIdOf({ rec, item, items }: Desk) {
  const key = rec.parts.cover ?? ''
  // Before the Library's list is there, nothing counts as gone.
  return item(key) || !items().length ? idIn(key) : ''
}

/** Opens the title's cover, or starts one from its record; Back leads to the section in front. */
export async function pubCoverFor(desk: Desk) {
  const { rec, section } = desk
  const { id, parts, title, subtitle, author, tagline, series } = rec
  const back = { page: 'publish', id, section }
  const made = coverIdOf(desk)
  if (made) return QF.go({ page: 'cover', id: made, back })
  const key = parts.book || parts.comic || parts.audio
  const ws = parts.book ? 'write' : parts.comic ? 'manga' : 'audio'
  const book: BookRef | null = key ? { ws, id: idIn(key), title } : null
  const genre = QF_PUB.coverGenre(rec)
  const words = { title, subtitle, author, tagline, series, about: rec.blurb || rec.premise }
  const shape = book?.ws === 'audio' && { size: 'square' as const }
  await QF.startCover({ ...words, ...(genre && { genre }), ...(book && { book }), ...shape }, { back })
}
