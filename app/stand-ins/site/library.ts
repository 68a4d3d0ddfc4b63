// What the suite's Library asks the site for: everything the person has made there.

import { plural } from '../../src/common/text.ts'
import { coverPath } from './book-covers.ts'
import { bookLine, shelf } from './books.ts'
import { json, type Routes } from './http.ts'
import { comicPath, comics, thumbPath } from './manga-projects.ts'
import type { Services } from './services.ts'

/** UTC, without saying so. */
const date = (time: number) => new Date(time).toISOString().slice(0, 19).replace('T', ' ')

export function library(services: Services): Routes {
  const books = shelf(services)
  const own = comics(services)
  return {
    'GET /api/suite-library.php'(ask) {
      // A request that brings any cookie at all is judged by its session alone; the bearer token
      // counts only when no cookie came. Somebody whose two-step code is still missing counts as
      // nobody here and gets the 401.
      const person = ask.cookies.size ? services.people.visitor(ask) : services.people.byAppToken(ask.bearer)
      if (!person) return json({ success: false, error: 'Sign in again.' }, 401)
      const text = books.of(person).map(book => ({
        id: book.id,
        title: book.title,
        sub: bookLine(book),
        updated_at: date(book.updated),
        thumb: coverPath(services, book.id),
      }))
      // `comicPath` already carries a query, so the studio's mark has to go in right behind its
      // `?`: comic 501 gets `/tools/ai-comic-studio?studio=comic&manga_project_id=501`, while a
      // manga's link stays as it was. A comic without pages has an empty `sub`.
      const manga = own.of(person).map(comic => ({
        id: comic.id,
        title: comic.title,
        kind: comic.isComic ? 'Comic' : 'Manga',
        sub: comic.pages ? plural(comic.pages, 'page') : '',
        updated_at: date(comic.updated),
        thumb: thumbPath(comic),
        app_link: comicPath(comic).replace('?', comic.isComic ? '?studio=comic&' : '?'),
      }))
      return json({ success: true, items: { text, manga } })
    },
  }
}
