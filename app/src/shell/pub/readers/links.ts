// Which addresses become where-to-buy links, and what a shared page is sent of them.

import type { BuyLink } from '../../../common/records/book-record.ts'
import { KEPT } from '../../../common/records/record-lengths.ts'
import type { PagePatch, ReadersPage } from '../../../main/readers/types.ts'
import { QF_PUB } from '../../pub-rules/lib.ts'
import { TOO_LONG } from '../kit/said.ts'

/** What a shared page shows. */
export const MOST_LINKS = 12

const PAYPAL =
  'For PayPal, paste your personal link (paypal.me/yourname), a pay link (paypal.com/ncp/payment/…) or a donate link.'
const UNKNOWN =
  'That isn’t a store or checkout this list knows. It takes the big stores (Amazon, Kobo, Apple, Google, Barnes & Noble, Audible, Spotify…) and an author’s own checkout (Gumroad, Payhip, Stripe, Ko-fi, Shopify, BookFunnel…).'

export interface NotAdded {
  said: string
  warn: boolean
}

const onPayPal = (address: string) => /^https:\/\/(?:[^/?#]+\.)?paypal\.com(?:[/?#]|$)/i.test(address)

/** The link to add for an address, or why there is none. */
export function linkFor(links: readonly BuyLink[], address: string): BuyLink | NotAdded {
  const place = QF_PUB.buyAt(address)
  if (!place && onPayPal(address)) return { said: PAYPAL, warn: false }
  if (!place) return { said: address.startsWith('https://') ? UNKNOWN : 'A link starts with https://', warn: true }
  // The record keeps an address in its tidied form, and drops one that holds a sign-in.
  const { href, username, password } = new URL(address)
  if (href.length > KEPT.address) return { said: TOO_LONG, warn: true }
  if (username || password) return { said: UNKNOWN, warn: true }
  if (links.some(({ url }) => url === address || url === href))
    return { said: 'That link is already here.', warn: false }
  if (links.length >= MOST_LINKS) return { said: 'Twelve links at most. Remove one first.', warn: true }
  const link = { store: place.store, label: place.name, url: address }
  if (QF_PUB.ownShop(link) && links.some(QF_PUB.ownShop))
    return { said: 'One checkout of your own at a time. Remove the other first.', warn: true }
  return link
}

/** A store's checklist can add a second checkout of one's own: a page gets the first. */
export const linksForPage = (links: readonly BuyLink[]): PagePatch => ({
  links: links.filter(link => !QF_PUB.ownShop(link)).map(({ store, url }) => ({ store, url })),
  direct: links.find(QF_PUB.ownShop)?.url ?? '',
})

/** True when the page lacks one of the title's links, or still has one that was removed here. */
export function hasOtherLinks(page: ReadersPage | undefined, links: readonly BuyLink[]) {
  const { links: stores = [], direct } = linksForPage(links)
  const due = new Set([...stores.slice(0, MOST_LINKS).map(({ url }) => url), direct].filter(Boolean))
  const shown = new Set([...(page?.links ?? []).map(({ url }) => url), page?.direct?.url].filter(Boolean))
  return due.size !== shown.size || [...due].some(url => !shown.has(url))
}
