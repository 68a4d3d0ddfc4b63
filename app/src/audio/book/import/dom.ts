// The same parser in one file: it loads several times faster.
import { DOMParser, Node as PageNode } from 'linkedom/worker'
import { limitTags, MOST_TAGS, tooMuch } from './failures.ts'

// Every node would get a table of its listeners, which no page here has: a third of a large page's time and memory.
Object.setPrototypeOf(PageNode.prototype.constructor, class {})

/** Deeper than the pages people write; the time to read one grows with the square of its depth. */
const DEEPEST = 100
/** An attribute takes as much room as an element. */
const MOST_ATTRIBUTES = 2 * MOST_TAGS
const ATTRIBUTE = /\s[^\s=]+(?:="[^"]*"|='[^']*')?/g
const VOID = new Set('area base basefont br col embed frame hr img input link meta param source track wbr'.split(' '))
/** Elements whose end tag is often left out: the next of their kind ends them. */
const SELF_ENDING = new Set('p li dt dd tr td th option optgroup thead tbody tfoot rp rt'.split(' '))
const INLINE = new Set('a abbr b big cite code del em font i ins q s small span strike strong sub sup tt u'.split(' '))
/** What these hold is text, tags included. */
const RAW = new Set(['script', 'style', 'textarea', 'title'])

/** What stands before the first other element or word belongs to the head, whether its tags are there or not. */
const IN_HEAD = new Set('title meta link style script base noscript template'.split(' '))
const ENTITIES_IN_DOCTYPE = /^[^<]{0,100}(?:<\?[^<>]*>\s*)?<!doctype[^<>[]*\[[^\]]{0,10000}\]\s*>/i

/**
 * The markup as one head and one body, whichever of their tags it leaves out, repeats or ends too early, and nested no
 * deeper than any real page. Tags that would hide the rest of it are taken out, and a script cut short.
 */
function tidy(page: string) {
  const markup = page.replace(ENTITIES_IN_DOCTYPE, '')
  const open: string[] = []
  const count = new Map<string, number>()
  const pop = () => {
    const name = open.pop()!
    count.set(name, count.get(name)! - 1)
    return name
  }
  const after = (pattern: RegExp, from: number) => {
    pattern.lastIndex = from
    return pattern.exec(text)?.index ?? text.length
  }
  const unclosed = new Set<string>()
  const kept: string[] = []
  let from = 0
  const drop = (start: number, end: number) => {
    kept.push(markup.slice(from, start))
    from = end
  }
  let inBody = false
  const beginBody = (at: number) => {
    if (inBody) return
    inBody = true
    drop(at, at)
    kept.push('</head><body>')
  }
  /** Words between two tags begin the body. */
  const pass = (start: number, end: number) => {
    if (!inBody && !open.length && /\S/.test(markup.slice(start, end).replace(/<[!?][^<>]*>/g, ''))) beginBody(start)
  }
  // Up to the last tag's end: without one ahead, each sign that opens a tag would be followed to the end.
  const text = markup.slice(0, markup.lastIndexOf('>') + 1)
  const tag = /<(?:!--|(\/?)([a-z][^\s/>]*)[^>]*>)/gi
  let passed = 0
  let attributes = 0
  let to = markup.length
  for (let found = tag.exec(text); found; found = tag.exec(text)) {
    const [, end, cased] = found
    pass(passed, found.index)
    passed = tag.lastIndex
    if (cased === undefined) {
      tag.lastIndex = passed = Math.min(after(/-->/g, passed) + 3, text.length)
      continue
    }
    ATTRIBUTE.lastIndex = 0
    while (ATTRIBUTE.test(found[0])) if (++attributes > MOST_ATTRIBUTES) throw tooMuch()
    const name = cased.toLowerCase()
    if (name === 'html' || name === 'head' || name === 'body') {
      if (name === 'body' && !end) beginBody(found.index)
      drop(found.index, passed)
      continue
    }
    if (!end && !open.length && !IN_HEAD.has(name)) beginBody(found.index)
    if (VOID.has(name)) continue
    if (end) {
      if (count.get(name)) while (pop() !== name);
    } else if (RAW.has(name) && !unclosed.has(name)) {
      const close = after(new RegExp(`</${name}`, 'gi'), passed)
      if (close === text.length) {
        if (name === 'script' || name === 'style') {
          to = found.index
          break
        }
        unclosed.add(name)
        drop(found.index, passed)
      } else tag.lastIndex = passed = close
    } else {
      if (SELF_ENDING.has(name) && open.at(-1) === name) pop()
      const isTooDeep = open.length >= DEEPEST
      if (unclosed.has(name) || (isTooDeep && INLINE.has(name))) {
        drop(found.index, passed)
        continue
      }
      if (isTooDeep) {
        // A book whose paragraphs never end keeps them, side by side.
        drop(found.index, found.index)
        kept.push(`</${pop()}>`)
      }
      open.push(name)
      count.set(name, (count.get(name) ?? 0) + 1)
    }
  }
  pass(passed, to)
  beginBody(to)
  return `<html><head>${kept.join('')}${markup.slice(from, to)}</body></html>`
}

/**
 * An HTML page as a document with a head and a body, whatever its markup. With `address`, the document's own address
 * is set, so that relative links resolve. A table keeps its rows as written: no `tbody` is added. Throws only
 * for a page with more tags or attributes than any book has.
 */
export function parsePage(markup: string, address?: string): Document {
  limitTags([markup], MOST_TAGS)
  // The parser takes a third argument, which its types leave out: the globals of the page's window.
  const parse = DOMParser.prototype.parseFromString as (markup: string, type: 'text/html', globals?: object) => unknown
  const globals = address && URL.canParse(address) ? { location: new URL(address) } : undefined
  return parse.call(new DOMParser(), tidy(markup), 'text/html', globals) as Document
}

/** XML pages may close any element in its start tag, which HTML reads as left open: `<title/>` would hide the page. */
export const openTags = (xhtml: string) =>
  xhtml.replace(/<([a-z][^\s/<>]*)([^<>]*)\/>/gi, (tag, name: string, rest: string) =>
    VOID.has(name.toLowerCase()) ? tag : `<${name}${rest}></${name}>`,
  )

/** The elements that match; none for an empty selector or one that the parser refuses. */
export function selectAll(root: ParentNode, selector: string): Element[] {
  if (!selector) return []
  try {
    return [...root.querySelectorAll(selector)]
  } catch {
    return []
  }
}

/** The first match, or nothing, also for a selector that the parser refuses. */
export function selectFirst(root: ParentNode, selector: string): Element | null {
  if (!selector) return null
  try {
    return root.querySelector(selector)
  } catch {
    return null
  }
}
