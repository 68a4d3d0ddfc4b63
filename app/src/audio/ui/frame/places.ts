// Draws the place that `A.state` names, and its top bar.

import { type Child, h } from '../../../shell/kit/elements.ts'
import { redraw } from '../../../shell/kit/redraw.ts'
import { takeTurns } from '../../../shell/kit/turns.ts'
import { failure } from '../kit/controls.ts'
import { A } from '../kit/lib.ts'
import type { Route } from './page-state.ts'
import { life, placeShown } from './place-shown.ts'

declare module '../kit/lib.ts' {
  interface Members {
    /** Draws the place shown. */
    render(): Promise<void>
    /** Fills the top bar, which shows only while it holds something. The keyboard stays where it was. */
    setTop(mid?: Child, right?: Child): void
    refreshRecent(): Promise<void>
  }
}

const DRAW: Record<Exclude<Route, 'prepare'>, (page: HTMLElement) => unknown> = {
  library: page => A.library.render(page),
  voices: page => A.voices.render(page),
  queue: page => A.queue.render(page),
  project: page => A.project.render(page, A.state.projectId, A.state.projectTab),
}

const region = (id: 'page' | 'tb-mid' | 'tb-right') => document.getElementById(id)!

/**
 * Every place gets a place area of its own, and keeps it for as long as it is shown. So an answer that comes after the
 * person moved on draws into nothing, and `page.isConnected` tells a place whether it is still there. One that was left
 * and is `kept` comes back as it was.
 */
export function newPlaceArea(kept?: HTMLElement) {
  const old = region('page')
  const { route, id } = placeShown()
  const page = kept ?? h('main#page', { tabindex: -1, 'data-place': `${route}:${id}` })
  const hadFocus = old.contains(document.activeElement)
  old.replaceWith(page)
  if (hadFocus) page.focus()
  return page
}

function placeArea() {
  const { route, id } = placeShown()
  return region('page').dataset.place === `${route}:${id}` ? region('page') : newPlaceArea()
}

A.setTop = (mid, right) => {
  redraw(region('tb-mid'), () => mid)
  redraw(region('tb-right'), () => right)
  document.documentElement.classList.toggle('qf-top', [mid, right].flat().some(Boolean))
}

const draws = takeTurns()

A.render = async () => {
  const { route } = A.state
  const current = draws.take()
  life.drawn = true
  if (route !== 'project') A.state.project = null
  A.renderStatus()
  if (route === 'prepare') return
  const before = region('page')
  const page = placeArea()
  // A book that is drawn again fills its top bar again: emptying it meanwhile would make the page jump.
  if (page !== before || route !== 'project') {
    A.setTop()
    page.classList.remove('proj')
  }
  try {
    await DRAW[route](page)
  } catch (error) {
    if (!current() || !page.isConnected) return
    A.setTop()
    page.classList.remove('proj')
    page.replaceChildren(h('div.column', failure(error, A.render)))
  }
}

const lists = takeTurns()

A.refreshRecent = async () => {
  const current = lists.take()
  const books = await A.call('project.list').catch(() => [])
  if (current()) A.state.recent = books
  A.renderRail()
}
