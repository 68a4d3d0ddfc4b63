// Whoever writes with an input method presses Enter to take a word and Escape to drop it.

/** The page hears nothing of the keys that an input method uses. To be called before anything listens to keys. */
export function keepComposingKeys() {
  const keep = (event: KeyboardEvent) => {
    // Some browsers end the composing before its last key, which then only has this number.
    if (event.isComposing || event.keyCode === 229) event.stopImmediatePropagation()
  }
  addEventListener('keydown', keep, true)
  addEventListener('keyup', keep, true)
}
