// Brings a region up to date without drawing it anew. A recording sends news all the time, and what the person has
// under their hands must outlast it: the keyboard, a press, marked words, an open fold, the scroll place, and the button
// that a menu or window gives the keyboard back to.
//
// An element that stays keeps its listeners. So whatever a listener holds on to (a chapter's id, a job's) is the
// `data-key` of that element or of one around it, and everything else is read at the press. A button without a key
// stays only while it says the same.

import { add, type Child, h } from '../../../shell/kit/elements.ts'

const CONTROLS = 'button, summary, input, [tabindex]'

function identity(node: Node) {
  if (!(node instanceof Element)) return node.nodeName
  const words = node instanceof HTMLButtonElement && (node.getAttribute('aria-label') ?? node.textContent)
  return `${node.nodeName} ${node.getAttribute('data-key') ?? (words || node.classList[0])}`
}

function follow(old: Node, fresh: Node) {
  if (old.isEqualNode(fresh)) return
  if (!(old instanceof Element && fresh instanceof Element)) {
    old.nodeValue = fresh.nodeValue
    return
  }
  // A fold is open because the person opened it.
  for (const name of old.getAttributeNames())
    if (name !== 'open' && !fresh.hasAttribute(name)) old.removeAttribute(name)
  for (const { name, value } of fresh.attributes) if (old.getAttribute(name) !== value) old.setAttribute(name, value)
  followChildren(old, fresh)
}

function followChildren(old: Element, fresh: Element) {
  const spare = new Map<string, ChildNode[]>()
  for (const node of old.childNodes) spare.set(identity(node), [...(spare.get(identity(node)) ?? []), node])
  const wanted = [...fresh.childNodes].map(node => {
    const kept = spare.get(identity(node))?.shift()
    if (kept) follow(kept, node)
    return kept ?? node
  })
  for (const gone of [...spare.values()].flat()) gone.remove()
  let next = old.firstChild
  for (const node of wanted) {
    if (node === next) next = node.nextSibling
    else old.insertBefore(node, next)
  }
}

/** When the control with the keyboard goes, the one that now stands in its place takes it. */
export function inPlace(root: HTMLElement, children: Child) {
  const controls = () => [...root.querySelectorAll<HTMLElement>(CONTROLS)].filter(({ offsetParent }) => offsetParent)
  const focused = root.contains(document.activeElement) ? (document.activeElement as HTMLElement) : null
  const place = focused ? controls().indexOf(focused) : -1
  followChildren(root, add(h('div'), children))
  if (!focused || document.activeElement === focused) return
  const now = controls()
  const next = focused.isConnected ? focused : (now[place] ?? now.at(-1) ?? root.closest<HTMLElement>('[tabindex]'))
  next?.focus({ preventScroll: true })
}
