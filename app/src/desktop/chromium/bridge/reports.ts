/*
 * Listens to a document's events and sends what the surrounding window must show or act on.
 * `reportPage` sets everything up once per document: pointer shape and text cursor pass through
 * `changes`, which drops repeats, while copies and menus are sent as they happen. Copy, cut and
 * menu handlers go through `afterPage` because they depend on whether the page has cancelled the
 * event.
 */
import { afterPage } from './after-page.ts'
import type { Caret, FromWorld } from './messages.ts'
import { focused, isEditable, isTextInput, menuInfo, offset, selectedHtml, selectedText } from './selection.ts'
import { watchTitle } from './title.ts'

// What the window that shows a page has to know of it: title, pointer, text cursor, copied text, the menu's subject.

function caretNow(): Caret | null {
  const element = focused()
  if (!element || !isEditable(element)) return null
  const { x, y } = offset()
  if (!isTextInput(element)) {
    const selection = getSelection()
    // A range can have no rectangles, as in an empty editable element; the element's own box below
    // then serves instead.
    const box = selection?.rangeCount ? selection.getRangeAt(0).getClientRects()[0] : undefined
    if (box) return { x: box.x + x, y: box.y + y, height: box.height }
  }
  const box = element.getBoundingClientRect()
  // Capped for tall fields: a text area 200 pixels high reports a height of 40.
  return { x: box.x + x, y: box.y + y, height: Math.min(box.height, 40) }
}

function cursorAt(event: MouseEvent) {
  // The innermost target; `event.target` would be only the host when the pointer is inside an open
  // shadow tree.
  const target = event.composedPath()[0]
  if (!(target instanceof Element)) return 'default'
  const { cursor, userSelect } = getComputedStyle(target)
  if (cursor !== 'auto') return cursor
  if (isTextInput(target) || (target instanceof HTMLElement && target.isContentEditable)) return 'text'
  if (userSelect === 'none') return 'default'
  // The engine gives the nearest text position even when the pointer is beside the text. So the
  // whole text node's rectangles, at least one for each line, are checked: right of a short last
  // line the pointer stays `default`.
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

export function reportPage(send: (message: FromWorld) => void, isMain: boolean) {
  const changes = <Value>(tell: (value: Value) => void) => {
    // No JSON text is empty, so the first value is told even when it is null.
    let known = ''
    return (value: Value) => {
      const text = JSON.stringify(value)
      if (text === known) return
      known = text
      tell(value)
    }
  }
  const cursor = changes<string>(name => send({ kind: 'cursor', cursor: name }))
  const caret = changes<Caret | null>(place => send({ kind: 'caret', caret: place }))

  // Events that the page's scripts make up don't move the real pointer, so they are ignored.
  addEventListener('mousemove', event => event.isTrusted && cursor(cursorAt(event)), { capture: true, passive: true })

  let planned = false
  const place = () => {
    // A burst of events leads to one reading, made in a later task when the page's own handlers
    // have run and the selection has settled.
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

  const copied = (event: ClipboardEvent) => {
    const element = focused()
    const data = event.clipboardData
    // A page that cancels the event supplies the copied data itself; otherwise the engine copies
    // the selection, which is read here.
    const [text, html] = event.defaultPrevented
      ? [data?.getData('text/plain') ?? '', data?.getData('text/html') ?? '']
      : [selectedText(element), selectedHtml(element)]
    if (text || html) send({ kind: 'copy', text, html })
  }
  afterPage('copy', copied)
  afterPage('cut', copied)
  afterPage('contextmenu', event => {
    if (event.defaultPrevented) return
    // The engine's own menu would open where nobody sees it.
    event.preventDefault()
    send({ kind: 'menu', info: menuInfo(event) })
  })

  if (isMain) watchTitle(title => send({ kind: 'title', title }))
}
