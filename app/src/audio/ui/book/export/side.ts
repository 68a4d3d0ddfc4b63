// Beside the export's form: where the files go, where they can be sold, and the ways to share them.

import { btn, type Child, h, iconBtn } from '../../../../shell/kit/elements.ts'
import type { AbsState } from '../../../host/abs/abs.ts'
import type { Book } from '../../frame/page-state.ts'
import { fold } from '../../kit/controls.ts'
import { A } from '../../kit/lib.ts'
import { copy, link } from '../shared.ts'
import { serverLine } from './audiobookshelf.ts'
import { creditOf, descriptionLine } from './export-words.ts'
import { shareCard } from './listen-link.ts'

const STORES = [
  [
    'Yes:',
    'Google Play Books and Kobo (set the narrator to “Synthesized voice”), Storytel, Libro.fm, library distributors, and your own site, Gumroad or BookFunnel. Label it as AI narration.',
  ],
  ['Ask first:', 'Spotify for Authors takes digital narration from some providers.'],
  ['No:', 'Audible/ACX, Apple Books and INaudio (Findaway) only take their own AI narration.'],
]

const moment = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' })

const whereToSell = () =>
  fold('Where you can sell it', [
    h('p', 'The file’s details say it was narrated with AI voices. As of December 2026:'),
    STORES.map(([answer, stores]) => h('p', h('b', answer), ` ${stores}`)),
    h('p', 'Stores change their rules; check each one’s current terms.'),
  ])

function whatToWrite(book: Book) {
  const credit = creditOf(book)
  const lines = [
    ['Google Play Books', 'Narrator', 'Synthesized voice'],
    ['Kobo', 'Narrator', 'Synthesised voice'],
    ['Storytel, Libro.fm', 'Narrator', credit],
    ['Any store', 'Description, last line', descriptionLine(credit, book.data.settings.mode === 'cast')],
  ]
  return fold('What to write when you upload', [
    lines.map(([store, field, value]) =>
      h(
        'div.to-write',
        { role: 'group', 'aria-label': store },
        h('p', h('b', store), ` · ${field}`),
        h(
          'div.to-write-box',
          h('span.selectable', value),
          iconBtn('copy', 'Copy', () => copy(value), { class: 'sm', 'data-key': value }),
        ),
      ),
    ),
    h(
      'p',
      'Spotify for Authors: tick the box that says it uses a digital voice; Spotify adds its own line. Every file already says it is AI narration in its details and in a machine-readable tag.',
    ),
  ])
}

const part = (title: string, ...children: Child[]) => h('section', { 'data-key': title }, h('h2', title), children)

/** `server` is missing until its state has been read. */
export function side(book: Book, server: AbsState | null | undefined, changed: () => void) {
  const last = book.data.lastExport
  return [
    part(
      'Where it goes',
      h(
        'p',
        h('span.selectable.path', A.state.info.exportsDir || 'Music › Quillane Forge'),
        ' · ',
        link('Change…', () => A.go('settings:folders')),
      ),
      whereToSell(),
      whatToWrite(book),
    ),
    last &&
      part(
        'Last export',
        h('p', `${moment.format(last.at)} · ${last.format === 'store' ? 'Store files' : last.format.toUpperCase()}`),
        btn('sm', 'folder-open', 'Show in folder', () => A.try('app.show', last.files[0]), {
          'data-key': last.files[0],
        }),
      ),
    part('Share it', shareCard(book, changed)),
    part('Audiobookshelf', server === undefined ? h('p', '…') : serverLine(book, server, changed)),
  ]
}
