// A drawing ends minutes after it was asked for, in the middle of whatever is being typed. So nothing on this screen is
// built twice: each piece is made once and brought up to date in place, which leaves words, caret and undo alone.

export interface View<Shown = void> {
  element: HTMLElement
  update(shown: Shown): void
}

/** Answers a function that shows these items in `parent`, each in the view that its key had before. */
export function viewList<Item>(parent: HTMLElement, keyOf: (item: Item) => unknown, make: (item: Item) => View<Item>) {
  const views = new Map<unknown, View<Item>>()

  return (items: readonly Item[]) => {
    const keys = items.map(keyOf)
    for (const [key, { element }] of views) {
      if (keys.includes(key)) continue
      views.delete(key)
      element.remove()
    }
    items.forEach((item, at) => {
      const view = views.get(keys[at]) ?? make(item)
      views.set(keys[at], view)
      const there = parent.children.item(at)
      if (there !== view.element) parent.insertBefore(view.element, there)
      view.update(item)
    })
  }
}

/** Leaves the same words alone: a press that began on them still ends in a click, and a status is not read out again. */
export function setText(element: Element, text: string) {
  if (element.textContent !== text) element.textContent = text
}

export const setLabel = (button: HTMLElement, label: string) => setText(button.querySelector('span')!, label)

export const setIcon = (button: HTMLElement, mark: SVGElement) => button.querySelector('svg')!.replaceWith(mark)

const CONTROLS = 'button, input, textarea, select'

/** Runs `change`. When that moves, hides, disables or removes the focused control, the keyboard gets the nearest one. */
export function keepingFocus(root: HTMLElement, change: () => void) {
  const focused = document.activeElement
  if (!(focused instanceof HTMLElement) || !root.contains(focused)) return change()
  const before = [...root.querySelectorAll<HTMLElement>(CONTROLS)]
  // Never a bin, which asks nothing first: the next Enter would lose a picture.
  const earlier = before.slice(0, before.indexOf(focused)).filter(control => !control.matches('.art-bin'))
  change()
  const usable = (control: HTMLElement) => control.checkVisibility() && !control.matches(':disabled')
  const next = [focused, ...earlier.reverse()].find(usable)
  if (next !== document.activeElement) next?.focus({ preventScroll: true })
}
