// Two kinds of help that work on every page: the sheet of keys, and the site's own search.

import { keysSheet } from '../../write/keys-sheet.ts'
import { tell } from './host.ts'
import { announce, el } from './kit.ts'
import { type Modal, modal } from './modal.ts'
import { shortcutsOn } from './shortcuts.ts'
import { build } from './start.ts'

const PENDING = 'data-xmhs-pending'
const HOUR = 3_600_000

let keys: Modal | null = null

export const areKeysOpen = () => keys?.isOpen() ?? false

export function toggleKeys(force = !areKeysOpen()) {
  keys ??= modal(keysSheet(shortcutsOn(build), 'Work faster in the studio.', () => toggleKeys(false)))
  if (force) keys.show()
  else keys.hide()
  return true
}

let isSearchAskedFor = false

/** The search's script runs in the page's own world, and opens by itself when it finds the pending mark. */
export function openHelpSearch() {
  const root = document.documentElement
  if (root.hasAttribute('data-xmhs-ready')) return announce('xm:help-search-open')
  root.setAttribute(PENDING, '1')
  if (isSearchAskedFor) return true
  isSearchAskedFor = true
  const src = `${location.origin}/assets/js/xm-help-search.js?v=${Math.floor(Date.now() / HOUR)}`
  const script = el('script', { src })
  script.addEventListener('error', () => {
    root.removeAttribute(PENDING)
    script.remove()
    isSearchAskedFor = false
    tell('xm:help-action', 'guides')
  })
  const parent = document.head ?? root
  parent.append(script)
  return true
}
