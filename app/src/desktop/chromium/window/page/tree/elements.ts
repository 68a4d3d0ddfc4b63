// The elements that stand for a page's own, unseen over its picture. What the page says becomes text and the values of
// known attributes, nothing else.

import type { TreeNode } from '../../../bridge/tree/types.ts'
import { h } from '../dom.ts'

export type Box = HTMLInputElement | HTMLTextAreaElement

export const isBox = (element: EventTarget | null | undefined): element is Box =>
  element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement

const STATE = /^(?:aria-[a-z]+|lang|dir)$/

/** Roles that the element itself has already. */
const BY_ITSELF = ['textbox', 'combobox']

export function elementOf({ field }: TreeNode): HTMLElement {
  // A browser has nothing to offer here: the page has its own ways.
  const quiet = { autocomplete: 'off', spellcheck: false } as const
  switch (field?.kind) {
    case 'line':
      return h('input', quiet)
    case 'lines':
      return h('textarea', quiet)
    case 'secret':
      // "off" alone doesn't keep a browser from filling in what it saved for this window's address.
      return h('input', { ...quiet, type: 'password', autocomplete: 'new-password' })
    case 'choice':
      return h('select')
    default:
      return h('div')
  }
}

/** Sets only what is different: a screen reader hears of each change. */
function set(element: HTMLElement, name: string, value: string | null) {
  if (value === null) element.removeAttribute(name)
  else if (element.getAttribute(name) !== value) element.setAttribute(name, value)
}

/** @param ids stands before a node's number in its element's id */
export function describe(element: HTMLElement, node: TreeNode, ids: string) {
  const { role, name, place, takesKeys, field } = node
  const states: TreeNode['states'] = name ? { ...node.states, 'aria-label': name } : node.states
  for (const { name: old } of [...element.attributes]) if (STATE.test(old) && !(old in states)) set(element, old, null)
  for (const [state, value] of Object.entries(states))
    if (STATE.test(state)) set(element, state, state === 'aria-activedescendant' ? ids + value : value)
  element.id = ids + node.id
  set(element, 'role', !role || (field && BY_ITSELF.includes(role)) ? null : role)
  set(element, 'tabindex', takesKeys || field ? '-1' : null)
  const [left, top, width, height] = place
  Object.assign(element.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` })
  if (field && 'look' in field) Object.assign(element.style, field.look)
  if (isBox(element)) element.readOnly = states['aria-readonly'] === 'true'
  if (field?.kind === 'choice' && element instanceof HTMLSelectElement) {
    const options = Array.from(element.options, option => option.text)
    if (options.join('\n') !== field.options.join('\n'))
      element.replaceChildren(...field.options.map(text => new Option(text)))
    if (element.selectedIndex !== field.chosen) element.selectedIndex = field.chosen
  }
}

function without(node: ChildNode) {
  const next = node.nextSibling
  node.remove()
  return next
}

/**
 * Lays an element's parts into it in their order. What is gone goes first, so that the others stay where they are: one
 * that is moved loses the focus, and what an input method has begun in it.
 */
export function fill(element: HTMLElement, parts: (string | HTMLElement)[]) {
  const kept = new Set<unknown>(parts)
  let at = element.firstChild
  for (const part of parts) {
    while (at && !kept.has(at) && !(typeof part === 'string' && at instanceof Text)) at = without(at)
    if (typeof part !== 'string') {
      if (at === part) at = at.nextSibling
      else element.insertBefore(part, at)
    } else if (at instanceof Text) {
      if (at.data !== part) at.data = part
      at = at.nextSibling
    } else element.insertBefore(new Text(part), at)
  }
  while (at) at = without(at)
}
