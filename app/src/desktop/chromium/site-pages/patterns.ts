import { escapePattern } from '../../../common/text.ts'

const literal = (text: string) => text.split('*').map(escapePattern).join('.*')

/** `https://host/path*`, with `*://` for any scheme and `*.host` for a host and all below it. */
function patternOf(text: string) {
  const [, scheme, host, path] = /^([^:/]+):\/\/([^/]*)(\/.*)?$/.exec(text) ?? []
  if (!scheme) return new RegExp(`^${literal(text)}$`)
  const hosts = host.startsWith('*.') ? `([^/]+\\.)?${literal(host.slice(2))}` : host === '*' ? '[^/]*' : literal(host)
  return new RegExp(
    `^${scheme === '*' ? '[^:/]+' : literal(scheme)}://${hosts}(:\\d+)?${path ? literal(path) : '(/.*)?'}$`,
  )
}

/** A name and password before the host must not get a request past a hook. */
const withoutLogin = (address: string) => address.replace(/^([^:/]+:\/\/)[^/?]*@/, '$1')

export function matcher(patterns: string[]) {
  const all = patterns.map(patternOf)
  return (address: string) => all.some(pattern => pattern.test(withoutLogin(address.split('#')[0])))
}
