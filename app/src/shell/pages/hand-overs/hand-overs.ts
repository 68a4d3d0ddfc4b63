// The joins between the crafts, each of which stays simple on its own.

import { QF } from '../../lib.ts'
import { coverUseOwn, coverUses } from './cover-uses.ts'
import { finishBar, finishButton, finishing, finishNext, finishStart, finishStop } from './finish.ts'
import { audiobookOfBook, coverForBook, mangaOfBook, openMangaWith } from './next-craft.ts'
import { audiobookOnScreen, bookOnScreen, mangaOnScreen } from './on-screen.ts'
import { bookActions, bookDone, publishStrip } from './top-bar.ts'

const handOvers = {
  bookOnScreen: () => bookOnScreen(QF.S),
  mangaOnScreen: () => mangaOnScreen(QF.S),
  audiobookOnScreen: () => audiobookOnScreen(QF.S),
  bookActions,
  publishStrip,
  coverForBook,
  audiobookOfBook,
  mangaOfBook,
  openMangaWith,
  coverUses,
  coverUseOwn,
  finishing,
  finishStart,
  finishNext,
  finishStop,
  finishBar,
  finishButton,
}

declare module '../../lib.ts' {
  interface Forge {
    bookOnScreen(): ReturnType<typeof bookOnScreen>
    mangaOnScreen(): ReturnType<typeof mangaOnScreen>
    audiobookOnScreen(): ReturnType<typeof audiobookOnScreen>
    /** Top-bar buttons for what the studio shows. */
    bookActions: typeof bookActions
    /** An offer under the top bar of a studio. */
    publishStrip: typeof publishStrip
    /** Opens the cover made for the thing, or starts one. */
    coverForBook: typeof coverForBook
    /** Opens the audiobook made from a Write book, or the studio ready to bring the book in. */
    audiobookOfBook: typeof audiobookOfBook
    mangaOfBook: typeof mangaOfBook
    openMangaWith: typeof openMangaWith
    /** The entries of the cover editor's "Use it" menu. */
    coverUses: typeof coverUses
    /** Puts the cover on the book or audiobook that it was made for. */
    coverUseOwn: typeof coverUseOwn
    finishing: typeof finishing
    finishStart: typeof finishStart
    finishNext: typeof finishNext
    finishStop: typeof finishStop
    finishBar: typeof finishBar
    finishButton: typeof finishButton
  }
}

Object.assign(QF, handOvers)
QF.on('book-done', ({ id }) => bookDone(id))
