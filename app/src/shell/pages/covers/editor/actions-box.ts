// The box at the foot of the words: what can be made now, or how far it is.

import { h, icon } from '../../../kit/elements.ts'
import { bar, setBar } from '../../../kit/rows.ts'
import { QF } from '../../../lib.ts'
import { link } from '../controls.ts'
import { artSecs, artTime } from './pace.ts'
import { isStarted, useOnOwnBook } from './top-buttons.ts'
import type { Editor } from './types.ts'

/** The Write book that the cover was made for, while "Finish it for me" is finishing it. */
export const bookBeingFinished = ({ doc: { book } }: Editor) =>
  book?.ws === 'write' && QF.finishing(book.id) ? book : null

function finishingBar(E: Editor) {
  const book = bookBeingFinished(E)
  if (!book) return null
  const text = E.busy
    ? 'Making the cover. Then the choice is yours.'
    : 'Your choice: the cover. Try New artwork or New lettering until you like it, then Use it for this book. The audiobook comes next.'
  const mayUse = !E.busy && isStarted(E)
  return QF.finishBar(book, text, [
    mayUse ? QF.btn('primary sm', 'check', 'Use it for this book', () => useOnOwnBook(E)) : null,
  ])
}

/** Else the keys would be on the Stop of "Finish it for me" once the picture is drawn. */
const ART = { 'data-stays': 'artwork' }

const wordsOf = (E: Editor) => E.progress || 'Working…'

/** A step further; false when the box has to be drawn. Drawn at each step, its Stop would be told to a listener each time. */
export function moveOn(E: Editor, box: HTMLElement) {
  const words = box.querySelector('.cover-working span')
  const progress = box.querySelector<HTMLElement>('.cover-working + .bar')
  if (!words || !progress) return false
  words.textContent = wordsOf(E)
  setBar(progress, E.pct)
  return true
}

function atWork(E: Editor) {
  function stop() {
    E.stopAsked = true
    QF.call('covers.stop', E.doc.id).catch(() => {})
  }
  return [
    h(
      'div.cover-working',
      icon('loader-circle', 'spin'),
      h('span', { role: 'status', 'aria-live': E.busy === 'art' && 'off' }, wordsOf(E)),
      E.busy === 'art' && QF.btn('sm', null, 'Stop', stop, ART),
    ),
    E.busy === 'art' && bar(E.pct, 'The artwork'),
  ]
}

function toCreate(E: Editor) {
  const untitled = E.doc.title.trim() ? {} : { disabled: true, title: 'Give the cover a title first.' }
  const hasPainter = !!E.ai.art || !E.aiKnown
  const draws = hasPainter && !E.doc.art
  const usual = draws && artSecs(E.ai)
  return [
    QF.btn('primary lg block', 'sparkles', draws ? 'Create my cover' : 'Create the lettering', E.createBoth, untitled),
    usual && h('p.cover-note', `The artwork takes ${usual} on this computer; the lettering is ready at once.`),
    !hasPainter &&
      h(
        'p.cover-note',
        'No art model yet: the lettering is made now, and the artwork once the AI that draws is ',
        link('set up', E.newArtwork),
        '.',
      ),
    h(
      'p.cover-note',
      link([icon('upload', 'sm'), 'Use a picture of my own'], () => E.ownPicture(), untitled),
      ' and the lettering is set over it.',
    ),
  ]
}

function toRenew(E: Editor) {
  const time = artTime(E.ai)
  return [
    h(
      'div.cover-halves',
      QF.btn('', 'image', E.doc.art ? 'New artwork' : 'Draw artwork', E.newArtwork, {
        ...ART,
        title: `Draw the artwork again. The lettering stays as it is.${time}`,
      }),
      QF.btn('', 'type', 'New lettering', () => E.newLettering(), {
        title: 'Set the words another way. The artwork stays as it is.',
      }),
    ),
    h('p.cover-note', `Each one changes only its own half. Earlier ones are kept under Versions.${time}`),
  ]
}

export const actionsBox = (E: Editor) => [finishingBar(E), E.busy ? atWork(E) : E.doc.design ? toRenew(E) : toCreate(E)]
