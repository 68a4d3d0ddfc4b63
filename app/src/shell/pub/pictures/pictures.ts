// The Pictures section: a title's illustrations, drawn on this computer or the person's own.

import { h } from '../../kit/elements.ts'
import { saveOnClose } from '../../kit/own-page.ts'
import { type Desk, pubSections } from '../desk.ts'
import { head } from '../kit/fields.ts'
import { chapterPictures } from './chapters.ts'
import { findDrawing, hearProgress } from './drawing.ts'
import { look } from './look.ts'
import { pictureBook } from './picture-book.ts'
import { plates } from './plates.ts'
import { readChapters, readPictures, type Screen } from './screen.ts'
import { keepingFocus, type View } from './views.ts'

const LINE =
  'Illustrations for the book: a picture at the head of a chapter, a map, or every page of a picture book. Drawn on this computer, or your own.'

let shown: Screen | null = null

function footNote(desk: Desk): View {
  const link = (label: string, section: string) =>
    h('button.link', { type: 'button', onclick: () => desk.go(section) }, label)
  const element = h(
    'p.pub-note.art-foot',
    'Chapter pictures and maps go into the e-book and the print interior the next time you make them in ',
    link('Cover & files', 'print'),
    '. Pictures the AI drew are counted as AI-made when a store asks (',
    link('Rights', 'rights'),
    ').',
  )
  return { element, update: () => (element.hidden = !desk.rec.art.length) }
}

function render(box: HTMLElement, desk: Desk) {
  const screen: Screen = {
    desk,
    alive: true,
    art: null,
    chapters: null,
    list: '',
    heads: new Map(),
    unread: '',
    open: null,
    drawing: null,
    starting: false,
    firsts: new Map(),
    unsent: new Set(),
    paint() {
      if (!screen.alive) return
      keepingFocus(box, () => {
        for (const view of views) view.update()
      })
    },
  }
  const views = [look(screen), chapterPictures(screen), plates(screen), pictureBook(screen), footNote(desk)]
  box.append(head('Pictures', LINE), ...views.map(({ element }) => element))
  shown = screen
  readChapters(screen)
  // A drawing may have ended since the desk read its record.
  findDrawing(screen).then(() => readPictures(screen))

  const sendWords = () => Promise.all([...screen.unsent].map(send => send()))
  const endSaveOnClose = saveOnClose(sendWords)
  return () => {
    screen.alive = false
    if (shown === screen) shown = null
    sendWords()
    endSaveOnClose()
  }
}

pubSections.pictures = {
  name: 'Pictures',
  icon: 'image',
  state: desk => (desk.rec.art.length ? 'done' : ''),
  heard(message) {
    if (shown) hearProgress(shown, message)
  },
  render,
}
