// What the Library says while it is empty.

import { btn, h } from '../../../shell/kit/elements.ts'
import { note, stepList } from '../kit/controls.ts'
import { A } from '../kit/lib.ts'
import { newBook } from './new-book.ts'
import { sourceCards } from './sources.ts'

const STEPS = [
  ['Bring in a book', 'From a file, a web page, pasted text or a book you wrote in Write.'],
  ['Check it', 'The app splits the chapters and finds the characters; fix anything it got wrong.'],
  ['Record', 'Every chapter, in the voices you chose. It runs in the background.'],
  ['Listen or export', 'Listen here, or export an audiobook file for any player.'],
] as const

const setUpNote = (icon: string, head: string, rest: string, label: string) =>
  note('warn', [h('b', head), ` ${rest}`], { icon, action: btn('', null, label, () => A.shell('ai')) })

function voicesNote() {
  const { info, chosen, engines } = A.state
  const { engine } = info.prefs
  if (!engine)
    return setUpNote(
      'mic',
      'Choose your voices first.',
      'The app needs a voice to record with: one on this computer, or a company you have a key for.',
      'Choose voices',
    )
  if (chosen && !(chosen.ready && chosen.id === engine))
    return setUpNote(
      'download',
      `${chosen.names[engine] || 'Your narrator voice'} isn’t set up yet.`,
      'A book can’t be recorded until it is. You can bring a book in meanwhile.',
      'Set it up',
    )
  const local = engines?.local.find(({ id }) => id === engine)
  if (!local || local.ready) return null
  return setUpNote(
    'download',
    `${local.name} isn’t on this computer yet.`,
    'It needs downloading before a book can be recorded. You can bring a book in meanwhile.',
    'Set it up',
  )
}

export const firstBook = () =>
  h(
    'div.column.first-book',
    voicesNote(),
    h('div.first-words', h('h1', 'Make your first audiobook'), h('p.dim', 'Where is the book?')),
    sourceCards(newBook),
    stepList(STEPS),
  )
