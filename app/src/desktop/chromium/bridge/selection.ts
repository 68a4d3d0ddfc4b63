// What has the focus and what is selected in a document, for menus and the clipboard.

import type { ContextMenuInfo } from '../../page-types.ts'

const TEXT_INPUTS = new Set(['', 'text', 'search', 'url', 'tel', 'email', 'password', 'number'])

/**
 * Checkboxes, dates, files and the like are inputs without text to select or a caret to place, so
 * they don't count.
 */
export const isTextInput = (element: Element | null): element is HTMLInputElement | HTMLTextAreaElement =>
  element instanceof HTMLTextAreaElement || (element instanceof HTMLInputElement && TEXT_INPUTS.has(element.type))

export const isEditable = (element: Element | null) =>
  isTextInput(element)
    ? !element.readOnly && !element.disabled
    : element instanceof HTMLElement && element.isContentEditable

/**
 * `activeElement` stops at a shadow host, so this walks down through open shadow roots to the
 * element that really has the focus. A closed root can't be entered; its host is the answer.
 */
export function focused() {
  let element = document.activeElement
  while (element?.shadowRoot?.activeElement) element = element.shadowRoot.activeElement
  return element
}

/** Where this document stands in the page's window; only as far as frames of one origin tell. */
export function offset() {
  let x = 0
  let y = 0
  // The top window is its own parent, which ends the loop. A frame at (100, 50) inside one at (20,
  // 10) gives (120, 60).
  for (let view: Window = window; view !== view.parent; view = view.parent) {
    const frame = view.frameElement
    // A parent of another origin hides its frame element. The sum so far is then relative to that
    // outermost reachable frame, not to the page's window; `isPlaced` tells the two cases apart.
    if (!frame) break
    const box = frame.getBoundingClientRect()
    x += box.x
    y += box.y
  }
  return { x, y }
}

/** Whether `offset` can tell. */
export function isPlaced() {
  for (let view: Window = window; view !== view.parent; view = view.parent) if (!view.frameElement) return false
  return true
}

export function selectedText(element: Element | null) {
  if (!isTextInput(element)) return String(getSelection() ?? '')
  const { selectionStart, selectionEnd, value, type } = element
  // Passwords are withheld, so they reach neither the menu nor a copy report. Types such as
  // `email` and `number` have a null `selectionStart` and give an empty text as well.
  return type === 'password' || selectionStart === null ? '' : value.slice(selectionStart, selectionEnd ?? undefined)
}

export function selectedHtml(element: Element | null) {
  const selection = getSelection()
  // `getRangeAt` throws when there is no range, so `rangeCount` is checked first.
  if (isTextInput(element) || !selection?.rangeCount || selection.isCollapsed) return ''
  const holder = document.createElement('div')
  // A clone, so the page's own nodes stay where they are; the holder isn't attached to the
  // document.
  holder.append(selection.getRangeAt(0).cloneContents())
  return holder.innerHTML
}

export function menuInfo(event: MouseEvent): ContextMenuInfo {
  // Drops the document, the window and shadow roots, leaving `path[0]` as the innermost element
  // under the pointer.
  const path = event.composedPath().filter(entry => entry instanceof Element)
  const editable = isEditable(path[0] ?? null)
  // Text selected in a field isn't part of the document's selection, so a field is asked itself;
  // null asks for the document's selection.
  const selection = selectedText(isTextInput(path[0] ?? null) ? path[0] : null)
  // The nearest enclosing link, so a click on an image inside one still finds it; anchors without
  // an address are passed over.
  const link = path.find(entry => entry instanceof HTMLAnchorElement && entry.href) as HTMLAnchorElement | undefined
  const { x, y } = offset()
  return {
    x: Math.round(event.clientX + x),
    y: Math.round(event.clientY + y),
    // The engine keeps what it thinks of a word's spelling to itself.
    misspelt: '',
    suggestions: [],
    editable,
    canCut: editable && selection !== '',
    canCopy: selection !== '',
    canPaste: editable,
    selection,
    link: link?.href ?? '',
  }
}

/** A paste that the engine doesn't make by itself. */
export function pasteEvent({ text, html, picture }: { text: string; html: string; picture: Uint8Array | null }) {
  const clipboardData = new DataTransfer()
  if (text) clipboardData.setData('text/plain', text)
  if (html) clipboardData.setData('text/html', html)
  if (picture) clipboardData.items.add(new File([new Uint8Array(picture)], 'image.png', { type: 'image/png' }))
  // An event made by script inserts nothing by itself: the page's handlers have to take the data.
  // `composed` lets it leave a shadow tree.
  return new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true, composed: true })
}
