import { isSheetOpen, toggleSheet } from './shortcuts.ts'

const ASSISTANT_OPENS = 120

const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click()

function openAssistant() {
  const toggle = document.querySelector<HTMLElement>('[data-v3-morvith-toggle]')
  if (toggle?.getAttribute('aria-expanded') !== 'true') toggle?.click()
  setTimeout(() => {
    const box = document.querySelector<HTMLElement>('#xtMDockInput')
    if (box?.checkVisibility()) box.focus()
  }, ASSISTANT_OPENS)
}

/** What the suite's own bars and menus ask of the page. */
export function hearCommands(build: string) {
  desktop.on('xt:app-cmd', command => {
    if (!document.body) return
    if (command === 'keys') {
      // Write's own list is the fuller one.
      const own = document.querySelector<HTMLElement>('#xtWsToolbarShortcuts')
      if (own && !isSheetOpen()) own.click()
      else toggleSheet(build)
      return
    }
    if (isSheetOpen()) toggleSheet(build, false)
    if (command === 'search') press('[data-v3-cmd-open]')
    if (command === 'morvith') openAssistant()
  })
}
