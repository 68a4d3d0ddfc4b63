import { COMPANY_SITE, LIVE_SITE, MANGA_SITE, OLD_SITE } from '../../common/makers-sites.ts'
import type { BuyLink } from '../../common/records/book-record.ts'
import { escapePattern } from '../../common/text.ts'

const domain = (site: string) => escapePattern(new URL(site).hostname.replace(/^www\./, ''))

/** Hosts are matched without a leading "www."; the first row that matches wins. */
export const BUY: readonly { key: string; name: string; host: RegExp }[] = [
  {
    key: 'amazon',
    name: 'Amazon',
    host: /^(?:.+\.)?amazon\.(?:com|co\.uk|de|fr|es|it|nl|se|pl|ca|com\.au|co\.jp|in|com\.br|com\.mx)$|^amzn\.to$|^a\.co$/,
  },
  { key: 'kobo', name: 'Kobo', host: /^(?:.+\.)?kobo\.com$/ },
  { key: 'apple', name: 'Apple Books', host: /^books\.apple\.com$/ },
  { key: 'google', name: 'Google Play', host: /^play\.google\.com$/ },
  { key: 'bn', name: 'Barnes & Noble', host: /^(?:.+\.)?barnesandnoble\.com$/ },
  {
    key: 'audible',
    name: 'Audible',
    host: /^(?:.+\.)?audible\.(?:com|co\.uk|de|fr|ca|com\.au|in|it|es|co\.jp)$/,
  },
  { key: 'spotify', name: 'Spotify', host: /^open\.spotify\.com$/ },
  { key: 'storytel', name: 'Storytel', host: /^(?:.+\.)?storytel\.com$/ },
  { key: 'chirp', name: 'Chirp', host: /^(?:.+\.)?chirpbooks\.com$/ },
  { key: 'libro', name: 'Libro.fm', host: /^libro\.fm$/ },
  { key: 'bookshop', name: 'Bookshop.org', host: /^(?:.+\.)?bookshop\.org$/ },
  { key: 'smashwords', name: 'Smashwords', host: /^(?:.+\.)?smashwords\.com$/ },
  { key: 'd2d', name: 'Books2Read', host: /^books2read\.com$/ },
  { key: 'webtoon', name: 'WEBTOON', host: /^(?:.+\.)?webtoons\.com$/ },
  { key: 'tapas', name: 'Tapas', host: /^tapas\.io$/ },
  { key: 'globalcomix', name: 'GlobalComix', host: /^globalcomix\.com$/ },
  { key: 'royalroad', name: 'Royal Road', host: /^(?:.+\.)?royalroad\.com$/ },
  { key: 'wattpad', name: 'Wattpad', host: /^(?:.+\.)?wattpad\.com$/ },
  { key: 'itch', name: 'itch.io', host: /^(?:.+\.)?itch\.io$/ },
  { key: 'gumroad', name: 'Gumroad', host: /^(?:.+\.)?gumroad\.com$/ },
  { key: 'payhip', name: 'Payhip', host: /^payhip\.com$/ },
  { key: 'kofi', name: 'Ko-fi', host: /^ko-fi\.com$/ },
  { key: 'patreon', name: 'Patreon', host: /^(?:.+\.)?patreon\.com$/ },
  { key: 'stripe', name: 'Buy direct', host: /^buy\.stripe\.com$/ },
  { key: 'paypal', name: 'PayPal', host: /^(?:.+\.)?paypal\.com$|^paypal\.me$/ },
  { key: 'lemon', name: 'Lemon Squeezy', host: /^(?:.+\.)?lemonsqueezy\.com$/ },
  { key: 'bookfunnel', name: 'BookFunnel', host: /^(?:.+\.)?bookfunnel\.com$/ },
  { key: 'shopify', name: 'My shop', host: /^.+\.myshopify\.com$/ },
  {
    key: 'xandrel',
    name: 'Quillane Forge',
    host: new RegExp(
      `^(?:.+\\.)?(?:${[LIVE_SITE, OLD_SITE, MANGA_SITE].map(domain).join('|')})$|^${domain(COMPANY_SITE)}$`,
    ),
  },
]

/** Checkouts and shops that the author runs. */
export const OWN_SHOPS: readonly string[] = [
  'gumroad',
  'payhip',
  'kofi',
  'stripe',
  'paypal',
  'lemon',
  'bookfunnel',
  'shopify',
  'direct',
]

/** PayPal's site is more than checkouts: these are the pages where a book can be paid for. */
const PAYPAL_CHECKOUT = /^\/paypalme\/[^/?#]|^\/donate(?:[/?]|$)|^\/ncp\/payment\/[A-Za-z0-9]+(?:[/?#]|$)/

/** Where a press release says whom to write to, until the author has said so. */
export const CONTACT_GAP = '[your name and email address]'

/** The shop behind an https link, or null for a place the list does not know. */
export function buyAt(link?: string | null) {
  if (!link || !URL.canParse(link)) return null
  const url = new URL(link)
  if (url.protocol !== 'https:') return null
  const host = url.hostname.toLowerCase().replace(/^www\./, '')
  const row = BUY.find(one => one.host.test(host))
  if (!row) return null
  if (row.key === 'paypal' && host !== 'paypal.me' && !PAYPAL_CHECKOUT.test(url.pathname + url.search)) return null
  return { store: row.key, name: row.name }
}

export const ownShop = (link?: Partial<BuyLink> | null) => !!link && OWN_SHOPS.includes(link.store ?? '')

export const linkName = (link?: Partial<BuyLink> | null) =>
  ownShop(link) ? 'Buy from the author' : ((link?.label?.trim() || link?.store?.trim()) ?? '')

/** The placeholders, such as "[date]", that a drafted piece still holds: each once, at most eight. */
export function gaps(text?: string | null) {
  const found = (text ?? '').match(/\[[^[\]\r\n]{2,40}\]/g) ?? []
  return [...new Set(found)].filter(gap => !/^\[\s*\d+\s*\]$/.test(gap)).slice(0, 8)
}
