import { clamp } from '../../../common/values.ts'

// The engine opens its lists and choosers in windows of their own, which nobody sees here. This is where the page shows
// them instead: a panel above everything, out of reach of the page's styles and content policy.

const STYLE = `
  :host { position: fixed; inset: auto; margin: 0; border: 0; padding: 0; background: none; overflow: visible }
  .panel {
    box-sizing: border-box; max-height: inherit; overflow: auto; padding: 4px; border-radius: 8px;
    background: Canvas; color: CanvasText; border: 1px solid color-mix(in srgb, CanvasText 22%, Canvas);
    box-shadow: 0 6px 24px rgb(0 0 0 / 0.28); user-select: none; cursor: default;
  }
  button { font: inherit; color: inherit; background: none; border: 0; border-radius: 5px; padding: 5px; min-width: 32px }
  button:hover, .at { background: color-mix(in srgb, CanvasText 12%, Canvas) }
  button.off, .off { opacity: 0.4; background: none }`

const GAP = 2
const LEAST_HEIGHT = 140

export interface Panel {
  readonly content: HTMLElement
  close(): void
}

let open: Panel | null = null

/** An element above everything that the page's own styles and listeners don't reach; not yet shown. */
export function floating(near: Element, css: string) {
  const host = document.createElement('div')
  host.popover = 'manual'
  const root = host.attachShadow({ mode: 'closed' })
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(STYLE + css)
  root.adoptedStyleSheets = [sheet]
  const content = document.createElement('div')
  content.className = 'panel'
  root.append(content)
  const { fontFamily, fontSize, colorScheme } = getComputedStyle(near)
  host.style.font = `${fontSize} ${fontFamily}`
  host.style.colorScheme = colorScheme === 'normal' ? 'light' : colorScheme
  // What lies outside an open dialog can't be pressed.
  const parent = near.closest('dialog') ?? document.documentElement
  parent.append(host)
  return { host, content }
}

/** One panel at a time, under the field it belongs to or above it. It closes when the person turns elsewhere. */
export function openPanel(
  field: HTMLElement,
  css: string,
  fill: (content: HTMLElement) => void,
  closed = () => {},
): Panel {
  open?.close()
  const { host, content } = floating(field, css)
  fill(content)
  host.showPopover()

  const box = field.getBoundingClientRect()
  const below = innerHeight - box.bottom - 2 * GAP
  const isBelow = below >= Math.min(content.offsetHeight, LEAST_HEIGHT) || below >= box.top
  host.style.maxHeight = `${Math.max(60, isBelow ? below : box.top - 2 * GAP)}px`
  host.style.minWidth = `${box.width}px`
  host.style.left = `${clamp(box.left, 0, innerWidth - host.offsetWidth)}px`
  host.style.top = `${isBelow ? box.bottom + GAP : Math.max(0, box.top - GAP - host.offsetHeight)}px`

  const leave = new AbortController()
  const panel: Panel = {
    content,
    close() {
      if (open !== panel) return
      open = null
      leave.abort()
      host.remove()
      closed()
    },
  }
  open = panel
  const outside = (event: Event) => {
    if (!event.composedPath().includes(host)) panel.close()
  }
  const { signal } = leave
  addEventListener('mousedown', outside, { capture: true, signal })
  addEventListener('scroll', outside, { capture: true, signal })
  addEventListener('resize', panel.close, { signal })
  field.addEventListener('blur', event => event.relatedTarget !== host && panel.close(), { signal })
  addEventListener(
    'keydown',
    event => {
      if (event.key !== 'Escape') return
      event.preventDefault()
      event.stopImmediatePropagation()
      panel.close()
    },
    { capture: true, signal },
  )
  return panel
}

/** Tells the page as if the person had used the engine's own chooser. */
export function tellChange(field: HTMLElement, ...names: ('input' | 'change')[]) {
  for (const name of names) field.dispatchEvent(new Event(name, { bubbles: true, composed: name === 'input' }))
}
