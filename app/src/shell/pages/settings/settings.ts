// Settings: only what belongs to the whole suite. Each craft's own stay in its studio.

import type { ScreenRoute } from '../../frame/routes.ts'
import { h } from '../../kit/elements.ts'
import { QF } from '../../lib.ts'
import { backupGroup } from './backup-group.ts'
import { aboutGroup, accountGroup, aiGroup, appearanceGroup, privacyGroup } from './groups.ts'

/** The group that a route's `tab` opens Settings at. */
const PART = new Map([
  ['help', 'About'],
  ['about', 'About'],
  ['account', 'Account'],
  ['ai', 'AI'],
  ['backup', 'Backup'],
  ['privacy', 'Privacy'],
  ['appearance', 'Appearance'],
])

const OUTLINED_MS = 1600

let backup: ReturnType<typeof backupGroup> | undefined

/** `grown` settles when the Backup group has its height: it moves what lies below it, and gives room to scroll. */
function bringIntoView(root: HTMLElement, group: HTMLElement, grown: Promise<void>) {
  requestAnimationFrame(async () => {
    let isLeftAlone = true
    for (const deed of ['wheel', 'keydown', 'pointerdown'])
      root.addEventListener(deed, () => (isLeftAlone = false), { once: true, passive: true })
    group.scrollIntoView({ block: 'start' })
    group.classList.add('asked-for')
    // The keyboard goes on from here, not from the top.
    group.tabIndex = -1
    group.focus({ preventScroll: true })
    setTimeout(() => group.classList.remove('asked-for'), OUTLINED_MS)
    await grown
    if (isLeftAlone) group.scrollIntoView({ block: 'start' })
  })
}

function render(root: HTMLElement, route: ScreenRoute) {
  backup?.leave()
  backup = backupGroup()
  const groups = [appearanceGroup(), accountGroup(), aiGroup(), backup.element, privacyGroup(), aboutGroup()]
  root.append(h('div.settings', h('h1', 'Settings'), groups))
  const heading = PART.get(route.tab ?? '')
  const askedFor = groups.find(group => group.ariaLabel === heading)
  if (askedFor) bringIntoView(root, askedFor, backup.drawn)
}

QF.pages.settings = { render, leave: () => backup?.leave() }
