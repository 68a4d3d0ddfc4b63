// What a shared page offers follows the title: its links a moment after they change, its switches at once.

import type { PagePatch } from '../../../main/readers/types.ts'
import type { ShelfItem } from '../../../main/share/types.ts'
import { saveOnClose } from '../../kit/own-page.ts'
import { QF } from '../../lib.ts'
import { pageOf, type Screen, sharedParts } from './heard.ts'
import { linksFromElsewhere, noteLinks, noteRemoved } from './known-links.ts'
import { hasOtherLinks, linksForPage } from './links.ts'

const WAIT_MS = 900

export type Switches = Pick<PagePatch, 'follow' | 'gate'>

function patchFor(screen: Screen, item: ShelfItem, { follow, gate }: Switches): PagePatch {
  const gated = item.kind === 'book' && item.hasBody && (follow ?? pageOf(screen, item).follow)
  return {
    ...linksForPage(screen.desk.rec.links),
    ...(follow !== undefined && { follow }),
    ...(gate !== undefined && gated && { gate }),
  }
}

export function pageSender(screen: Screen) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let last = Promise.resolve()
  let open = true
  /** The switches on screen may differ from what the pages hold. */
  let stale = false

  async function send(switches: Switches) {
    if (!screen.heard.readers) return
    let failure = ''
    for (const item of sharedParts(screen)) {
      const answer = await QF.call('readers.page', item.id, patchFor(screen, item, switches)).catch(() => null)
      const { readers } = screen.heard
      if (!answer?.ok) failure = answer?.error || 'That couldn’t be saved. Try again.'
      else {
        noteLinks(screen.desk.rec.id, answer.page)
        if (readers) readers.pages = [...readers.pages.filter(page => page.item !== item.id), answer.page]
      }
    }
    if (failure && open) QF.toast(failure)
    stale ||= !!failure
  }

  /** One send after another, each with its own switches: one pressed meanwhile is neither forgotten nor overtaken. */
  function now(switches: Switches = {}) {
    clearTimeout(timer)
    timer = undefined
    stale ||= Object.keys(switches).length > 0
    const mine: Promise<void> = last.then(async () => {
      await send(switches)
      if (last !== mine || !stale) return
      stale = false
      screen.draw()
    })
    last = mine
    return mine
  }

  const pagesHeard = () =>
    sharedParts(screen).flatMap(({ id }) => screen.heard.readers?.pages.find(page => page.item === id) ?? [])

  function soon() {
    for (const page of pagesHeard()) noteRemoved(screen.desk.rec.id, page, screen.desk.rec.links)
    clearTimeout(timer)
    timer = setTimeout(now, WAIT_MS)
  }

  const sendWaiting = () => timer && now()
  const endSaveOnClose = saveOnClose(sendWaiting)

  return {
    now,
    soon,
    /** Links that were changed in Stores, while the service was away or before the book was shared would else wait for the next change here. */
    catchUp() {
      const { desk } = screen
      const pages = pagesHeard()
      for (const page of pages) {
        const others = linksFromElsewhere(desk.rec.id, page, desk.rec.links)
        // Known from the next opening on: were they not saved, they would then pass for removed, and leave the page.
        if (others.length) desk.set({ links: [...desk.rec.links, ...others] }, true)
        else noteLinks(desk.rec.id, page)
      }
      if (pages.some(page => hasOtherLinks(page, screen.desk.rec.links))) soon()
    },
    end() {
      open = false
      void sendWaiting()
      endSaveOnClose()
    },
  }
}

export type PageSender = ReturnType<typeof pageSender>
