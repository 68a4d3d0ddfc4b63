// Cover & files: what a store asks a person to upload, made from the title's book and its cover.

import { add, h } from '../../kit/elements.ts'
import { QF } from '../../lib.ts'
import { QF_PUB } from '../../pub-rules/lib.ts'
import { type Desk, pubSections } from '../desk.ts'
import { head } from '../kit/fields.ts'
import { readingWay } from '../kit/reading-way.ts'
import { coverIdOf } from '../overview/cover-for.ts'
import { ebook, pagesAround } from './ebook.ts'
import { audiobookFiles, comicPagesGroup, noManuscript } from './elsewhere.ts'
import { frontCover, noFrontCover } from './front-cover.ts'
import { languageNote } from './language-note.ts'
import { pagesIn } from './print-words.ts'
import { printedBook } from './printed-book.ts'
import { printedCover } from './printed-cover.ts'

function render(box: HTMLElement, desk: Desk) {
  const { id, parts, manuscript } = desk.rec
  const coverId = coverIdOf(desk)
  const hasText = !!(parts.book || manuscript.file)
  const isComic = !hasText && !!parts.comic
  const isAudiobookAlone = !hasText && !isComic && !!parts.audio
  const comicPages = isComic ? pagesIn(desk.item(parts.comic ?? '')?.sub) : 0
  let words = 0
  let settable = true
  let isShown = true
  const alive = () => isShown

  const front = coverId ? frontCover(desk, coverId, alive) : null
  add(box, [
    head('Cover & files', 'The files a store asks you to upload, made here from the book and its cover.'),
    front?.element ?? noFrontCover(desk, isAudiobookAlone),
  ])
  if (!hasText && !isComic) {
    add(box, [isAudiobookAlone && audiobookFiles(desk), noManuscript(desk)])
    return () => (isShown = false)
  }

  function geo() {
    const { print } = desk.rec
    const rtl = readingWay(desk) === 'rtl'
    return QF_PUB.wrap({ ...print, rtl, pages: print.pages || comicPages || QF_PUB.pagesFor(words, print.trim) })
  }
  function changed() {
    front?.repaint()
    book.paintPrint()
    cover.drawSoon()
  }
  function turned() {
    book.paintPrint()
    cover.turned()
  }
  async function countWords() {
    const answer = await QF.call('pub.manuscript', id).catch(() => null)
    if (!answer?.ok) return
    words = answer.words
    settable = answer.settable
    if (!isShown) return
    around?.tellUnsaid(answer.unsaid)
    const language = languageNote(desk, answer.language)
    if (language) box.firstElementChild?.after(h('div.pub-stack', language))
    changed()
  }

  const book = printedBook(desk, { geo, isComic, comicPages, settable: () => settable, alive, changed, turned })
  let reading: Promise<void> | undefined
  async function isSet() {
    await reading
    return words > 0 && settable && !desk.rec.picture.on
  }
  const cover = printedCover(desk, { geo, comicPages, coverId, alive, isSet, changed, turned })
  const around = isComic ? null : pagesAround(desk, changed)
  add(box, [around ? [around.element, ebook(desk)] : comicPagesGroup(desk), book.element, cover.element])
  cover.paintWrap()
  if (hasText) reading = countWords()

  return () => {
    isShown = false
    cover.stop()
  }
}

pubSections.print = {
  name: 'Cover & files',
  icon: 'printer',
  state: desk => (coverIdOf(desk) ? 'done' : 'todo'),
  missing: () => 'No cover yet',
  render,
}
