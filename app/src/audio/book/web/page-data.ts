import { parseJson } from '../../../common/files/json.ts'
import { isRecord } from '../../../common/values.ts'
import { selectAll } from '../import/html/dom.ts'
import { fold } from '../import/plain/text.ts'
import { abs } from './address.ts'

const DEEPEST = 40

/** A name written as a text, as a thing with a name, or as a list of either. */
function nameIn(value: unknown): string {
  const one = Array.isArray(value) ? value[0] : value
  const name = isRecord(one) ? one.name : one
  return typeof name === 'string' ? fold(name) : ''
}

/** What the page tells search engines about its book. */
export function jsonLd(document: Document) {
  const found = { author: '', book: '', chapter: '' }
  function walk(value: unknown, depth: number) {
    if (depth > DEEPEST) return
    if (Array.isArray(value)) for (const item of value) walk(item, depth + 1)
    if (!isRecord(value)) return
    walk(value['@graph'], depth + 1)
    const types = [value['@type']].flat()
    const is = (...names: string[]) => names.some(name => types.includes(name))
    if (!is('Chapter', 'Article', 'CreativeWork', 'Book', 'BlogPosting')) return
    found.author ||= nameIn(value.author)
    if (is('Chapter')) {
      found.book ||= nameIn(value.isPartOf)
      found.chapter ||= nameIn(value.name)
    }
    if (is('Book')) found.book ||= nameIn(value.name)
  }
  for (const script of selectAll(document, 'script[type="application/ld+json"]'))
    walk(parseJson(script.textContent ?? ''), 0)
  return found
}

const HOLDS_STORY = /\\u003cp|<p[ >]|\\"<p/i
const SHORTEST_SCRIPT = 2000
const SMALL_OBJECT = 1001
const MOST_OBJECTS = 20

/** The contents of the page's scripts, from its raw text. */
function* scripts(html: string) {
  const start = /<script/gi
  const end = /<\/script/gi
  while (start.exec(html)) {
    const from = html.indexOf('>', start.lastIndex) + 1
    if (!from) return
    end.lastIndex = from
    const to = end.exec(html)?.index ?? html.length
    yield html.slice(from, to)
    start.lastIndex = to
  }
}

/** The place after a text in quotes that begins at `from`; -1 when it never ends. */
function textEnd(script: string, from: number) {
  for (let end = script.indexOf('"', from + 1); end >= 0; end = script.indexOf('"', end + 1)) {
    let slashes = 0
    while (script[end - 1 - slashes] === '\\') slashes++
    if (slashes % 2 === 0) return end + 1
  }
  return -1
}

/** The larger objects written in a script, read as JSON where they are. */
export function objectsIn(script: string) {
  const found: unknown[] = []
  let taken = 0
  for (let from = script.indexOf('{'); from >= 0 && taken < MOST_OBJECTS; ) {
    const signs = /["{}]/g
    signs.lastIndex = from
    let depth = 0
    let end = script.length
    for (let sign = signs.exec(script); sign; sign = signs.exec(script)) {
      if (sign[0] === '"') {
        const after = textEnd(script, sign.index)
        if (after < 0) break
        signs.lastIndex = after
      } else if (sign[0] === '{') depth++
      else if (--depth === 0) {
        end = signs.lastIndex
        break
      }
    }
    if (end - from > SMALL_OBJECT) {
      taken++
      const value = parseJson(script.slice(from, end))
      if (value) found.push(value)
    }
    from = script.indexOf('{', end)
  }
  return found
}

const NEXT = /^next(?:chapter|episode|part)?$/i

/** Story HTML that a page built by script carries in its own data, longest first, and the next chapter's address. */
export function pageData(html: string, url: string) {
  const stories: string[] = []
  const seen = new Set<unknown>()
  let next: string | null = null

  function walk(value: unknown, depth: number) {
    if (depth > DEEPEST || seen.has(value)) return
    if (typeof value === 'string') {
      if (value.length <= 400) return
      seen.add(value)
      if (/<p[\s>]/i.test(value)) stories.push(value)
    } else if (typeof value === 'object' && value !== null) {
      seen.add(value)
      for (const [key, member] of Object.entries(value)) {
        if (!next && NEXT.test(key) && isRecord(member)) {
          const address = member.url ?? member.href ?? member.path ?? member.link ?? member.slug
          next = typeof address === 'string' ? abs(address, url) : null
        }
        walk(member, depth + 1)
      }
    }
  }
  for (const script of scripts(html)) {
    if (script.length < SHORTEST_SCRIPT || !HOLDS_STORY.test(script)) continue
    for (const value of objectsIn(script)) walk(value, 0)
  }
  return { stories: stories.sort((a, b) => b.length - a.length), next: next as string | null }
}

export type PageData = ReturnType<typeof pageData>
