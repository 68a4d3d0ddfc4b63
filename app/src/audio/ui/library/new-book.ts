// New audiobook: from a source to the draft that Prepare shows.

import { isCancelled, messageOf } from '../../../common/errors.ts'
import { h } from '../../../shell/kit/elements.ts'
import type { DraftSource } from '../../studio/types.ts'
import { A } from '../kit/lib.ts'
import { closeWindows } from '../kit/windows.ts'
import { MOST_CHAPTERS, siteRefusal } from './library-words.ts'
import { prepare } from './prepare.ts'
import { askAddress, askKind, askText } from './sources.ts'
import { keepUnfinished } from './unfinished.ts'
import { busy } from './waiting-card.ts'
import { askWrittenBook } from './written-books.ts'

/** What the caller has already. */
export interface Given {
  path?: string
  url?: string
  /** Reads `url` at once, as a whole book. */
  go?: boolean
  text?: string
  bookId?: string
}

const FAILURE_MS = 12_000

const wholeStory = (url: string): DraftSource => ({ kind: 'url', url, follow: true, maxPages: MOST_CHAPTERS })

async function fileSource(given: Given): Promise<DraftSource | null> {
  const path = given.path || (await A.try('app.pickFile', 'book'))
  return path ? { kind: 'file', path } : null
}

async function pastedSource({ text = '' }: Given): Promise<DraftSource | null> {
  const pasted = text.trim() ? { text, title: '' } : await askText()
  if (!pasted) return null
  const link = await A.call('import.linkIn', pasted.text).catch(() => null)
  return link ? wholeStory(link) : { kind: 'paste', ...pasted }
}

const ASK = new Map<string | null, (given: Given) => DraftSource | Promise<DraftSource | null>>([
  ['file', fileSource],
  ['url', ({ url, go }) => (url && go ? wholeStory(url) : askAddress(url))],
  ['paste', pastedSource],
  ['text', ({ bookId }) => askWrittenBook(bookId)],
])

function cardFor(source: DraftSource) {
  if (source.kind === 'url') return busy('Reading the page…', 'pages')
  if (source.kind === 'file') return busy(`Reading ${source.path.split(/[\\/]/).at(-1)}…`, true)
  if (source.kind !== 'browse') return busy('Reading the book…', source.kind === 'text-book')
  return busy('Add chapters in the reading window, then press Done there.', true, {
    label: 'Show it',
    onClick: () => A.try('import.showReader'),
  })
}

const askWayRound = ({ title, text }: { title: string; text: string }) =>
  A.modal<'paste' | 'browse'>({
    title,
    icon: 'globe',
    body: [
      h('p', text),
      h(
        'p',
        'Open it in a ',
        h('b', 'reading window'),
        ' instead. If the site asks whether you’re a person, answer it there yourself; then the window reads on through the chapters for you, a page every few seconds, and you can stop it any time.',
      ),
      h('small.dim', 'Or open the chapter in your browser, copy the story, and use Paste text.'),
    ],
    buttons: [
      { label: 'Cancel' },
      { label: 'Paste text', value: 'paste' },
      { label: 'Open it and read on', kind: 'primary', value: 'browse' },
    ],
  })

async function recover(source: DraftSource, error: unknown) {
  const refusal = siteRefusal(messageOf(error))
  if (source.kind === 'url' && !refusal && !isCancelled(error))
    return A.toast(messageOf(error), 'bad', FAILURE_MS, { label: 'Try again', run: () => bringIn(source) })
  if (source.kind !== 'url' || !refusal) return void A.showFailure(error, FAILURE_MS)
  const way = await askWayRound(refusal)
  if (way === 'paste') await newBook('paste')
  if (way === 'browse') await bringIn({ kind: 'browse', url: source.url, readOn: true })
}

async function bringIn(source: DraftSource): Promise<void> {
  // "Try again" can be pressed over any window, and Prepare will take the place under it.
  if (!closeWindows()) return
  const card = cardFor(source)
  keepUnfinished()
  const outcome = await A.call('import.draft', source).then(
    draft => ({ draft }),
    (error: unknown) => ({ error }),
  )
  card.close()
  if (card.letGo) return
  if ('draft' in outcome) prepare(outcome.draft)
  else if (!card.stopped) await recover(source, outcome.error)
}

/** `kind` is 'file', 'url', 'paste' or 'text'; without one the person is asked. Ends when the import has. */
export async function newBook(kind?: string, given: Given = {}): Promise<void> {
  const source = await ASK.get(kind || (await askKind()))?.(given)
  if (source) await bringIn(source)
}
