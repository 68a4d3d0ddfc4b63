import type { MenuRow } from '../protocol.ts'
import { h, icon } from './dom.ts'
import { focusKeys } from './focus.ts'

export interface MenuEvents {
  choose(id: number): void
  closed?(): void
  /** Left or right, past the first or last level: the menu bar goes on to its neighbour. */
  beside?(step: 1 | -1): void
}

interface Level {
  element: HTMLElement
  /** The row of the level below that opened it. */
  opener: HTMLElement | null
}

const EDGE = 8

/** Another menu takes its place, and the keys with it. */
type Close = (forAnother?: boolean) => void

let closeOpen: Close | null = null

export const closeMenu = () => closeOpen?.()
export const isMenuOpen = () => closeOpen !== null

/** A letter leads to the entry that begins with it. */
export const beginsWith = (label: Element | null, key: string) =>
  key.trim() !== '' && !!label?.textContent?.toLowerCase().startsWith(key.toLowerCase())

const rowsOf = (element: HTMLElement) => [...element.querySelectorAll<HTMLElement>('[role^=menuitem]:not(:disabled)')]

/** Opens beside a rectangle, wherever there is room; a point is a rectangle without a size. */
function putBeside(element: HTMLElement, beside: DOMRect, isSide: boolean) {
  const { width, height } = element.getBoundingClientRect()
  const right = isSide ? beside.right : beside.left
  const left = isSide ? beside.left - width : beside.right - width
  const x = right + width + EDGE <= innerWidth ? right : Math.max(EDGE, left)
  const below = isSide ? beside.top - 5 : beside.bottom
  const above = isSide ? beside.bottom - height + 5 : beside.top - height
  const y = below + height + EDGE <= innerHeight ? below : Math.max(EDGE, above)
  Object.assign(element.style, { left: `${x}px`, top: `${y}px`, maxHeight: `${innerHeight - y - EDGE}px` })
}

/** One menu at a time, with the menus that open from it. */
export function openMenu(rows: MenuRow[], beside: DOMRect, events: MenuEvents, withKeys = false) {
  closeOpen?.(true)
  const levels: Level[] = []
  const layer = h('div', { class: 'menu-layer' })

  const close: Close = forAnother => {
    if (closeOpen !== close) return
    closeOpen = null
    layer.remove()
    events.closed?.()
    // The page takes them a moment later: from the menu that has opened meanwhile.
    if (!forAnother) focusKeys()
  }

  function closeFrom(depth: number) {
    for (const { element, opener } of levels.splice(depth)) {
      element.remove()
      opener?.setAttribute('aria-expanded', 'false')
    }
  }

  function row(item: MenuRow, depth: number): HTMLElement {
    if ('separator' in item) return h('hr')
    const isMenu = 'items' in item
    const isChecked = !isMenu && item.checked === true
    const element = h(
      'button',
      { class: 'menu-row', type: 'button', disabled: !isMenu && !item.enabled },
      h('span', { class: 'mark' }, isChecked && icon('check', 14)),
      h('span', { class: 'label' }, item.label),
      isMenu ? icon('right', 12) : h('kbd', {}, item.shortcut),
    )
    element.tabIndex = -1
    element.setAttribute('role', !isMenu && item.checked !== null ? 'menuitemcheckbox' : 'menuitem')
    if (!isMenu && item.checked !== null) element.setAttribute('aria-checked', String(item.checked))
    const open = (keys: boolean) => {
      if (!isMenu) return closeFrom(depth + 1)
      if (levels[depth + 1]?.opener !== element) {
        closeFrom(depth + 1)
        addLevel(item.items, element.getBoundingClientRect(), element)
        element.setAttribute('aria-expanded', 'true')
      }
      if (keys) rowsOf(levels[depth + 1].element)[0]?.focus()
    }
    if (isMenu) {
      element.setAttribute('aria-haspopup', 'menu')
      element.addEventListener('open-menu', () => open(true))
    }
    element.addEventListener('mouseenter', () => {
      element.focus()
      open(false)
    })
    element.addEventListener('click', () => {
      if (isMenu) return open(true)
      close()
      events.choose(item.id)
    })
    return element
  }

  function addLevel(items: MenuRow[], at: DOMRect, opener: HTMLElement | null) {
    const depth = levels.length
    const hasMarks = items.some(item => 'checked' in item && item.checked !== null)
    const element = h(
      'div',
      { class: `menu${hasMarks ? ' marked' : ''}`, role: 'menu' },
      ...items.map(item => row(item, depth)),
    )
    layer.append(element)
    levels.push({ element, opener })
    putBeside(element, at, opener !== null)
  }

  function step(by: number) {
    const all = rowsOf(levels[levels.length - 1].element)
    const at = all.indexOf(document.activeElement as HTMLElement)
    const next = at < 0 ? (by > 0 ? 0 : all.length - 1) : (at + by + all.length) % all.length
    all[next]?.focus()
  }

  const KEYS: Record<string, () => void> = {
    ArrowDown: () => step(1),
    ArrowUp: () => step(-1),
    Home: () => rowsOf(levels[levels.length - 1].element)[0]?.focus(),
    End: () =>
      rowsOf(levels[levels.length - 1].element)
        .at(-1)
        ?.focus(),
    ArrowRight() {
      const active = document.activeElement
      if (active?.getAttribute('aria-haspopup')) active.dispatchEvent(new Event('open-menu'))
      else events.beside?.(1)
    },
    ArrowLeft() {
      const { opener } = levels[levels.length - 1]
      if (!opener) return events.beside?.(-1)
      closeFrom(levels.length - 1)
      opener.focus()
    },
    Escape: () => close(),
    Alt: () => close(),
    F10: () => close(),
    Tab: () => close(),
  }

  layer.addEventListener('keydown', event => {
    if (event.key === 'Enter' || event.key === ' ') return
    event.preventDefault()
    event.stopPropagation()
    if (KEYS[event.key]) return KEYS[event.key]()
    const all = rowsOf(levels[levels.length - 1].element)
    const start = all.indexOf(document.activeElement as HTMLElement) + 1
    const next = [...all.slice(start), ...all.slice(0, start)]
    next.find(row => beginsWith(row.querySelector('.label'), event.key))?.focus()
  })
  layer.addEventListener('mousedown', event => {
    event.preventDefault()
    if (event.target === layer) close()
  })
  layer.addEventListener('contextmenu', event => event.preventDefault())

  document.body.append(layer)
  closeOpen = close
  addLevel(rows, beside, null)
  layer.tabIndex = -1
  layer.focus()
  if (withKeys) rowsOf(levels[0].element)[0]?.focus()
  return layer
}
