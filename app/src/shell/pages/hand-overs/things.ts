import type { KeyedItem } from '../../../common/library-item.ts'
import type { BookRef } from '../../../common/route.ts'

/** A thing of the Library, as the Share sheet and the Publish desk take it. */
export type Thing = Pick<KeyedItem, 'kind' | 'id' | 'title'> & Partial<KeyedItem>

export type Book = Pick<BookRef, 'id' | 'title'>

export const bookThing = ({ id, title }: Book) =>
  ({ key: `write:${id}`, ws: 'write', kind: 'book', id, title }) satisfies Thing

export const isSame = (one: Pick<BookRef, 'ws' | 'id'> | null | undefined, other: Pick<BookRef, 'ws' | 'id'>) =>
  one?.ws === other.ws && String(one.id) === String(other.id)

/** For a label or a heading. */
export function clipped(title: string) {
  const letters = [...title]
  return letters.length > 34 ? `${letters.slice(0, 32).join('')}…` : title || 'Untitled'
}
