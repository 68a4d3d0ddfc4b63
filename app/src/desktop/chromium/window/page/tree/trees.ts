// When the pages from outside are read to a screen reader, and where the focus is then. Nobody can tell that one is there,
// and reading costs a page some of its time. So it begins with the first control that is pressed by keys or by a screen
// reader, with the first Tab or F6, or when a screen reader comes to such a page by itself.

import { byId } from '../dom.ts'
import { cameFromAfter, followKeys, keysThrough } from '../focus.ts'
import type { Link } from '../link.ts'
import type { Target, Windows } from '../windows.ts'
import type { PageTree } from './tree.ts'

/** @param whereKeysGo also while the suite has not yet answered */
export function followTrees(windows: Windows, link: Link, whereKeysGo: () => Target | null) {
  let isWanted = false
  /** The focus is being moved to where the page has it, not away from there. */
  let isOurs = false
  /** The person went to another program. */
  let isAway = false
  /** It has the focus again because they have returned, and not because they chose it. */
  let returned: Element | null = null
  window.addEventListener('blur', () => {
    isAway = !document.hasFocus()
  })
  window.addEventListener('focus', () => {
    returned = isAway ? document.activeElement : null
    isAway = false
  })

  keysThrough(() => {
    const place = whereKeysGo()?.tree?.keys()
    if (!place) return false
    isAway = !document.hasFocus()
    // Nothing on the page has the focus while they are away; on their return it is where it was.
    if (document.activeElement === place || (isAway && place.contains(document.activeElement))) return true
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
    const isBack = event.type === 'focusin' && target === returned
    returned = null
    if (isBack) return
    const found = holding(target)
    if (isOurs || !found?.tree) return
    const { window, view, tree } = found
    if (!window.focused || !view.focused) link.choose(window.id, view.id)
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
