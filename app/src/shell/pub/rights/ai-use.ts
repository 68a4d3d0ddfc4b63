// How AI was used: said once here, and every store's checklist answers from it.

import type { BookRecord } from '../../../common/book-record.ts'
import { h } from '../../kit/elements.ts'
import { redraw } from '../../kit/redraw.ts'
import { note } from '../../kit/rows.ts'
import { QF_PUB } from '../../pub-rules/lib.ts'
import type { Desk } from '../desk.ts'
import { copyRow, group, row, select } from '../kit/fields.ts'

type Answers = Omit<BookRecord['ai'], 'unseen'>

const MADE = [
  ['', 'Choose…'],
  ['none', 'No AI'],
  ['assisted', 'AI-assisted: my own work, with a tool’s help'],
  ['generated', 'AI-generated: an AI made it, even if I edited it'],
] as const

const TRANSLATED = [
  ['', 'Not translated'],
  ['none', 'Translated by a person'],
  ['assisted', 'AI-assisted'],
  ['generated', 'AI-generated'],
] as const

const VOICES = [
  ['human', 'A person reads it'],
  ['ai', 'A digital (AI) voice'],
] as const

const EDITED = [
  ['', 'Choose…'],
  ['minimal', 'A little, or not at all'],
  ['extensive', 'A great deal: I rewrote and reshaped it'],
] as const

/** A title starts with answers of its own. Seen here they are the author's, and this says so. */
function takeOver(desk: Desk) {
  const { unseen } = desk.rec.ai
  if (!unseen.length) return null
  desk.set({ ai: { unseen: [] } })
  desk.railAgain()
  const what = unseen.includes('text') ? 'A book from Write' : 'A comic from the Manga studio'
  return note('warn', [
    h('b', 'Is this right? '),
    `${what} starts as “AI-generated”. If you made it yourself, say so here: the copyright page and every store’s checklist go by these answers from now on.`,
  ])
}

function statementOf(rec: BookRecord) {
  const statement = QF_PUB.statement(rec)
  if (statement) return copyRow('A line for the copyright page and the description', statement)
  return QF_PUB.aiSaid(rec) && h('p.pub-note', 'No statement is needed: AI made none of it.')
}

export function aiUseGroup(desk: Desk, changed: () => void) {
  const question = <Key extends keyof Answers>(
    label: string,
    key: Key,
    choices: readonly (readonly [Answers[Key], string])[],
    note?: string,
  ) => select(desk, label, choices, desk.rec.ai[key], value => answer({ [key]: value }), note)

  const editing = row(
    question('How much did you edit what the AI wrote?', 'edited', EDITED, 'Amazon asks this in the same words.'),
  )
  const statement = h('div.pub-stack')

  function follow() {
    const { text, translation } = desk.rec.ai
    editing.hidden = text !== 'generated' && translation !== 'generated'
    redraw(statement, () => statementOf(desk.rec))
  }

  function answer(ai: Partial<Answers>) {
    const saved = desk.set({ ai }, ai.images === '')
    follow()
    changed()
    // Without an answer of the author's the pictures follow the cover, which the main process knows.
    if (ai.images === '') saved.then(() => desk.rec.ai.images && element.isConnected && desk.repaint())
  }

  const started = takeOver(desk)
  follow()
  const element = group(
    'How AI was used',
    'Say it once here. Every store’s checklist answers its AI question from this, in that store’s own words.',
    started,
    row(question('The text', 'text', MADE), question('The pictures and the cover', 'images', MADE)),
    row(
      question('The translation', 'translation', TRANSLATED),
      question('The audiobook’s voice', 'narration', [
        ['', desk.rec.parts.audio ? 'Choose…' : 'No audiobook'],
        ...VOICES,
      ]),
    ),
    editing,
    h(
      'p.pub-note',
      'Stores draw the line the same way: “assisted” is your own writing or art that a tool helped to edit, check or brainstorm; “generated” is text, pictures or a translation an AI made, even when you edited it afterwards. A book written in Write with the AI is AI-generated.',
    ),
    statement,
  )
  return element
}
