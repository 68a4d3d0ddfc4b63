// An audiobook on the shelf, and what can be done with it.

import { hasSquareLetters } from '../../../common/language/every-script.ts'
import { recordedShare, SAVED_BY_NEWER } from '../../../common/records/recorded-share.ts'
import { plural } from '../../../common/text.ts'
import { h, icon, iconBtn } from '../../../shell/kit/elements.ts'
import { wear } from '../../../shell/kit/pictures.ts'
import { speak } from '../../../shell/kit/spoken.ts'
import type { ListedBook } from '../frame/page-state.ts'
import { bookIsGone } from '../frame/place-shown.ts'
import { bar } from '../kit/controls.ts'
import { dotted } from '../kit/format.ts'
import { A } from '../kit/lib.ts'
import { seriesOf } from './library-words.ts'

async function saveNow({ id }: ListedBook) {
  try {
    await A.call('library.save', id)
    A.toast('Saved to your library: the text, cast and voices. Recordings stay on this computer.', 'good')
  } catch (error) {
    A.showFailure(error)
  }
}

async function moveToTrash({ id, title, listenUrl }: ListedBook) {
  const text =
    'Its text and recordings go to your computer’s trash, where you can still get them back. Exported audiobooks are kept.'
  const link = ' Its listening link goes on working: to end it, stop sharing on its Export page first.'
  const sure = await A.confirm(`Move “${title}” to the trash?`, listenUrl ? text + link : text, 'Move to trash', true)
  if (!sure) return
  if (await A.try('project.remove', id)) speak(`“${title}” is in the trash.`)
  await A.refreshRecent()
  const { route, projectId } = A.state
  // Whoever has gone on to something else meanwhile stays there.
  if (route === 'library') A.render()
  else if (route === 'project' && projectId === id) {
    bookIsGone()
    A.go('library')
  }
}

function bookMenu(at: Event | Element, book: ListedBook) {
  A.menu(at, [
    { label: 'Open', icon: 'book-open', run: () => A.go('project', book.id) },
    { label: 'Show the files', icon: 'folder-open', run: () => A.try('project.folder', book.id) },
    A.state.account.signedIn && { label: 'Save to my library now', icon: 'cloud', run: () => saveNow(book) },
    '-',
    { label: 'Move to the trash', icon: 'trash-2', danger: true, run: () => moveToTrash(book) },
  ])
}

export function bookCard(book: ListedBook) {
  const { title, author, progress } = book
  const share = book.unfinished ? null : recordedShare(progress)
  const letters = { class: hasSquareLetters(title) && 'square-letters' }
  const tile = h(
    'div.tile.audio',
    { 'aria-hidden': 'true' },
    h('span.tile-title', letters, title),
    icon('headphones', 'xl'),
  )
  wear(tile, book.coverUrl ?? '', true)
  const more = iconBtn('ellipsis', `More for ${title}`, event => bookMenu(event, book), {
    title: 'More',
    'aria-haspopup': 'menu',
    class: 'sm card-more',
  })
  return h(
    'article.card.book-card',
    {
      title: dotted(title, author),
      onclick: ({ target }: MouseEvent) => more.contains(target as Node) || A.go('project', book.id),
      oncontextmenu(event: MouseEvent) {
        event.preventDefault()
        bookMenu(event, book)
      },
    },
    tile,
    share && share.pct < 100 && bar(share.pct, `Recorded of ${title}`),
    h('button.card-title', { type: 'button', 'aria-label': `Open ${title}`, ...letters }, title),
    more,
    book.series && h('div.card-sub.card-series', { title: 'Series' }, icon('library', 'sm'), seriesOf(book)),
    author && h('div.card-sub', author),
    h(
      'div.card-facts',
      book.newer
        ? SAVED_BY_NEWER
        : book.unfinished
          ? 'Still being made'
          : dotted(plural(book.chapters, 'chapter'), A.ago(book.updated)),
    ),
    share &&
      h(
        'div.card-facts',
        share.words,
        progress?.flagged ? [' · ', h('span.to-check', `${A.fmtNum(progress.flagged)} to check`)] : null,
      ),
  )
}
