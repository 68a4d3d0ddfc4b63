// One picture at the head of a chapter.

import { KEPT } from '../../../common/records/record-lengths.ts'
import { plural } from '../../../common/text.ts'
import { btn, h, icon } from '../../kit/elements.ts'
import { note, waiting } from '../../kit/rows.ts'
import { group } from '../kit/fields.ts'
import { isComic } from '../kit/reading-way.ts'
import { askingBox } from './asking-box.ts'
import { madeBy, removeButton, smallPicture, tieWords } from './picture.ts'
import { type Chapter, isShown, placeOf, readChapters, type Screen, toggleBox } from './screen.ts'
import { setLabel, setText, type View, viewList } from './views.ts'

const nameOf = ({ n, title }: Chapter) => title || `Chapter ${n}`
const keyOf = ({ n }: Chapter) => `ch${n}`
const pictureOf = (screen: Screen, { n }: Chapter) =>
  screen.desk.rec.art.find(
    one => one.kind === 'chapter' && (screen.heads.get(placeOf(screen, one)) ?? one.chapter) === n,
  )

function openedRow(screen: Screen, chapter: Chapter): View {
  const asking = askingBox(screen, {
    key: () => keyOf(chapter),
    placeholder: 'What the picture shows: a place, a thing or a moment from this chapter',
    pieces: () => ({ kind: 'chapter', chapter: chapter.n, title: nameOf(chapter), list: screen.list }),
    chapter: chapter.n,
  })
  const alt = h('input', {
    type: 'text',
    maxlength: KEPT.pictureAlt,
    placeholder: 'For readers who cannot see it: what the picture shows',
    'aria-label': 'A description for readers who cannot see the picture',
  })
  const showAlt = tieWords(screen, alt, 'alt')
  const altField = h('label.art-field', h('span', 'For readers who cannot see it (an e-book reads this aloud)'), alt)
  const element = h('div.art-opened', asking.element, altField)

  function update() {
    const picture = pictureOf(screen, chapter)
    element.hidden = !isShown(screen, keyOf(chapter))
    altField.hidden = !picture
    asking.update(picture)
    showAlt(picture)
  }
  return { element, update }
}

function chapterRow(screen: Screen, chapter: Chapter): View<Chapter> {
  const toggle = () => toggleBox(screen, keyOf(chapter))
  const small = smallPicture(screen)
  const line = h('small.pub-note')
  const name = h('button.art-name', { type: 'button', tabindex: -1, onclick: toggle }, h('b', nameOf(chapter)), line)
  const remove = removeButton(screen, () => pictureOf(screen, chapter))
  const opener = btn('sm art-opener', null, 'Add', toggle)
  opener.append(icon('chevron-down'))
  const head = h('div.art-chapter-head', small.element, name, remove, opener)
  const element = h('div.art-chapter', { role: 'group', 'aria-label': nameOf(chapter) }, head)
  let opened: View | undefined

  function update() {
    const picture = pictureOf(screen, chapter)
    const open = isShown(screen, keyOf(chapter))
    small.update(picture)
    setText(line, picture ? madeBy(picture, 'the AI') : 'No picture')
    remove.hidden = !picture
    setLabel(opener, picture ? 'Change' : 'Add')
    opener.ariaExpanded = String(open)
    if (open && !opened) {
      opened = openedRow(screen, chapter)
      element.append(opened.element)
    }
    opened?.update()
  }
  return { element, update }
}

function noteOf(screen: Screen) {
  const { chapters } = screen
  if (!chapters) return ''
  const opening = 'One picture at the head of a chapter.'
  if (!chapters.length) return opening
  // Pictures whose chapter is out of the book are kept, and not counted.
  const count = chapters.filter(chapter => pictureOf(screen, chapter)).length
  const more = count
    ? `${count} of ${plural(chapters.length, 'chapter has', 'chapters have')} one.`
    : 'Add them to as many chapters as you like.'
  return `${opening} ${more}`
}

export function chapterPictures(screen: Screen): View {
  const line = h('span')
  const reading = waiting('Reading the chapters…')
  const none = h(
    'p.art-none',
    isComic(screen.desk.rec)
      ? 'This title is a comic: its pages are drawn in its own studio.'
      : 'This title has no manuscript yet. Choose its book in Overview, or a file in Check.',
  )
  const why = h('span', { role: 'alert' })
  const unread = note('warn', why, { action: btn('sm', 'refresh-cw', 'Try again', () => readChapters(screen)) })
  const rows = h('div.art-list')
  const showRows = viewList(rows, keyOf, chapter => chapterRow(screen, chapter))

  function update() {
    const { chapters } = screen
    setText(line, noteOf(screen))
    reading.hidden = !!chapters
    none.hidden = chapters?.length !== 0 || !!screen.unread
    unread.hidden = !screen.unread
    setText(why, screen.unread)
    showRows(chapters ?? [])
  }
  return { element: group('Chapter pictures', line, reading, none, unread, rows), update }
}
