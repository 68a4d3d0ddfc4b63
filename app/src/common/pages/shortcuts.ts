// Shortcuts on every keyboard: layouts that write no Latin letter are read by the place of the key.

type Press = Pick<KeyboardEvent, 'key' | 'code'>

/** What a key is called in a shortcut, in small letters: "s", "enter", "/". */
export function keyOf({ key, code }: Press) {
  const written = key.toLowerCase()
  // Also for what a Mac writes while Option is held.
  return (written > '~' && /^Key([A-Z])$/.exec(code)?.[1].toLowerCase()) || written
}

/** Whether a key press is "Ctrl+Shift+S". Figures go by their place, as some layouts write them only with Shift. */
export function fits(
  shortcut: string,
  press: Press & Pick<KeyboardEvent, 'ctrlKey' | 'altKey' | 'metaKey' | 'shiftKey'>,
) {
  const parts = shortcut.split(/\+(?=.)/)
  const key = (parts.pop() ?? '').toLowerCase()
  if (!key) return false
  const has = (...names: string[]) => parts.some(part => names.includes(part.toLowerCase()))
  const held =
    press.ctrlKey === has('ctrl', 'control') && press.altKey === has('alt') && press.metaKey === has('cmd', 'super')
  if (!held) return false
  const pressed = press.key.toLowerCase()
  const isSame = keyOf(press) === (key === 'plus' ? '+' : key) || pressed === key || press.code === `Digit${key}`
  // Some layouts need Shift for signs such as "+".
  return isSame && (press.shiftKey === has('shift') || /^[^\p{L}\d]$/u.test(pressed))
}
