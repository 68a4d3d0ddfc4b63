// The Edit menu and the menu of a right-click, for a page in a frame.

import { afterPage } from '../../bridge/after-page.ts'
import { focused, isEditable, menuInfo, pasteEvent, selectedHtml, selectedText } from '../../bridge/selection.ts'
import type { Edit, ToOwn } from '../messages.ts'
import type { Send } from './link.ts'
import { tellWindow } from './window.ts'

export function edit(command: Edit, send: Send) {
  if (command !== 'cut' && command !== 'copy') return void document.execCommand(command)
  // The press was on the window's menu, so only the window may write to the clipboard.
  const element = focused()
  const text = selectedText(element)
  if (!text) return
  send({ kind: 'copy', text, html: selectedHtml(element) })
  if (command === 'cut' && isEditable(element)) document.execCommand('delete')
}

export function paste(clip: Extract<ToOwn, { kind: 'paste' }>) {
  const isLeftToUs = (focused() ?? document.body).dispatchEvent(pasteEvent(clip))
  if (isLeftToUs && clip.text) document.execCommand('insertText', false, clip.text)
}

export function followMenus(send: Send, spellcheck: boolean) {
  afterPage('contextmenu', event => {
    if (event.defaultPrevented) return
    const info = menuInfo(event)
    // Only the browser's own menu knows the dictionary's suggestions; it has Cut, Copy and Paste too.
    if (spellcheck && info.editable && event.target instanceof HTMLElement && event.target.spellcheck) return
    event.preventDefault()
    tellWindow({ type: 'press', x: event.clientX, y: event.clientY })
    send({ kind: 'menu', info })
  })
}
