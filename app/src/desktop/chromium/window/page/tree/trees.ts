// When the pages from outside are read to a screen reader, and where the focus is then. Nobody can tell that one is there,
// and reading costs a page some of its time. So it begins with the first control that is pressed by keys or by a screen
// reader, with the first Tab or F6, or when a screen reader comes to such a page by itself.

import { byId } from '../dom.ts'
import { cameFromAfter, followKeys, keysThrough } from '../focus.ts'
import type { Link } from '../link.ts'
import type { Windows } from '../windows.ts'
import type { PageTree } from './tree.ts'

export function followTrees(windows: Windows, link: Link) {
  let isWanted = false
  /** The focus is being moved to where the page has it, not away from there. */
  let isOurs = false
  /** It had the focus when the person went to another program, and has it again when they return. */
  let left: Element | null = null
  window.addEventListener('blur', () => {
    left = document.hasFocus() ? null : document.activeElement
  })

  keysThrough(() => {
    const place = windows.keys()?.tree?.keys()
    if (!place) return false
    if (document.activeElement === place) return true
    isOurs = true
    place.focus({ preventScroll: true })
    isOurs = false
    return document.activeElement === place
  })

  function update() {
    for (const { view, tree } of windows.all()) tree?.follow(isWanted && view.shown && !view.covered)
  }

  function begin() {
    if (isWanted) return
    isWanted = true
    update()
  }

  function holding(element: EventTarget | null) {
    const place = element instanceof Element ? element.closest<HTMLElement>('.page-tree') : null
    return place && windows.find(Number(place.dataset.view))
  }

  /** A screen reader, or Tab, has come to a page by itself: the keys follow. */
  function come(event: Event) {
    const { target } = event
    const isBack = event.type === 'focusin' && target === left
    left = null
    if (isBack) return
    const found = holding(target)
    if (isOurs || !found?.tree) return
    const { window, view, tree } = found
    if (!window.focused || !view.focused) link.send({ type: 'focus', window: window.id, view: view.id })
    begin()
    if (event.type === 'click') return
    if (target === tree.element) tree.enter(cameFromAfter(tree.element))
    else tree.focused(target as Element)
  }
  document.addEventListener('selectionchange', () => {
    const { activeElement } = document
    holding(activeElement)?.tree?.followSelection(activeElement)
  })
  byId('desk').addEventListener('focusin', come)
  byId('desk').addEventListener('click', come)

  return {
    begin,
    update,
    renew() {
      for (const { tree } of windows.all()) tree?.renew()
    },
    hear(view: number, ...news: Parameters<PageTree['hear']>) {
      windows.find(view)?.tree?.hear(...news)
      if (windows.keys()?.view.id === view) followKeys()
    },
  }
}
