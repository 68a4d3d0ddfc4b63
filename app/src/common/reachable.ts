const REACHABLE =
  'a[href], button, input, select, textarea, summary, iframe, audio, video, [tabindex], [contenteditable]'

/** Of radio buttons that belong together, Tab reaches the chosen one. */
function isPassedOver(element: HTMLElement) {
  if (!(element instanceof HTMLInputElement) || element.type !== 'radio' || element.checked || !element.name)
    return false
  const group = (element.form ?? element.ownerDocument).querySelectorAll<HTMLInputElement>('input[type=radio]:checked')
  return [...group].some(({ name }) => name === element.name)
}

const isReached = (element: HTMLElement) =>
  element.tabIndex >= 0 &&
  !element.matches(':disabled') &&
  !element.closest('[inert]') &&
  element.checkVisibility({ visibilityProperty: true }) &&
  !isPassedOver(element)

/** What Tab reaches in there, in its order. */
export const reachable = (place: ParentNode) => [...place.querySelectorAll<HTMLElement>(REACHABLE)].filter(isReached)

/** For Tab in a dialog. Past its end a browser's own Tab leaves the page, and then no key reaches the dialog. */
export function goRound(dialog: HTMLElement, event: KeyboardEvent) {
  const { activeElement } = dialog.ownerDocument
  const all = reachable(dialog)
  const isInside = dialog.contains(activeElement) && (activeElement !== dialog || !event.shiftKey)
  const isOther = event.ctrlKey || event.altKey
  if (isOther || !all.length || (isInside && activeElement !== all.at(event.shiftKey ? 0 : -1))) return
  event.preventDefault()
  all.at(event.shiftKey ? -1 : 0)?.focus()
}
