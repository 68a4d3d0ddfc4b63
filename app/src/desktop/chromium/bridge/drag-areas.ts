import type { DragArea } from './messages.ts'

const PAUSE_MS = 400

declare global {
  interface CSSStyleDeclaration {
    webkitAppRegion?: string
  }
}

function areasNow(): DragArea[] {
  const found: DragArea[] = []
  for (const element of document.body?.querySelectorAll('*') ?? []) {
    const region = getComputedStyle(element).webkitAppRegion
    if (region !== 'drag' && region !== 'no-drag') continue
    const { x, y, width, height } = element.getBoundingClientRect()
    if (width && height) found.push({ drag: region === 'drag', x, y, width, height })
  }
  return found
}

/** Tells the areas when they changed, at most a few times a second; only the suite's own pages have any. */
export function watchDragAreas(tell: (areas: DragArea[]) => void) {
  if (location.protocol !== 'file:') return
  let planned = false
  const look = () => {
    planned = false
    tell(areasNow())
  }
  const plan = () => {
    if (planned) return
    planned = true
    setTimeout(look, PAUSE_MS)
  }
  addEventListener('resize', plan)
  addEventListener('load', plan)
  new MutationObserver(plan).observe(document, {
    childList: true,
    subtree: true,
    attributeFilter: ['class', 'style', 'hidden', 'open'],
  })
}
