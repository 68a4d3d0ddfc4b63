import type { ToWorld } from './messages.ts'
import { focused, pasteEvent } from './selection.ts'

type Paste = Extract<ToWorld, { kind: 'paste' }>

/** How many frames lie around this document when the keys are in it or below it, else -1. */
export function depthOfKeys() {
  if (!document.hasFocus()) return -1
  let depth = 0
  for (let view: Window = window; view !== view.parent; view = view.parent) depth++
  return depth
}

/**
 * Text is laid on the engine's own clipboard, so that the page then gets a paste like any other. That takes a copy event,
 * which this world hears first and keeps to itself. Pictures can't be laid there: the page gets an event with the file.
 */
export function takePastes() {
  let laying: Paste | null = null

  function onCopy(event: Event) {
    if (!laying) return
    event.preventDefault()
    event.stopImmediatePropagation()
    const data = event instanceof ClipboardEvent && event.type === 'copy' ? event.clipboardData : null
    data?.setData('text/plain', laying.text)
    if (laying.html) data?.setData('text/html', laying.html)
  }
  addEventListener('beforecopy', onCopy, true)
  addEventListener('copy', onCopy, true)

  return (paste: Paste) => {
    if (paste.picture && !paste.text) return void (focused() ?? document.body).dispatchEvent(pasteEvent(paste))
    // Writing a document anew takes its listeners away; adding one that is there changes nothing.
    addEventListener('copy', onCopy, true)
    laying = paste
    document.execCommand('copy')
    laying = null
  }
}
