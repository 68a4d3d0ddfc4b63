/*
 * Feeds single title-page lines to `allAuthors` beside one fixed author and checks when the whole
 * line, that author alone or nobody comes back.
 */
import { expect, test } from 'vitest'
import { TITLE_PAGE } from '../cleanup/index.ts'
import { allAuthors } from './co-authors.ts'

test.each([
  ['Anaïs Béraud & Karim Haddad', 'Anaïs Béraud & Karim Haddad'],
  ['Karim Haddad, Jean-Luc d’Aubigné et Anaïs Béraud', 'Karim Haddad, Jean-Luc d’Aubigné et Anaïs Béraud'],
  ['Anaïs Béraud', 'Anaïs Béraud'],
  ['Anaïs Béraud et la ville', 'Anaïs Béraud'],
  ['Un roman de Anaïs Béraud et Karim Haddad', 'Anaïs Béraud'],
  ['Traduit du norvégien par Anaïs Béraud', ''],
])('who wrote a book whose file names Anaïs Béraud, by a title page with %j', (line, authors) => {
  const page = { title: TITLE_PAGE, text: `QUAI N° 9\n\n*${line}*\n\nroman`, aside: true } as const
  expect(allAuthors('Anaïs Béraud', [page, { title: '1', text: line }])).toBe(authors)
  // Without a title page in front nothing is searched, so even the translator's line leaves the
  // author as given.
  expect(allAuthors('Anaïs Béraud', [{ title: '1', text: line }])).toBe('Anaïs Béraud')
  expect(allAuthors('', [page])).toBe('')
})
