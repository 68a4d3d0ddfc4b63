/*
 * Draws one library item as a card: a picture tile, its kind and sharing badge, the title, and
 * chips for the cover and audiobook that go with it. The shelf in `held` supplies those
 * companions, and the actions module carries out what is pressed. One click handler on the whole
 * card opens the item and leaves the other buttons to themselves.
 */
import { hasSquareLetters } from '../../../common/language/every-script.ts'
import type { KeyedItem } from '../../../common/records/library-item.ts'
import { h, icon } from '../../kit/elements.ts'
import { wear } from '../../kit/pictures.ts'
import { QF } from '../../lib.ts'
import { actions, type Held, makeAudiobook, makeCover, openItem } from './library-actions.ts'
import { kindOf } from './library-items.ts'

function chip(item: KeyedItem, label: string, done: boolean, tooltip: string, run: () => void) {
  return h(
    'button.companion',
    { type: 'button', class: done && 'done', title: tooltip, 'aria-label': `${tooltip}: ${item.title}`, onclick: run },
    icon(done ? 'check' : 'plus', 'sm'),
    label,
  )
}

/** What goes with a thing: there already, or still to make. */
function companions(held: Held, item: KeyedItem) {
  if (item.kind === 'cover') return null
  const made = held.shelf.coverFor(item)
  const own = item.cover ? 'Make a new cover' : 'Make its cover'
  const audio = held.shelf.audiobookOf(item)
  return h(
    'div.companions',
    chip(item, 'Cover', held.shelf.hasCover(item), made ? 'Open its cover' : own, () => makeCover(item)),
    item.kind === 'book' &&
      chip(item, 'Audio', !!audio, audio ? 'Open its audiobook' : 'Make the audiobook', () =>
        makeAudiobook(held, item),
      ),
  )
}

function badge(shared: { listed?: boolean } | undefined) {
  if (!shared) return null
  return shared.listed
    ? h('span.shared', { title: 'On your public page' }, icon('earth', 'sm'), 'Public')
    : h('span.shared', { title: 'Shared with a private link' }, icon('link-2', 'sm'), 'Link')
}

function lineUnder(item: KeyedItem) {
  const madeFor = item.kind === 'cover' ? item.book?.title : ''
  // A cover named like its book would only repeat the title, so the usual line stands there
  // instead.
  return madeFor && madeFor !== item.title ? `For “${madeFor}”` : item.sub
}

export function card(held: Held, item: KeyedItem) {
  const kind = kindOf(item)
  const letters = { class: hasSquareLetters(item.title) && 'square-letters' }
  const isSquare = item.kind === 'audiobook' || item.size === 'square'
  const tile = h(
    'div.tile',
    { class: `${kind.tint} ${isSquare ? 'square' : ''}`, 'aria-hidden': 'true' },
    h('span.tile-title', letters, item.title),
    icon(kind.icon, 'xl'),
  )
  // The item's own picture wins, then that of the cover made for it. A cover shows only its own,
  // never one found through the shelf.
  const worn = item.cover || (item.kind === 'cover' ? '' : held.shelf.coverFor(item)?.cover) || ''
  wear(tile, worn, isSquare)
  const sub = lineUnder(item)
  // The menu is built at the press, so its entries follow what `held` contains at that moment. The
  // button passes itself along as the anchor.
  const more = QF.iconBtn('ellipsis', `What to do with “${item.title}”`, () => QF.menu(more, actions(held, item)), {
    'aria-haspopup': 'menu',
    class: 'card-more',
  })
  return h(
    'article.card',
    {
      title: item.title,
      // A press anywhere opens it, but for those on its other buttons.
      onclick: ({ target }: MouseEvent) => {
        // The title button has no handler of its own: its click, from the mouse or the keyboard,
        // bubbles up to here and is let through by the exception.
        if (!(target as Element).closest('button:not(.card-title)')) openItem(item)
      },
    },
    tile,
    h('div.card-kind', { class: kind.tint }, icon(kind.icon, 'sm'), kind.name, badge(held.shared[item.key])),
    h('button.card-title', { type: 'button', ...letters }, item.title),
    sub && h('div.card-sub', { title: sub }, sub),
    item.updated ? h('div.card-when', QF.ago(item.updated)) : null,
    more,
    companions(held, item),
  )
}
