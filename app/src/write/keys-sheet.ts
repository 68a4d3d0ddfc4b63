// The sheet that lists a studio's keys, in Write and in Manga.

import { button, make } from './page.ts'

export const KEYS_SHEET = 'xt-app-keys'

export interface Shortcut {
  group: string
  label: string
  keys: readonly string[]
}

/** Hidden, and not yet in the page. The groups stand in the order in which they first appear. */
export function keysSheet(rows: readonly Shortcut[], lead: string, hide: () => void) {
  const groups = [...new Set(rows.map(({ group }) => group))].map(name =>
    make(
      'section',
      {},
      make('h3', {}, name),
      ...rows
        .filter(({ group }) => group === name)
        .map(({ label, keys }) =>
          make(
            'div',
            { class: 'xt-app-keys__row' },
            make('span', {}, label),
            make('span', {}, ...keys.map(key => make('kbd', {}, key))),
          ),
        ),
    ),
  )
  const close = button('✕', { 'aria-label': 'Close', class: 'xt-app-keys__close' }, hide)
  const card = make(
    'div',
    { class: 'xt-app-keys__card' },
    close,
    make('h2', {}, 'Keyboard shortcuts'),
    make('p', {}, lead),
    make('div', { class: 'xt-app-keys__groups' }, ...groups),
    make('footer', {}, 'Press ', make('kbd', {}, 'Esc'), ' to close.'),
  )
  const made = make(
    'div',
    { id: KEYS_SHEET, role: 'dialog', 'aria-modal': 'true', 'aria-label': 'Keyboard shortcuts', hidden: '' },
    card,
  )
  made.addEventListener('click', event => {
    if (event.target === made) hide()
  })
  return made
}
