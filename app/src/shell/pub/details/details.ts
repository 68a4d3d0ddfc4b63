// The facts of a title, written once for every use.

import { QF } from '../../lib.ts'
import { type Desk, pubSections } from '../desk.ts'
import { type Field, field, group, head, row, select, toggle } from '../kit/fields.ts'
import { wordsAboutTheAuthor, wordsAboutTheBook } from './book-words.ts'
import { numbersAndNames } from './numbers.ts'

const AUDIENCES = [
  ['', 'Not said'],
  ['adult', 'Adults'],
  ['ya', 'Young adults (13 to 17)'],
  ['middle', 'Middle grade (8 to 12)'],
  ['children', 'Children (under 8)'],
] as const

const LANGUAGES = {
  en: 'English',
  es: 'Spanish',
  fr: 'French',
  de: 'German',
  it: 'Italian',
  pt: 'Portuguese',
  nl: 'Dutch',
  sv: 'Swedish',
  pl: 'Polish',
  ja: 'Japanese',
  ko: 'Korean',
  zh: 'Chinese',
  hi: 'Hindi',
  ar: 'Arabic',
  he: 'Hebrew',
  fa: 'Persian',
  ur: 'Urdu',
  ru: 'Russian',
  tr: 'Turkish',
  id: 'Indonesian',
  da: 'Danish',
  no: 'Norwegian',
  fi: 'Finnish',
  cs: 'Czech',
  hu: 'Hungarian',
  ro: 'Romanian',
  uk: 'Ukrainian',
  el: 'Greek',
  'zh-Hant': 'Chinese (traditional)',
}

const KEYWORDS_LACKING = ['keywords', '2 more keywords', '1 more keyword']

function missing({ rec: { title, author, blurb, keywords } }: Desk) {
  const lacking = [
    !title && 'the title',
    !author && 'the author',
    !blurb && 'the description',
    KEYWORDS_LACKING[keywords.length],
  ].filter(Boolean)
  const last = lacking.pop()
  return last ? `Still to fill in: ${lacking.length ? `${lacking.join(', ')} and ` : ''}${last}` : ''
}

/** A page that is out already stays as it is until it is saved again. */
async function setAdult(desk: Desk, adult: boolean) {
  desk.set({ adult })
  const shelf = adult && (await QF.sharedMap())
  const shared = shelf ? Object.values(desk.rec.parts).map(key => shelf[key]) : []
  if (shared.some(item => item && !item.removed && !item.adult))
    QF.toast('It is shared already, and its page asks nobody for their age. Open Share for it, and save.', 9000)
}

function theBook(desk: Desk, genre: Field) {
  const { audience, language, adult } = desk.rec
  const languages = Object.entries(LANGUAGES)
  if (!Object.hasOwn(LANGUAGES, language)) languages.push([language, language])
  return group(
    'The book',
    null,
    row(
      field(desk, 'Title', 'title', { max: 200 }),
      field(desk, 'Subtitle', 'subtitle', { max: 200, placeholder: 'Optional' }),
    ),
    row(
      field(desk, 'Series', 'series', { placeholder: 'Optional' }),
      field(desk, 'Book number in the series', 'seriesNo', { type: 'number', placeholder: '1', spell: false }),
    ),
    row(
      field(desk, 'Author', 'author', { placeholder: 'The name on the cover (a pen name is fine)', spell: false }),
      genre,
    ),
    row(
      select(desk, 'Written for', AUDIENCES, audience, audience => desk.set({ audience })),
      select(desk, 'Language', languages, language, language => desk.set({ language })),
    ),
    toggle(
      'It is for adults only (18+)',
      'Stores ask. Adult books are kept off some lists and cannot go on a public page here.',
      adult,
      adult => setAdult(desk, adult),
    ),
  )
}

pubSections.details = {
  name: 'Details',
  icon: 'book-text',
  state: desk => (missing(desk) ? 'todo' : 'done'),
  missing,
  render(box, desk) {
    const genre = field(desk, 'Genre', 'genre', { placeholder: 'Cosy mystery, epic fantasy, dark romance…' })
    box.append(
      head(
        'Details',
        'Written once, used everywhere: the cover maker, your shared page and every store’s checklist read from here.',
      ),
      theBook(desk, genre),
      ...wordsAboutTheBook(desk, genre),
      wordsAboutTheAuthor(desk),
      numbersAndNames(desk),
    )
  },
}
