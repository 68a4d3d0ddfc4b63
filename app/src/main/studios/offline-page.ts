// The page that stands in a studio view for one that did not load. It counts down to the next try only while somebody
// could see it, which it can't tell by itself: the studios' pages are kept awake.

import { pathToFileURL } from 'node:url'
import { ownFile } from '../../common/places.ts'
import type { Page } from '../../desktop/types.ts'
import { parse } from '../core/link-policy.ts'

export const OFFLINE_PAGE = ownFile('main/studios/offline/index.html')
const ADDRESS = pathToFileURL(OFFLINE_PAGE).href
const LOOK_MS = 1000

export const isOffline = (address: string) => address.replace(/[?#].*$/, '') === ADDRESS

/** What the offline page stands in for; '' for any other page. */
export const backOf = (address: string) => (isOffline(address) && parse(address)?.searchParams.get('back')) || ''

/** Tells each offline page of the view whether it is in sight. */
export function watchSight(page: Page, isSeen: () => boolean) {
  let timer: NodeJS.Timeout | undefined
  function look() {
    clearInterval(timer)
    if (!isOffline(page.address())) return
    let told = true
    timer = setInterval(() => {
      const seen = isSeen()
      if (seen === told) return
      told = seen
      page.runScript(`document.documentElement.toggleAttribute('data-unseen', ${!seen})`).catch(() => {})
    }, LOOK_MS).unref()
  }
  page.on('document-ready', look)
  page.on('navigate', look)
  page.on('destroyed', () => clearInterval(timer))
}
