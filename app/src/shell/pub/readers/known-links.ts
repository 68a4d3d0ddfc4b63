// A shared page belongs to the account, the title's record to one computer. What the page has from elsewhere, as from a
// second computer or an earlier record of the title, comes into the record: only a link that was here is ever taken off.

import type { BuyLink } from '../../../common/records/book-record.ts'
import { listOf, recordOf } from '../../../common/values.ts'
import type { ReadersPage } from '../../../main/readers/types.ts'
import { readStored, store } from '../../kit/stored.ts'
import { QF_PUB } from '../../pub-rules/lib.ts'
import { MOST_LINKS } from './links.ts'

/** By record and shared item: the addresses on its page that the record has had. */
const KNOWN = 'qfPageLinks'

const addressesOn = ({ links, direct }: ReadersPage) => [
  ...links.map(({ url }) => url),
  ...(direct ? [direct.url] : []),
]

const known = (record: string, { item }: ReadersPage) => listOf(recordOf(readStored(KNOWN))[`${record} ${item}`])

const keep = (record: string, { item }: ReadersPage, addresses: unknown[]) =>
  store(KNOWN, { ...recordOf(readStored(KNOWN)), [`${record} ${item}`]: addresses })

export const noteLinks = (record: string, page: ReadersPage) => keep(record, page, addressesOn(page))

/** What was just taken off: the page may be read again before it is told. */
export function noteRemoved(record: string, page: ReadersPage, links: readonly BuyLink[]) {
  const removed = addressesOn(page).filter(address => !links.some(({ url }) => url === address))
  keep(record, page, [...new Set([...known(record, page), ...removed])])
}

/** As many as the title has room for: it has one checkout of its author's own. */
export function linksFromElsewhere(record: string, page: ReadersPage, links: readonly BuyLink[]): BuyLink[] {
  const had = new Set([...known(record, page), ...links.map(({ url }) => url)])
  const direct = links.some(QF_PUB.ownShop) ? null : page.direct
  const shop = direct && { store: QF_PUB.buyAt(direct.url)?.store ?? 'direct', label: direct.host, url: direct.url }
  const others = [...page.links, ...(shop ? [shop] : [])].filter(({ url }) => !had.has(url))
  return others.slice(0, Math.max(0, MOST_LINKS - links.length))
}
