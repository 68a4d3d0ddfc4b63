import { MOST_TAGS, tooMuch } from '../failures.ts'
import { nextTag, type Tag } from './tags.ts'

/** Deeper than the pages people write; the time to read one grows with the square of its depth. */
const DEEPEST = 100
/** An attribute takes as much room as an element. */
const MOST_ATTRIBUTES = 2 * MOST_TAGS
const names = (list: string) => new Set(list.split(' '))
export const VOID = names('area base basefont br col embed frame hr img input link meta param source track wbr')
/** Elements whose end tag is often left out: the next of their kind ends them. */
const SELF_ENDING = names('p li dt dd tr td th option optgroup thead tbody tfoot rp rt')
const INLINE = names('a abbr b big cite code del em font i ins q s small span strike strong sub sup tt u')
/** What these hold is text, tags included. */
const RAW = names('script style textarea title')
const PAGE = names('html head body')
/** What stands before the first other element or word belongs to the head, whether its tags are there or not. */
const IN_HEAD = names('title meta link style script base noscript template')
const ENTITIES_IN_DOCTYPE = /^[^<]{0,100}(?:<\?[^<>]*>\s*)?<!doctype[^<>[]*\[[^\]]{0,10000}\]\s*>/i

/** A text whose stretches are replaced from front to back. */
function rewriting(text: string) {
  const kept: string[] = []
  let from = 0
  return {
    replace(start: number, end: number, by = '') {
      kept.push(text.slice(from, start), by)
      from = end
    },
    upTo: (end: number) => kept.join('') + text.slice(from, end),
  }
}

/** The elements that are open, the innermost last. */
function openElements() {
  const open: string[] = []
  const count = new Map<string, number>()
  const close = () => {
    const name = open.pop()!
    count.set(name, count.get(name)! - 1)
    return name
  }
  return {
    depth: () => open.length,
    isInnermost: (name: string) => open.at(-1) === name,
    close,
    /** With all that was left open inside it; an end without a beginning closes nothing. */
    closeNamed(name: string) {
      if (count.get(name)) while (close() !== name);
    },
    open(name: string) {
      open.push(name)
      count.set(name, (count.get(name) ?? 0) + 1)
    },
  }
}

/**
 * A page's markup as one head and one body, whichever of their tags it leaves out, repeats or ends too early, and nested
 * no deeper than any real page. Tags that would hide the rest of it are taken out, and a script cut short.
 */
export function mended(page: string) {
  const markup = page.replace(ENTITIES_IN_DOCTYPE, '')
  const last = markup.lastIndexOf('>')
  const text = rewriting(markup)
  const elements = openElements()
  /** Kinds whose text is never closed. */
  const unclosed = new Set<string>()
  let inBody = false
  let attributes = 0
  let at = 0

  const beginBody = (place: number) => {
    if (!inBody) text.replace(place, place, '</head><body>')
    inBody = true
  }
  const end = (to: number) => {
    if (!elements.depth() && /\S/.test(markup.slice(at, to))) beginBody(at)
    beginBody(to)
    return `<html><head>${text.upTo(to)}</body></html>`
  }

  /** Where the text that a raw element holds ends; -1 when nothing ends it. */
  const rawEnd = ({ name, end }: Tag) => {
    const close = new RegExp(`</${name}`, 'gi')
    close.lastIndex = end
    return close.exec(markup)?.index ?? -1
  }

  for (let tag = nextTag(markup, 0, last); tag; tag = nextTag(markup, at, last)) {
    const { name, isEnd, start } = tag
    if (!inBody && !elements.depth() && /\S/.test(markup.slice(at, start))) beginBody(at)
    at = tag.end
    if (name === '!') continue
    attributes += tag.attributes
    if (attributes > MOST_ATTRIBUTES) throw tooMuch()
    if (PAGE.has(name)) {
      if (name === 'body' && !isEnd) beginBody(start)
      text.replace(start, at)
      continue
    }
    if (!isEnd && !elements.depth() && !IN_HEAD.has(name)) beginBody(start)
    if (isEnd) {
      if (!VOID.has(name)) elements.closeNamed(name)
      continue
    }
    if (RAW.has(name) && !unclosed.has(name)) {
      const close = rawEnd(tag)
      if (close < 0 && (name === 'script' || name === 'style')) return end(start)
      if (close < 0) {
        unclosed.add(name)
        text.replace(start, at)
        continue
      }
      at = close
    } else if (!VOID.has(name)) {
      if (SELF_ENDING.has(name) && elements.isInnermost(name)) elements.close()
      const isTooDeep = elements.depth() >= DEEPEST
      if (unclosed.has(name) || (isTooDeep && INLINE.has(name))) {
        text.replace(start, at)
        continue
      }
      // A book whose paragraphs never end keeps them, side by side.
      if (isTooDeep) text.replace(start, start, `</${elements.close()}>`)
      elements.open(name)
    }
    if (tag.written) text.replace(start, tag.end, tag.written)
  }
  return end(markup.length)
}
