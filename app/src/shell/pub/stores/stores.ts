// The Stores section: no store takes an upload from an app, so each gets a checklist.

import { plural } from '../../../common/text.ts'
import { add, clear, h } from '../../kit/elements.ts'
import { saveOnClose } from '../../kit/own-page.ts'
import { redraw } from '../../kit/redraw.ts'
import { QF_PUB } from '../../pub-rules/lib.ts'
import { type Desk, pubSections } from '../desk.ts'
import { head } from '../kit/fields.ts'
import { checklist } from './checklist.ts'
import { aiClash } from './fit.ts'
import { storeList } from './list.ts'

declare module '../../pub-rules/lib.ts' {
  interface PublishRules {
    /** What a store makes of a title's use of AI. */
    aiClash?: typeof aiClash
  }
}

QF_PUB.aiClash = aiClash

const chosen = (desk: Desk) => Object.values(desk.rec.stores).filter(entry => entry.on)
const notLive = (desk: Desk) => chosen(desk).filter(entry => entry.status !== 'live').length

function render(box: HTMLElement, desk: Desk) {
  const body = h('div')
  let keepTyped: (() => unknown) | undefined

  function draw() {
    const store = QF_PUB.store(desk.storeOpen ?? '')
    const view = store && checklist(desk, store, show)
    keepTyped = view?.keep
    add(clear(body), view ? view.elements : storeList(desk, show))
  }

  function show(storeId: string) {
    const before = desk.storeOpen ?? ''
    desk.storeOpen = storeId
    desk.railAgain()
    if (storeId === before) return redraw(body, () => storeList(desk, show))
    draw()
    box.closest('#page')?.scrollTo(0, 0)
    // The keyboard goes along: to the way back, and from there to the store it came from.
    body.querySelector<HTMLElement>(storeId ? '.store-back' : `[data-store="${CSS.escape(before)}"]`)?.focus()
  }

  const lead =
    'No store lets an app upload for you, so each one gets a checklist here: what it asks, your answers ready to copy, and its steps.'
  box.append(head('Stores', lead), body)
  draw()
  return saveOnClose(() => keepTyped?.())
}

pubSections.stores = {
  name: 'Stores',
  icon: 'store',
  state: desk => (notLive(desk) ? 'todo' : chosen(desk).length ? 'done' : ''),
  missing: desk => `${plural(notLive(desk), 'store')} not live yet`,
  render,
}
