import { type Child, setDirection } from '../../../shell/kit/elements.ts'
import { redraw } from '../../../shell/kit/redraw.ts'

/**
 * A region that is drawn again only when its facts, which are plain data, have changed. A recording brings the chapter
 * anew every few seconds, and that must not close a list or drop words marked for copying.
 */
export function part<Facts>(element: HTMLElement, draw: (facts: Facts) => Child) {
  let drawn: string | undefined
  return Object.assign(element, {
    show(facts: Facts) {
      const now = JSON.stringify([facts])
      if (now === drawn) return
      drawn = now
      redraw(element, () => draw(facts))
      setDirection(element)
    },
  })
}

/** Makes these the children, without touching one that is there already. They never change their order. */
export function keepChildren(parent: Element, children: readonly Element[]) {
  const wanted = new Set(children)
  for (const child of [...parent.children]) if (!wanted.has(child)) child.remove()
  let next = parent.firstElementChild
  for (const child of children) {
    if (child === next) next = child.nextElementSibling
    else parent.insertBefore(child, next)
  }
}
