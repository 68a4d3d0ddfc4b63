// How the AI runs is set up in one place for every workspace: the site's own windows for it lead to the suite's AI page.

import { tell } from './host.ts'
import { find, findAll, isInside, swallow } from './kit.ts'

const GUIDE = '.xt-ob[data-xm-welcome]'
const GUIDE_CLOSES_IN = 400

let isClosing = false

function close(dialog: HTMLDialogElement) {
  try {
    dialog.close()
  } catch {
    dialog.removeAttribute('open')
  }
}

export function awayWithWelcome() {
  const guide = find(GUIDE)
  const dialog = document.querySelector<HTMLDialogElement>('dialog.xm-fm-ai[open]')
  if (isClosing || !(guide || dialog)) return
  tell('xm:go', 'ai')
  if (dialog) close(dialog)
  if (!guide) return
  isClosing = true
  setTimeout(() => {
    for (const left of findAll(GUIDE)) left.remove()
    isClosing = false
  }, GUIDE_CLOSES_IN)
  // The guide's own "not now": whatever waited on it carries on.
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }))
}

export function takeAiChips() {
  const pressed = (event: MouseEvent) => {
    if (!event.isTrusted || !isInside(event, '.xm-ai-btn, #ps-ai-mode')) return
    swallow(event)
    tell('xm:go', 'ai')
  }
  document.addEventListener('click', pressed, true)
}
