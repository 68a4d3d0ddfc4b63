/*
 * Holds one invented book for each listed genre and turns the list into a map from genre id to
 * book. The map is built once, when the module loads, by walking GENRES in order and looking each
 * id up in the table. An id without an entry takes the fantasy book, which is why the table's type
 * leaves the other genres optional but demands fantasy. The map's keys are plain strings, so a
 * lookup compiles with any text, but an id that GENRES doesn't list gives undefined and not the
 * fantasy book.
 */
import { GENRES, type GenreId } from '../../app/src/shell/covers/genres.ts'
import type { CoverWords } from '../../app/src/shell/covers/vector-lettering.ts'
import type { Art } from './art.ts'

/**
 * Title and author must be there even if CoverWords lets them be left out; series, subtitle and
 * tagline stay as CoverWords has them, so an entry may have some and not others. The art field
 * holds the name of an artwork and not the picture itself, and several books may share one: the
 * forest serves thriller, dystopian and horror. Genres that fall back share the very same fantasy
 * object, so changing a book taken from the map would change it for all of them.
 */
type Book = Required<Pick<CoverWords, 'title' | 'author'>> & CoverWords & { art: Art }

/** Short titles and long ones, with few words around them and with many. A genre without a book of its own has the first. */
const BOOKS: Partial<Record<GenreId, Book>> & { fantasy: Book } = {
  fantasy: {
    art: 'mountains',
    title: 'The Song of the Deep',
    author: 'Maren Ashford',
    series: 'The Ember Crown, book 2',
    tagline: 'Every crown must burn.',
  },
  romantasy: {
    art: 'roses',
    title: 'A Court of Thorn and Starlight',
    author: 'Elia Rosewood',
    series: 'Thornbound, book one',
  },
  romance: {
    art: 'roses',
    title: 'Someone to Wait For',
    author: 'Clara Bennett',
    subtitle: 'A novel',
    tagline: 'Some letters take ten years to arrive.',
  },
  thriller: {
    art: 'forest',
    title: 'The Silent Witness',
    author: 'Jack Harlan',
    tagline: 'She saw everything. She said nothing.',
  },
  mystery: {
    art: 'portrait',
    title: 'Years of Dust and Ash',
    author: 'Ingrid Vale',
    series: 'An Inspector Thorne mystery',
  },
  cozy: {
    art: 'storyHills',
    title: 'Murder at the Teapot',
    author: 'Dotty Plum',
    series: 'A Little Wickham mystery, book 4',
  },
  scifi: {
    art: 'planet',
    title: 'Beyond the Last Horizon',
    author: 'T. K. Okafor',
    tagline: 'The signal was never meant for us.',
  },
  cyberpunk: { art: 'city', title: 'Neon Requiem', author: 'Kaz Ito', series: 'Sector Nine, vol. 3' },
  dystopian: { art: 'forest', title: 'Glass Tower Falls', author: 'Rhea Stone', tagline: 'Obey. Repeat. Forget.' },
  horror: { art: 'forest', title: 'The Hollow House', author: 'Silas Crane', tagline: 'It remembers your name.' },
  urban: { art: 'city', title: 'Midnight Oath', author: 'Vera Knox', series: 'The Grey Market, book 1' },
  litrpg: {
    art: 'summoner',
    title: 'Dungeon Core Ascendant',
    author: 'M. R. Steele',
    series: 'Level Zero, book 3',
    tagline: 'Die. Learn. Level up.',
  },
  cultivation: {
    art: 'mountains',
    title: 'Path of the Jade Sword',
    author: 'Lin Feiyu',
    series: 'Heaven’s Ladder, volume two',
  },
  manga: {
    art: 'summerSky',
    title: 'The Hero Who Forgot Her Name',
    author: 'Aki Mori',
    series: 'Rooftop Summer, vol. 5',
  },
  ya: { art: 'summerSky', title: 'Paper Wings', author: 'Juno Hart', tagline: 'Jump first.' },
  children: {
    art: 'storyHills',
    title: 'Oscar and the Runaway Moon',
    author: 'Pip Larkin',
    subtitle: 'A bedtime adventure',
  },
  historical: {
    art: 'ship',
    title: 'The Cartographer’s Daughter',
    author: 'Eleanor Whitcombe',
    subtitle: 'A novel of the Spice Wars',
  },
  western: { art: 'desert', title: 'Red Winter', author: 'Wade Calloway', tagline: 'One road out. One bullet left.' },
  literary: { art: 'stillLife', title: 'What the Kitchen Knew', author: 'Anna Lindqvist', subtitle: 'A novel' },
  nonfiction: {
    art: 'colourFields',
    title: 'The Quiet Advantage',
    author: 'Daniel Osei',
    subtitle: 'Why the best ideas take their time',
  },
  memoir: { art: 'stillLife', title: 'My Mother’s Pears', author: 'Rosa Marchetti', subtitle: 'A memoir' },
  poetry: { art: 'colourFields', title: 'Small Weather', author: 'Iris Chen', subtitle: 'Poems' },
  comedy: {
    art: 'storyHills',
    title: 'How Not to Be a Farmer',
    author: 'Barnaby Fudge',
    tagline: 'The goat had other plans.',
  },
}

/** A book for each genre. */
export const BOOK_OF = new Map<string, Book>(GENRES.map(({ id }) => [id, BOOKS[id] ?? BOOKS.fantasy]))
