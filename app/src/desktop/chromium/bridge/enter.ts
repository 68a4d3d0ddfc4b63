const REACHABLE =
  'a[href], button, input, select, textarea, summary, iframe, audio, video, [tabindex], [contenteditable]'

/** Gives the focus to the first element that Tab reaches, or to the last one. */
export function enter(back: boolean) {
  const around = [...document.querySelectorAll('dialog:modal')].at(-1) ?? document
  const fits = (element: HTMLElement) =>
    element.tabIndex >= 0 &&
    !element.matches(':disabled') &&
    !element.closest('[inert]') &&
    element.checkVisibility({ visibilityProperty: true })
  const all = [...around.querySelectorAll<HTMLElement>(REACHABLE)]
  const found = back ? all.findLast(fits) : all.find(fits)
  found?.focus()
}
