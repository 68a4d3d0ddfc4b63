// Who has the keys. A view keeps its own place of focus while another view is typed in, and never takes the keys by
// moving it; a frame does neither by itself. The menu's shortcuts come before the page.

import { keepComposingKeys } from '../../../../common/pages/composing.ts'
import { reachable } from '../../../../common/pages/reachable.ts'
import { fits } from '../../../../common/pages/shortcuts.ts'
import { afterPage } from '../../bridge/after-page.ts'
import { enter } from '../../bridge/enter.ts'
import type { KeyPress } from '../messages.ts'
import type { Send } from './link.ts'
import { hearWindow, tellWindow } from './window.ts'

const pressOf = ({ key, code, ctrlKey, altKey, metaKey, shiftKey, repeat }: KeyboardEvent): KeyPress => ({
  key,
  code,
  ctrlKey,
  altKey,
  metaKey,
  shiftKey,
  repeat,
})

/** So long the menu may take to have the keys after F10. */
const TO_MENU_MS = 500

function followShortcuts() {
  let shortcuts: string[] = []
  let isAltDown = false
  /** What is typed until then is meant for the menu. */
  let menuOpens = 0
  addEventListener('blur', () => {
    menuOpens = 0
  })
  hearWindow(message => {
    if (message.type === 'shortcuts') shortcuts = message.shortcuts
  })

  function onKey(event: KeyboardEvent) {
    // Filling in a form by itself, a browser sends events without a key.
    if (!event.isTrusted || !event.key) return
    const isDown = event.type === 'keydown'
    const isForMenu = menuOpens > 0 && event.timeStamp - menuOpens < TO_MENU_MS
    const isMenus = isForMenu || (isDown && shortcuts.some(shortcut => fits(shortcut, event)))
    if (isDown && isMenus && fits('F10', event)) menuOpens = event.timeStamp
    // It closes the menu, and what is typed next is the page's again.
    else if (isForMenu && event.key === 'Escape') menuOpens = 0
    // The menu bar shows for Alt alone, so it has to hear of a key that joins it. What is typed stays here.
    if (isMenus || isAltDown || event.key === 'Alt')
      tellWindow({ type: isDown ? 'keydown' : 'keyup', press: pressOf(event) })
    isAltDown = event.altKey
    if (isMenus || event.key === 'Alt') event.preventDefault()
    if (isMenus) event.stopImmediatePropagation()
  }
  addEventListener('keydown', onKey, true)
  addEventListener('keyup', onKey, true)
}

/** Held a little too long, Enter would also press what takes the button's place, such as the answer to a question. */
function pressOnce() {
  const isAgain = ({ repeat, key, target }: KeyboardEvent) =>
    repeat && key === 'Enter' && target instanceof Element && target.matches('button, a, summary')
  addEventListener('keydown', event => isAgain(event) && event.preventDefault(), true)
}

/** Who comes from Word saves and opens by them. A browser would save its own page, or show a file in the suite's place. */
const OF_FILES = ['Ctrl+S', 'Cmd+S', 'Ctrl+O', 'Cmd+O']

export function followKeys(send: Send) {
  const { focus } = HTMLElement.prototype
  let hasKeys = false
  /** They are back, as from a menu that has closed, and the window's word of it is still to come. */
  let isBack = false
  /** Where the keys go when they come back, and how the page asked for that. */
  let place: { element: HTMLElement; options?: FocusOptions } | null = null

  HTMLElement.prototype.focus = function (options) {
    if (!hasKeys) {
      place = { element: this, options }
      return
    }
    const isHere = document.hasFocus()
    focus.call(this, options)
    if (!isHere) sayTaken()
  }

  const sayTaken = () => document.hasFocus() && tellWindow({ type: 'took' })

  function goTo(wanted: typeof place) {
    if (!wanted) return
    const { element, options } = wanted
    // Focused by a press, it shows no ring, and a browser gives it none by focusing it again.
    if (options?.focusVisible && element === document.activeElement && !element.matches(':focus-visible'))
      element.blur()
    if (element !== document.activeElement) focus.call(element, options)
  }

  function take() {
    const wanted = place
    hasKeys = true
    isBack = false
    if (!document.hasFocus()) {
      window.focus()
      sayTaken()
    }
    goTo(wanted)
  }

  /** What gets the focus then has to show it: a part of the page that only holds controls passes it on to the first. */
  function comeByKey() {
    const before = place?.element.isConnected ? place.element : null
    const element = before && before.tabIndex >= 0 ? before : (reachable(before ?? document)[0] ?? before)
    if (element) place = { element, options: { preventScroll: true, focusVisible: true } }
  }

  // Browsers leave it alone in a frame.
  addEventListener('load', () => place ?? document.querySelector<HTMLElement>('[autofocus]')?.focus())

  addEventListener('focusin', ({ target }) => {
    if (target instanceof HTMLElement) place = { element: target, options: { preventScroll: true } }
  })
  let look: ReturnType<typeof setTimeout> | undefined
  addEventListener('focusout', () => {
    clearTimeout(look)
    look = setTimeout(() => {
      if (document.hasFocus() && document.activeElement === document.body) place = null
    })
  })

  addEventListener('focus', event => {
    if (!event.isTrusted) return
    tellWindow({ type: 'focus' })
    if (!hasKeys) tellWindow({ type: 'entered' })
    else isBack = true
    hasKeys = true
  })
  addEventListener('blur', () => {
    // The page keeps its place, even if the keys are back from a menu before it comes to look.
    clearTimeout(look)
    tellWindow({ type: 'blur' })
  })
  addEventListener(
    'keydown',
    ({ repeat }) => {
      // Held since the menu was open, Enter would press the button that gets the focus.
      if (repeat) return
      if (isBack && document.activeElement === document.body) goTo(place)
      isBack = false
    },
    true,
  )
  addEventListener(
    'pointerdown',
    ({ isTrusted, clientX, clientY }) => {
      if (!isTrusted) return
      // The press says where the keys go now.
      if (!document.hasFocus()) place = null
      if (!hasKeys) send({ kind: 'focus', at: Date.now() })
      hasKeys = true
      // A page that keeps a press from moving its focus still gets the keys.
      if (!document.hasFocus()) window.focus()
      tellWindow({ type: 'press', x: clientX, y: clientY })
    },
    true,
  )
  addEventListener(
    'click',
    ({ isTrusted, detail, target }) => {
      // Enter in a field presses the button of its form, which has not the focus.
      if (isTrusted && detail === 0 && target === document.activeElement) tellWindow({ type: 'keyed' })
    },
    true,
  )
  // The side buttons would take the browser away from the window.
  addEventListener('mouseup', event => event.button > 2 && event.preventDefault())

  hearWindow(message => {
    if (message.type === 'enter') return enter(message.back)
    if (message.type === 'by-key') return comeByKey()
    if (message.type !== 'keys') return
    if (message.on) take()
    else hasKeys = false
    if (message.typed) document.execCommand('insertText', false, message.typed)
  })
  afterPage('keydown', event => {
    if (OF_FILES.some(shortcut => fits(shortcut, event))) event.preventDefault()
  })
  keepComposingKeys()
  followShortcuts()
  pressOnce()
  return { take }
}
