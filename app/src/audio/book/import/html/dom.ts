// The same parser in one file: it loads several times faster.
import { DOMParser, Node as PageNode } from 'linkedom/worker'
import { limitTags, MOST_TAGS } from '../failures.ts'
import { mended, VOID } from './structure.ts'

// Every node would get a table of its listeners, which no page here has: a third of a large page's time and memory.
Object.setPrototypeOf(PageNode.prototype.constructor, class {})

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
  return parse.call(new DOMParser(), mended(markup), 'text/html', globals) as Document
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
