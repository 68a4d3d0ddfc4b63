import { keyOf } from '../cleanup/titles.ts'
import { isOwnNetwork } from '../import/address.ts'

const parsed = (address: string) => (URL.canParse(address) ? new URL(address) : null)

/** The host without a first label "www", as every sentence of the web reader names a site. */
export const siteName = (address: string) => parsed(address)?.hostname.replace(/^www\./, '') || 'That site'

/** A host without the label that says only "the web site" or "for phones". */
export const plainHost = (host: string) => host.toLowerCase().replace(/^(?:www|m)\./, '')

export const lettersAndDigits = keyOf

/** The word a site is known by: "lanternnovels" for www.lantern-novels.example. */
export const siteWord = (host: string) => lettersAndDigits(plainHost(host).split('.')[0])

/**
 * A link made whole, without its fragment. Null for what is no web address, and for anything on the person's own
 * computer or network: a page must not make the suite call there.
 */
export function abs(href: string | null | undefined, base: string): string | null {
  if (!href || !URL.canParse(href, base)) return null
  const url = new URL(href, base)
  if (!/^https?:$/.test(url.protocol) || isOwnNetwork(url.hostname)) return null
  url.hash = ''
  return url.href
}

export function sameSite(a: string, b: string) {
  const [one, other] = [parsed(a), parsed(b)]
  return one !== null && other !== null && plainHost(one.hostname) === plainHost(other.hostname)
}
