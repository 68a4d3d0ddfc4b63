import { PersonError } from '../../../common/errors.ts'

export { linkIn } from '../../../common/link-in.ts'

/** Address ranges that only exist on the person's own computer or network, as the URL parser writes hosts. */
const OWN_HOST = new RegExp(
  [
    'localhost',
    String.raw`(?:127|10)\.`,
    String.raw`0\.\d+\.\d+\.\d+$`,
    String.raw`192\.168\.`,
    String.raw`169\.254\.`,
    String.raw`172\.(?:1[6-9]|2\d|3[01])\.`,
    // IPv6: this computer, none, private, link-local.
    String.raw`\[?::1?\]?$`,
    String.raw`\[f[cd][\da-f]{2}:`,
    String.raw`\[fe[89ab][\da-f]:`,
  ]
    .map(range => `^${range}`)
    .join('|') + String.raw`|\.local(?:host)?\.?$`,
)
/** An IPv4 address inside an IPv6 one: its last two groups hold the four numbers. */
const MAPPED = /^\[::(?:ffff:(?:0:)?)?([\da-f]{1,4}):([\da-f]{1,4})\]$/

/** Whether a parsed URL's `hostname` lies on the person's own computer or network. */
export function isOwnNetwork(host: string): boolean {
  const [, high, low] = MAPPED.exec(host) ?? []
  if (low === undefined) return OWN_HOST.test(host)
  const numbers = [high, low].flatMap(group => {
    const value = Number.parseInt(group, 16)
    return [value >> 8, value & 255]
  })
  return OWN_HOST.test(numbers.join('.'))
}

/** A typed address in full and without its fragment; refuses what lies on the person's own network. */
export function normalizeUrl(typed: string) {
  const text = typed.trim()
  const address = /^https?:\/\//i.test(text) ? text : `https://${text}`
  if (!URL.canParse(address))
    throw new PersonError('That is not a web address. Check it, or copy it from your browser.')
  const url = new URL(address)
  if (isOwnNetwork(url.hostname))
    throw new PersonError('That is an address on your own network. Use a public web page, or import the file.')
  url.hash = ''
  return url.href
}
