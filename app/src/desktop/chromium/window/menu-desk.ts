import type { Menus } from '../../types.ts'
import type { WindowHost } from '../window-host.ts'
import type { PersonClipboard } from './clipboard.ts'
import { menuRows, type RoleParts } from './menus.ts'
import type { MenuRow } from './protocol.ts'
import type { Seat } from './seat.ts'
import type { WindowStack } from './window-stack.ts'

export interface MenuDesk extends Menus {
  /** The person chose an entry. */
  run(id: number): void
  scene(): MenuRow[]
}

export interface MenuParts {
  host: WindowHost
  seat: Seat
  stack: WindowStack
  clipboard: PersonClipboard
  changed(): void
}

export function createMenus({ host, seat, stack, clipboard, changed }: MenuParts): MenuDesk {
  let rows: MenuRow[] = []
  /** Of the application menu, and of the menu that popped up last. */
  let fixed = new Map<number, () => void>()
  let passing = new Map<number, () => void>()
  let lastId = 0

  const parts: RoleParts = {
    keys: stack.keys,
    async pastePlain() {
      const text = (await clipboard.read())?.text
      if (text) stack.keys()?.paste({ text, html: '', picture: null })
    },
    closeWindow: () => void stack.close(stack.active()),
    toggleFullScreen() {
      const window = stack.filling()?.window
      window?.setFullScreen(!window.isFullScreen())
    },
    quit: host.quit,
  }
  const keeper = (kept: Map<number, () => void>) => (action: () => void) => {
    kept.set(++lastId, action)
    return lastId
  }

  return {
    setApplicationMenu(items) {
      fixed = new Map()
      rows = menuRows(items, parts, keeper(fixed))
      stack.settle()
    },
    popUp(page, items) {
      passing = new Map()
      const popup = menuRows(items, parts, keeper(passing))
      if (popup.length) seat.send({ type: 'popup', view: page.id, items: popup })
    },
    share: () => false,
    run(id) {
      const action = fixed.get(id) ?? passing.get(id)
      action?.()
      changed()
    },
    scene: () => rows,
  }
}
