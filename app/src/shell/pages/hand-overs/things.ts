import type { BookRef } from '../../../common/records/route.ts'

export type Book = Pick<BookRef, 'id' | 'title'>

export const isSame = (one: Pick<BookRef, 'ws' | 'id'> | null | undefined, other: Pick<BookRef, 'ws' | 'id'>) =>
  one?.ws === other.ws && String(one.id) === String(other.id)

/** For a label or a heading. */
export function clipped(title: string) {
  const letters = [...title]
  return letters.length > 34 ? `${letters.slice(0, 32).join('')}…` : title || 'Untitled'
}
