import { afterPage } from './after-page.ts'

/** With Ctrl they edit text, which the engine does only while nobody calls them off. */
const EDITS = /^(?:[acvxyz]|Arrow(?:Left|Right|Up|Down)|Home|End|Backspace|Delete|Insert|Enter)$/i
/** With Ctrl, in text that has a look. */
const STYLES = /^[biu]$/i

function isForBrowser(event: KeyboardEvent) {
  const { key, ctrlKey, altKey, metaKey } = event
  const [target] = event.composedPath()
  if (altKey || metaKey || /^F\d+$/.test(key)) return true
  if (!ctrlKey || EDITS.test(key)) return false
  return !(STYLES.test(key) && target instanceof HTMLElement && target.isContentEditable)
}

/**
 * What no page wanted, the hidden browser would take for a shortcut of its own: it would zoom the page away from under
 * the pointer, or open tabs that nobody sees.
 */
export function keepBrowserKeys() {
  afterPage('keydown', event => {
    if (isForBrowser(event)) event.preventDefault()
  })
}
