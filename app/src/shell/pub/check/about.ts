// What is known of the book beside its findings: its figures, its readers' notes and its people.

import type { CheckView, Person } from '../../../main/publish/manuscript/types.ts'
import type { Note } from '../../../main/readers/types.ts'
import { btn, h } from '../../kit/elements.ts'
import { badge } from '../../kit/rows.ts'
import type { Desk } from '../desk.ts'
import { copy, group } from '../kit/fields.ts'
import { counted, grouped } from '../kit/figures.ts'
import { castAsList, chapterName, readingTime } from './check-words.ts'

const MOST_BARS = 400
const MOST_NOTES = 6
const MOST_PEOPLE = 24

function lengths(state: CheckView, perChapter: number[]) {
  const longest = Math.max(1, ...perChapter)
  const bars = perChapter.slice(0, MOST_BARS).map((words, at) =>
    h('i', {
      title: `${chapterName(state, at)}: ${counted(words, 'word')}`,
      style: { height: `${Math.max(3, Math.round((100 * words) / longest))}%` },
    }),
  )
  const named = { role: 'img', 'aria-label': 'How long each chapter is' }
  return [
    h('div.pub-lengths', { ...named, class: bars.length > 100 && 'many' }, bars),
    h('p.pub-note', 'Each bar is a chapter. A bar far shorter or taller than the rest is worth a look.'),
  ]
}

export function glance(state: CheckView) {
  if (!state.stats) return null
  const { words, chapters, median, minutes, dialogue, perChapter } = state.stats
  const figure = (value: string, label: string) => h('div', h('b', value), h('span', label))
  return group(
    'The book at a glance',
    null,
    h(
      'div.check-glance',
      figure(grouped(words), 'words'),
      figure(grouped(chapters), chapters === 1 ? 'chapter' : 'chapters'),
      figure(grouped(median), 'words in a usual chapter'),
      figure(readingTime(minutes), 'to read'),
      // Speech after a dash, or between single marks, is not told from the rest.
      dialogue > 0 && figure(`${dialogue}%`, 'is speech'),
    ),
    chapters > 2 && lengths(state, perChapter),
  )
}

const noteRow = ({ from, role, chapter, chapterTitle, quote, text }: Note) =>
  h(
    'div.item',
    h(
      'div.item-words.pub-reader-said',
      h(
        'div.item-title',
        from || 'A reader',
        role === 'editor' && badge('Editor'),
        h('small.pub-note', chapterTitle || (chapter ? `Chapter ${chapter}` : 'The whole book')),
      ),
      quote && h('blockquote', quote),
      h('p', text),
    ),
  )

export function readersSaid(desk: Desk) {
  const unread = desk.facts.readers?.notes.filter(({ read }) => !read) ?? []
  if (!unread.length) return null
  const way = unread.length > MOST_NOTES ? `See all ${unread.length} in Readers` : 'Open Readers'
  return group(
    'What your readers said',
    `${counted(unread.length, 'note')} you have not read yet, from the people you gave an advance copy.`,
    h('div.rows', unread.slice(0, MOST_NOTES).map(noteRow)),
    btn(null, 'users', way, () => desk.go('readers')),
  )
}

export function people(state: CheckView) {
  if (!state.cast.length) return null
  const pill = ({ what, value, chapter }: Person['facts'][number]) =>
    h(
      'span.badge',
      { title: `From “${state.chapters[chapter]?.title || `chapter ${chapter + 1}`}”` },
      `${what}: ${value}`,
    )
  const person = ({ name, facts }: Person) => h('div.item.pub-person', h('b', name), h('div', facts.map(pill)))
  return group(
    'What the book says about its people',
    'Noted by the AI as it read, chapter by chapter. Useful when you write the next book in the series.',
    h('div.rows', state.cast.slice(0, MOST_PEOPLE).map(person)),
    btn(null, 'copy', 'Copy as a list', () => copy(castAsList(state.cast))),
  )
}
