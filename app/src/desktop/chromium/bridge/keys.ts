import { afterPage } from './after-page.ts'
import { focused } from './selection.ts'

/**
 * The engine takes each of its pages for the one in front. So a page that the keys leave is told here, as any page is
 * when its window goes to the back: nothing in it has the focus until they return, which then is where it was.
 */
export function keepKeys() {
  let isHere = true
  /** The page did something of its own with it. */
  let isTabTaken = false
  let left: { element: HTMLElement; range: Range | null } | null = null

  const tell = (name: 'focus' | 'blur') => window.dispatchEvent(new FocusEvent(name))

  function leave() {
    const element = focused()
    const selection = getSelection()
    const range = selection?.rangeCount ? selection.getRangeAt(0).cloneRange() : null
    if (element instanceof HTMLElement && element !== document.body) {
      left = { element, range: element.isContentEditable ? range : null }
      element.blur()
    }
    tell('blur')
  }

  function comeBack() {
    tell('focus')
    const { element, range } = left ?? {}
    left = null
    // A press, or the page itself, has chosen another place meanwhile.
    if (!element?.isConnected || (document.activeElement ?? document.body) !== document.body) return
    element.focus({ preventScroll: true })
    if (!range) return
    getSelection()?.removeAllRanges()
    getSelection()?.addRange(range)
  }

  addEventListener('mousedown', event => event.isTrusted && (left = null), { capture: true, passive: true })
  afterPage('keydown', event => {
    isTabTaken = event.key === 'Tab' && event.defaultPrevented
  })

  return {
    isHere: () => isHere,
    /** Right after a press of Tab: it led out of the page. */
    isTabbedOut: () => window === window.top && !isTabTaken && [null, document.body].includes(focused() as HTMLElement),
    hear(on: boolean) {
      if (on === isHere) return
      isHere = on
      if (on) comeBack()
      else leave()
    },
  }
}
