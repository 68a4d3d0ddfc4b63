const REACHABLE =
  'a[href], button, input, select, textarea, summary, iframe, audio, video, [tabindex], [contenteditable]'

const isRadio = (element: HTMLElement): element is HTMLInputElement =>
  element instanceof HTMLInputElement && element.type === 'radio'

/** Of radio buttons that belong together, Tab reaches the chosen one, or the first where none is chosen. */
function isPassedOver(element: HTMLElement) {
  if (!isRadio(element) || element.checked || !element.name) return false
  const all = element.ownerDocument.querySelectorAll<HTMLInputElement>('input[type=radio]:enabled')
  const group = [...all].filter(({ name, form }) => name === element.name && form === element.form)
  return (group.find(({ checked }) => checked) ?? group[0]) !== element
}

/** Text that can be edited is reached too, though a browser says of it what it says of any other text. */
const hasStop = (element: HTMLElement) =>
  element.tabIndex >= 0 || (element.matches('[contenteditable]:not([tabindex])') && element.isContentEditable)

const isReached = (element: HTMLElement) =>
  hasStop(element) &&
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
