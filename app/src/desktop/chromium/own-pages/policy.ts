// An own page states its content policy in its file, for the suite's schemes and with no connection. Served in a frame,
// it gets the same policy as a header, with the addresses that stand for those.

import { LIVE, MEDIA, START } from './messages.ts'

const META = /<meta\s[^>]*?http-equiv="content-security-policy"[^>]*>/i
/** Before anything that could run or load. */
const FIRST_PLACE = /^(?:\s*<!doctype[^>]*>)?(?:\s*<html[^>]*>)?(?:\s*<head>)?/i

export interface Serving {
  /** Origin and ticket of the document, closed by a slash. */
  base: string
  windowOrigin: string
  /** The declared ones. */
  schemes: readonly string[]
}

function directivesOf(html: string) {
  const policy = /\scontent="([^"]*)"/i.exec(META.exec(html)?.[0] ?? '')?.[1] ?? ''
  const lists = policy.split(';').map(part => part.trim().split(/\s+/))
  return new Map(lists.filter(([name]) => name).map(([name, ...sources]) => [name.toLowerCase(), sources]))
}

/** The page as it is sent, its policy, and the schemes that it names. */
export function servedPage(html: string, { base, windowOrigin, schemes }: Serving) {
  const directives = directivesOf(html)
  const named = schemes.filter(scheme => [...directives.values()].some(sources => sources.includes(`${scheme}:`)))

  function allow(name: string, source: string) {
    const sources = directives.get(name) ?? directives.get('default-src')
    if (sources) directives.set(name, [...sources.filter(known => known !== "'none'"), source])
  }
  allow('script-src', base + START)
  allow('connect-src', base.replace(/^http/, 'ws') + LIVE)
  directives.set('frame-ancestors', [windowOrigin])

  const placed = (source: string) =>
    named.some(scheme => source === `${scheme}:`) ? `${base}${MEDIA}/${source.slice(0, -1)}/` : source
  return {
    html: html.replace(META, '').replace(FIRST_PLACE, head => `${head}<script src="${base}${START}"></script>`),
    policy: [...directives].map(([name, sources]) => [name, ...sources.map(placed)].join(' ')).join('; '),
    schemes: named,
  }
}
