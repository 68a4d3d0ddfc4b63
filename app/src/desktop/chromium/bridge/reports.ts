import type { ContextMenuInfo } from '../../page-types.ts'
import { watchDragAreas } from './drag-areas.ts'
import type { Caret, DragArea, FromWorld } from './messages.ts'

// What the window that shows a page has to know of it: title, pointer, text cursor, copied text, the menu's subject.

const TEXT_INPUTS = new Set(['', 'text', 'search', 'url', 'tel', 'email', 'password', 'number'])

const isTextInput = (element: Element | null): element is HTMLInputElement | HTMLTextAreaElement =>
  element instanceof HTMLTextAreaElement || (element instanceof HTMLInputElement && TEXT_INPUTS.has(element.type))

const isEditable = (element: Element | null) =>
  isTextInput(element)
    ? !element.readOnly && !element.disabled
    : element instanceof HTMLElement && element.isContentEditable

function focused() {
  let element = document.activeElement
  while (element?.shadowRoot?.activeElement) element = element.shadowRoot.activeElement
  return element
}

/** Where this document stands in the page's window; only as far as frames of one origin tell. */
function offset() {
  let x = 0
  let y = 0
  for (let view: Window = window; view !== view.parent; view = view.parent) {
    const frame = view.frameElement
    if (!frame) break
    const box = frame.getBoundingClientRect()
    x += box.x
    y += box.y
  }
  return { x, y }
}

function caretNow(): Caret | null {
  const element = focused()
  if (!element || !isEditable(element)) return null
  const { x, y } = offset()
  if (!isTextInput(element)) {
    const selection = getSelection()
    const box = selection?.rangeCount ? selection.getRangeAt(0).getClientRects()[0] : undefined
    if (box) return { x: box.x + x, y: box.y + y, height: box.height }
  }
  const box = element.getBoundingClientRect()
  return { x: box.x + x, y: box.y + y, height: Math.min(box.height, 40) }
}

function cursorAt(event: MouseEvent) {
  const target = event.composedPath()[0]
  if (!(target instanceof Element)) return 'default'
  const { cursor, userSelect } = getComputedStyle(target)
  if (cursor !== 'auto') return cursor
  if (isTextInput(target) || (target instanceof HTMLElement && target.isContentEditable)) return 'text'
  if (userSelect === 'none') return 'default'
  const range = document.caretRangeFromPoint?.(event.clientX, event.clientY)
  if (range?.startContainer.nodeType !== Node.TEXT_NODE) return 'default'
  range.selectNodeContents(range.startContainer)
  const inside = [...range.getClientRects()].some(
    box =>
      event.clientX >= box.left &&
      event.clientX <= box.right &&
      event.clientY >= box.top &&
      event.clientY <= box.bottom,
  )
  return inside ? 'text' : 'default'
}

function selectedText(element: Element | null) {
  if (!isTextInput(element)) return String(getSelection() ?? '')
  const { selectionStart, selectionEnd, value, type } = element
  return type === 'password' || selectionStart === null ? '' : value.slice(selectionStart, selectionEnd ?? undefined)
}

function selectedHtml(element: Element | null) {
  const selection = getSelection()
  if (isTextInput(element) || !selection?.rangeCount || selection.isCollapsed) return ''
  const holder = document.createElement('div')
  holder.append(selection.getRangeAt(0).cloneContents())
  return holder.innerHTML
}

function menuInfo(event: MouseEvent): ContextMenuInfo {
  const path = event.composedPath().filter(entry => entry instanceof Element)
  const editable = isEditable(path[0] ?? null)
  const selection = selectedText(isTextInput(path[0] ?? null) ? path[0] : null)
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

export function reportPage(send: (message: FromWorld) => void, isMain: boolean) {
  const changes = <Value>(tell: (value: Value) => void, first = '') => {
    let known = first
    return (value: Value) => {
      const text = JSON.stringify(value)
      if (text === known) return
      known = text
      tell(value)
    }
  }
  const cursor = changes<string>(name => send({ kind: 'cursor', cursor: name }))
  const caret = changes<Caret | null>(place => send({ kind: 'caret', caret: place }))
  const title = changes<string>(text => send({ kind: 'title', title: text }))

  addEventListener('mousemove', event => cursor(cursorAt(event)), { capture: true, passive: true })

  let planned = false
  const place = () => {
    if (planned) return
    planned = true
    setTimeout(() => {
      planned = false
      caret(caretNow())
    })
  }
  for (const name of ['focusin', 'focusout', 'input', 'keyup', 'mouseup', 'scroll'])
    addEventListener(name, place, { capture: true, passive: true })
  document.addEventListener('selectionchange', place)

  // The last listener of all, so that it sees what the page made of the event.
  const after = <Name extends 'copy' | 'cut' | 'contextmenu'>(name: Name, run: (event: WindowEventMap[Name]) => void) =>
    addEventListener(name, () => addEventListener(name, run, { once: true }), { capture: true })
  const copied = (event: ClipboardEvent) => {
    const element = focused()
    const data = event.clipboardData
    const [text, html] = event.defaultPrevented
      ? [data?.getData('text/plain') ?? '', data?.getData('text/html') ?? '']
      : [selectedText(element), selectedHtml(element)]
    if (text || html) send({ kind: 'copy', text, html })
  }
  after('copy', copied)
  after('cut', copied)
  after('contextmenu', event => {
    if (event.defaultPrevented) return
    // The engine's own menu would open where nobody sees it.
    event.preventDefault()
    send({ kind: 'menu', info: menuInfo(event) })
  })

  if (!isMain) return
  watchDragAreas(changes<DragArea[]>(areas => send({ kind: 'areas', areas }), '[]'))
  const watchTitle = () => {
    title(document.title)
    new MutationObserver(() => title(document.title)).observe(document.head ?? document.documentElement, {
      childList: true,
      subtree: true,
      characterData: true,
    })
  }
  if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', watchTitle, { once: true })
  else watchTitle()
}
