// What advance readers and editors wrote back.

import type { Note, ReadersState } from '../../../main/readers/types.ts'
import { shortDate } from '../../kit/dates-and-names.ts'
import { btn, h, iconBtn } from '../../kit/elements.ts'
import { badge, row } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import { copy, group } from '../kit/fields.ts'
import { afterChange, notesOn, type Screen, sharedParts } from './heard.ts'

async function markRead(screen: Screen, notes: readonly Note[]) {
  for (const { id } of notes) await QF.call('readers.noteRead', id, true).catch(() => {})
  await screen.load()
}

async function remove(screen: Screen, { id, from }: Note) {
  const sure = await QF.sheet({
    title: 'Remove this note?',
    text: `What ${from || 'this reader'} wrote is kept nowhere else, so it is gone for good.`,
    buttons: [{ label: 'Cancel' }, { label: 'Remove', kind: 'danger', value: true }],
  })
  if (sure) await afterChange(screen, QF.call('readers.noteRemove', id))
}

function noteCard(screen: Screen, note: Note) {
  const { from, role, chapter, chapterTitle, created, quote, text, read } = note
  const about = [chapter && (chapterTitle || `Chapter ${chapter}`), shortDate(created)].filter(Boolean).join(' · ')
  return h(
    'article.readers-note',
    { class: read && 'dim' },
    row(
      [from || 'A reader', role === 'editor' && badge('Editor')],
      h('small.dim', about),
      btn('sm quiet', 'copy', 'Copy', () => copy(quote ? `“${quote}”\n\n${text}` : text)),
      !read && btn('sm', 'check', 'Read', () => markRead(screen, [note])),
      iconBtn('trash-2', 'Remove', () => remove(screen, note)),
    ),
    quote && h('blockquote', quote),
    h('p', text),
  )
}

export function notesGroup(screen: Screen, readers: ReadersState) {
  const notes = notesOn(sharedParts(screen), readers)
  if (!notes.length)
    return group(
      'What they said',
      'Notes from your advance readers and your editor arrive here.',
      h('p.dim', 'Nothing yet.'),
    )
  const unread = notes.filter(note => !note.read)
  const cards = notes.map(note => noteCard(screen, note))
  return group(
    'What they said',
    'Notes from your advance readers and your editor.',
    unread.length > 1 && btn('sm', 'check-check', `Mark all ${unread.length} read`, () => markRead(screen, unread)),
    h('div.rows', cards),
  )
}
