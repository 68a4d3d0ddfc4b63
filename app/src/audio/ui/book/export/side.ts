// Beside the export's form: where the files go, where they can be sold, and the ways to share them.

import { btn, type Child, h, iconBtn } from '../../../../shell/kit/elements.ts'
import { QF_LICENCES } from '../../../../shell/pub-rules/licences.ts'
import { nameOffered } from '../../../../shell/pub-rules/narrator.ts'
import { QF_STORES } from '../../../../shell/pub-rules/stores.ts'
import type { StoreRow } from '../../../../shell/pub-rules/types.ts'
import type { AbsState } from '../../../host/abs/abs.ts'
import type { Book } from '../../frame/page-state.ts'
import { fold } from '../../kit/controls.ts'
import { A } from '../../kit/lib.ts'
import { copy, link } from '../shared.ts'
import { serverLine } from './audiobookshelf.ts'
import { creditOf, descriptionLine } from './export-words.ts'
import { shareCard } from './listen-link.ts'

const { checked, stores } = QF_STORES

/** What stores make of an audiobook that an AI reads, in the words of their table. */
const ANSWERS: [string, StoreRow['ai']['accepts'][]][] = [
  ['Yes, when you say so there:', ['yes', 'label']],
  ['Read their terms first:', ['conditions', 'unknown']],
  ['No:', ['no']],
]

const nameOf = ({ name }: StoreRow) => name.replace(' (audiobooks)', '')

/** The open ones, also those where people sell their own files. */
const forAudio = stores.filter(
  store => store.open && (store.for === 'audio' || (store.for === 'direct' && store.files.takes.includes('mp3'))),
)

const moment = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' })
const day = new Intl.DateTimeFormat(undefined, { dateStyle: 'long', timeZone: 'UTC' })

/** What the licences of a book's voices leave open. */
function doubts({ data: { settings, cast } }: Book) {
  const { engine, mode, voices } = settings
  const named =
    mode === 'cast' ? [...Object.values(voices).flat(), ...cast.map(({ voice }) => voice)] : [voices.narrator]
  return QF_LICENCES.models
    .filter(({ id, ids, kind, sell }) => {
      const isUsed = [id, ...ids].some(each => each === engine || named.includes(each))
      return kind === 'voice' && sell !== 'yes' && isUsed
    })
    .map(({ name, say }) => h('p', h('b', `${name}:`), ` ${say}`))
}

const whereToSell = (book: Book) =>
  fold('Where you can sell it', [
    doubts(book),
    h('p', `The file’s details say it was narrated with AI voices. As of ${day.format(new Date(checked))}:`),
    ANSWERS.map(([answer, accepts]) => {
      const names = forAudio.filter(({ ai }) => accepts.includes(ai.accepts)).map(nameOf)
      return h('p', h('b', answer), ` ${names.join(', ')}.`)
    }),
    h('p', 'Stores change their rules; check each one’s current terms.'),
  ])

function whatToWrite(book: Book) {
  const credit = creditOf(book)
  const asking = forAudio.filter(({ ai }) => ai.label && ai.accepts !== 'no')
  const narratorAt = ({ ai: { label } }: StoreRow) =>
    label.includes('[Name]') && /\bAI\b/.test(credit) ? credit : nameOffered(label, credit)
  const lines = [
    ...asking.filter(narratorAt).map(store => [nameOf(store), 'Narrator', narratorAt(store)]),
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
    asking.filter(store => !narratorAt(store)).map(store => h('p', h('b', nameOf(store)), ` · ${store.ai.label}.`)),
    h('p', 'Every file already says it is AI narration in its details and in a machine-readable tag.'),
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
      whereToSell(book),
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
