// What an element is called, by the rules that browsers follow: its own label first, then what labels it on the page,
// then what it holds, and at last its tooltip.

import { NAMED_BY_PARTS } from './roles.ts'

const tidy = (text: string) => text.replace(/\s+/g, ' ').trim()

/** Words that can't be seen are none. */
export const isSilent = (element: Element) =>
  element.getAttribute('aria-hidden') === 'true' || !element.checkVisibility({ visibilityProperty: true })

const titleIn = (drawing: SVGElement) => drawing.querySelector(':scope > title')?.textContent ?? ''

/** Of a text that labels something; `without` is the thing itself, which often stands in its label. */
function wordsIn(node: Node, without: Element | null = null): string {
  if (node instanceof Text) return node.data
  if (!(node instanceof Element) || node === without || isSilent(node)) return ''
  if (/^(?:SCRIPT|STYLE|TEMPLATE|NOSCRIPT)$/.test(node.tagName)) return ''
  const label = node.getAttribute('aria-label')
  if (label?.trim()) return ` ${label} `
  if (node instanceof HTMLImageElement) return ` ${node.alt} `
  if (node instanceof SVGElement) return titleIn(node)
  if (node instanceof HTMLInputElement || node instanceof HTMLTextAreaElement)
    return node.type === 'password' ? '' : ` ${node.value} `
  if (node instanceof HTMLSelectElement) return ` ${node.selectedOptions[0]?.label ?? ''} `
  const words = Array.from((node.shadowRoot ?? node).childNodes, child => wordsIn(child, without)).join('')
  return getComputedStyle(node).display.startsWith('inline') ? words : ` ${words} `
}

const named = (element: Element, ids: string | null) => {
  const root = element.getRootNode() as Document | ShadowRoot
  const texts = (ids ?? '').split(/\s+/).flatMap(id => {
    const found = id && root.getElementById(id)
    // Hidden words may well name something.
    return found ? [isSilent(found) ? (found.textContent ?? '') : wordsIn(found)] : []
  })
  return tidy(texts.join(' '))
}

const legend = (element: Element, selector: string) => {
  const found = element.querySelector(`:scope > ${selector}`)
  return found ? wordsIn(found) : ''
}

function given(element: Element) {
  if (element instanceof HTMLImageElement) return element.alt
  if (element instanceof HTMLInputElement) {
    if (element.type === 'submit') return element.value || 'Submit'
    if (element.type === 'reset') return element.value || 'Reset'
    if (element.type === 'button') return element.value
    if (element.type === 'image') return element.alt
  }
  if (element instanceof HTMLOptGroupElement) return element.label
  if (element instanceof HTMLOptionElement) return element.label
  if (element instanceof HTMLFieldSetElement) return legend(element, 'legend')
  if (element instanceof HTMLTableElement) return legend(element, 'caption')
  if (element instanceof SVGElement) return titleIn(element)
  return ''
}

const labels = (element: Element) => {
  const all = 'labels' in element ? (element.labels as NodeListOf<HTMLLabelElement> | null) : null
  return Array.from(all ?? [], label => wordsIn(label, element)).join(' ')
}

/** What it is called by something other than what it holds. */
export const labelOf = (element: Element) =>
  named(element, element.getAttribute('aria-labelledby')) ||
  tidy(element.getAttribute('aria-label') ?? '') ||
  tidy(labels(element)) ||
  tidy(given(element))

const hint = (element: Element) =>
  tidy(element.getAttribute('title') ?? '') || tidy(element.getAttribute('placeholder') ?? '')

const wordsOf = (element: Element) =>
  tidy(Array.from((element.shadowRoot ?? element).childNodes, child => wordsIn(child)).join(''))

/** `isSaid`: by what it holds. */
export function nameOf(element: Element, role: string) {
  const label = labelOf(element)
  const words = !label && NAMED_BY_PARTS.has(role) ? wordsOf(element) : ''
  return { name: label || words || hint(element), isSaid: words !== '' }
}

/** More about it than its name. */
export function hintOf(element: Element, name: string) {
  const said = named(element, element.getAttribute('aria-describedby')) || element.getAttribute('aria-description')
  const text = said || hint(element)
  return text === name ? '' : text
}
