import { DOMParser } from 'linkedom/worker'
import { limitTags } from '../failures.ts'

/** Many times what the longest book's lists have; nested in one another, more would take minutes. */
const MOST_ELEMENTS = 100_000

/** An XML document, read as far as it can be: what is no XML has no elements. */
export function parseXml(source: string): Node {
  limitTags([source], 2 * MOST_ELEMENTS)
  return new DOMParser().parseFromString(source, 'text/xml') as unknown as Node
}

/** What is under a node, in the order of the document. Books nest as deep as they like, so nothing calls itself. */
function* nodesUnder(root: Node) {
  // A document's type has no neighbours.
  let node: Node | null = root.nodeType === 9 ? (root as Document).documentElement : root.firstChild
  while (node) {
    yield node
    let next: Node | null = node
    if (node.firstChild) next = node.firstChild
    else {
      while (next && next !== root && !next.nextSibling) next = next.parentNode
      next = next === root ? null : (next?.nextSibling ?? null)
    }
    node = next
  }
}

const TEXTS = new Set([3, 4])

function* named(root: Node, name: string) {
  const wanted = name.toLowerCase()
  for (const node of nodesUnder(root))
    if (node.nodeType === 1 && node.nodeName.toLowerCase().split(':').at(-1) === wanted) yield node as Element
}

/** The elements of a name under a node, whatever prefix or case they are written in. */
export const elementsOf = (root: Node, name: string) => [...named(root, name)]
export const firstOf = (root: Node, name: string): Element | undefined => named(root, name).next().value ?? undefined

/** An attribute by its name in any case; '' when there is none. */
export const attributeOf = (element: Element, name: string) =>
  [...element.attributes].find(attribute => attribute.name.toLowerCase() === name)?.value ?? ''

/** An element's words; a line break in them is a space. */
export function textOf(element: Node | undefined) {
  let text = ''
  if (element)
    for (const node of nodesUnder(element)) {
      if (TEXTS.has(node.nodeType)) text += node.nodeValue ?? ''
      else if (node.nodeName.toLowerCase() === 'br') text += ' '
    }
  return text
}
