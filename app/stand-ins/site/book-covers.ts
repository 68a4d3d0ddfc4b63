// The cover that the suite puts on a Write book: the form token, the upload, and the picture that the lists then show.

import { shelf } from './books.ts'
import { done, refuse } from './callers.ts'
import type { Ask, Routes } from './http.ts'
import type { Services } from './services.ts'

/** By a book's id: its JPEG in Base64, and when it came. */
export const bookCovers = ({ store }: Pick<Services, 'store'>) =>
  store<Record<number, { jpeg: string; at: number } | undefined>>('book-covers', () => ({}))

/** Where a book's cover is shown; '' while it has none. */
export function coverPath(services: Pick<Services, 'store'>, bookId: number) {
  const cover = bookCovers(services)[bookId]
  return cover ? `/api/book-cover.php?id=${bookId}&v=${cover.at}` : ''
}

const formOf = ({ body, headers }: Ask) =>
  new Response(new Uint8Array(body), { headers: { 'Content-Type': headers['content-type'] ?? '' } })
    .formData()
    .catch(() => new FormData())

export function coverCalls(services: Services): Routes {
  const { people } = services
  const books = shelf(services)
  return {
    'GET /api/csrf-token.php': ask =>
      people.visitor(ask) ? done({ token: people.sessionOf(ask)?.csrf }) : refuse('Sign in again.', 401),

    async 'POST /api/upload-cover.php'(ask) {
      const person = people.visitor(ask)
      if (!person) return refuse('Sign in again.', 401)
      const form = await formOf(ask)
      if (form.get('csrf_token') !== people.sessionOf(ask)?.csrf) return refuse('Reload the page and try again.', 403)
      const book = books.book(person, form.get('project_id'))
      if (!book) return refuse('This book was not found.')
      const file = form.get('cover')
      if (!(file instanceof Blob) || file.type !== 'image/jpeg') return refuse('That is not a JPEG picture.')
      books.changed(book)
      bookCovers(services)[book.id] = {
        jpeg: Buffer.from(await file.arrayBuffer()).toString('base64'),
        at: book.updated,
      }
      return done()
    },

    'GET /api/book-cover.php'(ask) {
      const person = people.visitor(ask)
      const book = person && books.book(person, ask.url.searchParams.get('id'))
      const cover = book && bookCovers(services)[book.id]
      if (!cover) return refuse('This book has no cover.', 404)
      return { headers: { 'Content-Type': 'image/jpeg' }, body: Buffer.from(cover.jpeg, 'base64') }
    },
  }
}
