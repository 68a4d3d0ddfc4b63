// The suite never does the studio's work: a command finds the studio's own control for it and presses that.

import { areKeysOpen, openHelpSearch, toggleKeys } from './help.ts'
import { hear, tell } from './host.ts'
import { announce, byId, find, findAll, inStudio, swallow, visible } from './kit.ts'
import { closeShare, isShareOpen, openShare } from './share-sheet.ts'
import { commandFor } from './shortcuts.ts'
import { build } from './start.ts'

const MORE = '.xt-mgc-studio-more__panel button'
const MENU = `:is(#ps-dc-menu, .ps-dc-menu) :is(button, [role="menuitem"]), ${MORE}`

/** An element's id, or the way to find it. */
type Control = string | (() => HTMLElement | null | undefined)

function clickIf(control: Control) {
  const element = typeof control === 'string' ? byId(control) : control()
  if (!element || element.matches(':disabled, .is-locked')) return false
  // Behind the studio's question nothing can be pressed, and what it asks about must not change.
  if (find('dialog:modal')?.contains(element) === false) return false
  element.click()
  return true
}

/** The first that can be pressed is. */
const press =
  (...controls: Control[]) =>
  () =>
    controls.some(clickIf)

const byText = (selector: string, pattern: RegExp) => () =>
  findAll(selector).find(element => pattern.test(element.textContent ?? ''))

const step = (n: number) => press(() => find(`#xt-mgc-workflow > :nth-child(${n}) .xt-mgc-workflow__step`))
const style = (name: RegExp) => press(byText('.ps-style__opt', name))

const COMMANDS: Record<string, () => boolean> = {
  'new-project': press('xt-mgc-new-project'),
  export: press('xt-mgc-export-wizard'),
  'import-script': press(byText(MORE, /import script/i)),
  'save-manga': press('ps-download-xmanga'),
  outline: press('ps-dc-story-btn', byText(MORE, /^\s*outline/i)),
  cast: press('xt-mgc-cast-bible-btn', byText(MORE, /^\s*cast/i)),
  primary: press(() => findAll('#ps-next-dock :is(.btn-xt-primary, .btn-primary)').find(visible)),
  'step-1': step(1),
  'step-2': step(2),
  'step-3': step(3),
  'prev-page': press('xt-mgc-prev-page'),
  'next-page': press('xt-mgc-next-page'),
  'add-page': press('xt-mgc-add-page'),
  'dup-page': press('xt-mgc-dup-page'),
  'del-page': press('xt-mgc-del-page'),
  'zoom-in': press('xt-mgc-zoom-in'),
  'zoom-out': press('xt-mgc-zoom-out'),
  'zoom-fit': press('xt-mgc-fit-canvas'),
  'zoom-actual': press('xt-mgc-zoom-actual'),
  'style-manga': style(/manga/i),
  'style-comic': style(/comic/i),
  'style-webtoon': style(/webtoon/i),
  morvith: press('xtToolMorvithLaunch', 'xtSupportChatLauncher', () => find('.xmh-launcher')),
  'project-settings': press('ps-dc-settings-item', byText(MENU, /project settings/i)),
  versions: press(byText(MENU, /version history/i)),
  check: press('xt-mgc-review-btn'),
  'read-mode': press('xt-mgc-read-mode-btn', 'xt-mgc-read-mode', byText('#xtMangaCreator button', /^\s*read\s*$/i)),
  feedback: () => announce('xm:feedback-open'),
  'studio-options': () => announce('xm-open-settings'),
  'help-search': openHelpSearch,
  search: openHelpSearch,
  keys: () => toggleKeys(),
  share: openShare,
}

/** False when there is no such command, or nothing to press for it. */
export const run = (name: string) => Object.hasOwn(COMMANDS, name) && COMMANDS[name]()

/** The main process does these. */
const SUITE_ACTIONS = ['save', 'open-file', 'exports-folder']
const ON_EVERY_PAGE = ['help-search', 'keys', 'open-file']

function closeSheet(event: KeyboardEvent) {
  if (areKeysOpen()) toggleKeys(false)
  else if (isShareOpen()) closeShare()
  else return
  event.stopImmediatePropagation()
}

function onKey(event: KeyboardEvent) {
  // A browser that fills a form in sends key events without a key.
  if (!event.isTrusted || !event.key || !document.body) return
  if (event.key === 'Escape') return closeSheet(event)
  const command = commandFor(event, build)
  if (!command || !(inStudio() || ON_EVERY_PAGE.includes(command))) return
  swallow(event)
  if (SUITE_ACTIONS.includes(command)) tell('xm:help-action', command)
  else run(command)
}

export function hearCommands() {
  for (const channel of ['xm:cmd', 'xt:app-cmd'] as const) hear(channel, name => document.body && run(String(name)))
  document.addEventListener('keydown', onKey, true)
}
