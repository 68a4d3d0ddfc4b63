// What the author asked for: the brief, and where the book shows each of its beats.

import { stringOf } from '../../../common/values.ts'
import type { Beat, CheckState } from '../../../main/book-check/types.ts'
import { btn, h, icon } from '../../kit/elements.ts'
import { badge, type Tone } from '../../kit/rows.ts'
import { readStored, store } from '../../kit/stored.ts'
import { QF } from '../../lib.ts'
import { briefLine } from './check-words.ts'
import { ask, take, type Visit } from './visit.ts'

const MARKS: Record<Beat['state'], [string, Tone]> = {
  in: ['In the book', 'good'],
  written: ['Written in', ''],
  missing: ['Not found', 'warn'],
}

const beatRow = ({ text, chapter, state }: Beat) =>
  h('li', badge(...(MARKS[state] ?? MARKS.missing)), h('span', text), chapter > 0 && h('small', `Chapter ${chapter}`))

/** Made once and only filled in afterwards: it is typed in while the AI's read redraws all around it. */
export function briefBox(visit: Visit) {
  /** Where the words wait that were typed and not kept yet. */
  const typed = `brief ${visit.book.id}`
  /** The kept brief that the box last showed; when it holds something else, the person has typed. */
  let shown = ''
  const line = h('span')
  const beats = h('ol.check-beats', { 'aria-label': 'The beats' })
  const box = h('textarea', {
    rows: 8,
    'aria-label': 'What you asked for',
    placeholder: 'What the book should do: its story, the events you want in it, how it ends.',
    value: stringOf(readStored(typed)),
    oninput: () => store(typed, box.value === shown ? null : box.value),
  })

  async function keep() {
    const sent = box.value
    const answer = await ask(visit, 'bookcheck.brief', sent)
    if (answer.ok && readStored(typed) === sent) store(typed, null)
    if (!take(visit, answer)) return
    if (box.value === sent) box.value = shown = answer.brief.text
    QF.toast('Kept. The AI compares the book with it the next time it reads.')
  }

  async function fromWrite() {
    const answer = await ask(visit, 'bookcheck.brief')
    if (!take(visit, answer)) return
    if (!answer.brief.text) return QF.toast('Write has no plot notes for this book. Type what it should do here.')
    box.value = shown = answer.brief.text
    store(typed, null)
    box.focus()
  }

  const takeButton = btn('sm quiet', null, 'Take it from Write', fromWrite)
  const element = h(
    'details.check-fold.check-brief',
    h('summary', icon('chevron-right', 'sm'), line),
    h(
      'div.check-fold-body',
      h(
        'p.check-words',
        'The AI turns this into the beats you asked for, finds the chapter that shows each one, and writes the missing ones into the chapter where they fit, for you to read and accept.',
      ),
      box,
      h('div.check-buttons', btn('sm', null, 'Keep this brief', keep), takeButton),
      beats,
    ),
  )

  return {
    element,
    show({ brief }: CheckState) {
      line.textContent = briefLine(brief)
      if (box.value === shown && shown !== brief.text) box.value = brief.text
      shown = brief.text
      takeButton.hidden = !!brief.text
      beats.hidden = !brief.beats.length
      beats.replaceChildren(...brief.beats.map(beatRow))
    },
  }
}
