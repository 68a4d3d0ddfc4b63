// The studio's own settings, in a sheet over whatever place is shown.

import { h, icon } from '../../../shell/kit/elements.ts'
import { engineName, showsBook } from '../frame/page-state.ts'
import { failure, markTab, tabs } from '../kit/controls.ts'
import { A } from '../kit/lib.ts'
import { closeControl, overPage } from '../kit/windows.ts'
import { about } from './about.ts'
import { account } from './account.ts'
import { folders } from './folders.ts'
import { localPanel } from './local-writers.ts'
import { keyPanel } from './own-key.ts'
import { type ChangeKind, saved, savedNote } from './saved.ts'
import { services } from './services.ts'
import { aiChooser } from './text-ai.ts'
import { voiceEngines } from './voice-engines.ts'

declare module '../kit/lib.ts' {
  interface Members {
    settings: typeof settings
  }
}

const TABS = [
  { key: 'voices', icon: 'mic-vocal', label: 'Voice engines', draw: voiceEngines },
  { key: 'ai', icon: 'sparkles', label: 'Text AI', draw: aiChooser },
  { key: 'services', icon: 'key-round', label: 'Online voices', draw: services },
  { key: 'account', icon: 'cloud', label: 'Online library', draw: account },
  { key: 'folders', icon: 'folder', label: 'Folders', draw: folders },
  { key: 'about', icon: 'info', label: 'About', draw: about },
]

const OFFER_MS = 12_000

interface Sheet {
  tab: (typeof TABS)[number]
  tabRow: HTMLElement
  scroller: HTMLElement
  changes: Set<ChangeKind>
  /** For new books, when the sheet opened. */
  engine?: string
  takeAway(): void
}

let sheet: Sheet | null = null

/** Every drawing gets a body of its own, so that the late answers of the one before draw into nothing. */
async function draw({ tab, scroller }: Sheet, keptHeight = 0): Promise<void> {
  const body = h('div.stack.settings-tab', { style: { minHeight: `${keptHeight}px` } })
  if (scroller.contains(document.activeElement)) scroller.focus({ preventScroll: true })
  scroller.setAttribute('aria-label', tab.label)
  scroller.replaceChildren(body)
  try {
    await tab.draw(body)
  } catch (error) {
    body.replaceChildren(failure(error, settings.refresh))
  }
  body.style.minHeight = ''
}

function show(key: string) {
  if (!sheet) return
  sheet.tab = TABS.find(tab => tab.key === key) ?? sheet.tab
  A.state.settingsTab = sheet.tab.key
  markTab(sheet.tabRow, sheet.tab.key)
  sheet.scroller.scrollTop = 0
  draw(sheet)
}

function open(key = '') {
  if (sheet) return show(key)
  const { note, changes } = savedNote()
  const tabRow = tabs('Settings', TABS, TABS[0].key, show)
  const scroller = h('div.settings-body', { role: 'tabpanel', tabindex: 0 })
  const dialog = h(
    'div.sheet.settings',
    { role: 'dialog', 'aria-modal': 'true', 'aria-label': 'Audiobook settings', tabindex: -1 },
    h(
      'div.modal-head',
      icon('settings', 'lg'),
      h('h2', 'Audiobook settings'),
      note,
      closeControl(close, 'Close (Esc)'),
    ),
    tabRow,
    scroller,
  )
  const takeAway = overPage(dialog, close)
  dialog.parentElement!.classList.add('settings-scrim')
  sheet = { tab: TABS[0], tabRow, scroller, changes, engine: A.state.info.prefs.engine, takeAway }
  show(key)
  dialog.focus()
}

/** The book on screen keeps its engine unless the person says otherwise. */
async function offerEngine(engine: string) {
  const book = showsBook() ? A.project.summary() : null
  const own = book?.data.settings.engine
  if (!book || !own || own === engine) return
  const engines = await A.call('voice.engines').catch(() => null)
  if (!engines || !showsBook(book.id)) return
  A.state.engines = engines
  const name = (id: string) => engineName(id) ?? id.replace(/^service:/, '')
  A.toast(`New books will use ${name(engine)}. “${book.data.title}” still uses ${name(own)}.`, '', OFFER_MS, {
    label: 'Use it for this book',
    run: () => showsBook(book.id) && A.project.useEngine(engine, name(engine)),
  })
}

function close() {
  if (!sheet) return
  const { changes, engine: before, takeAway } = sheet
  sheet = null
  takeAway()
  A.stop()
  if (!changes.size) return
  A.state.engines = null
  A.state.voiceCache.clear()
  const onlyHelper = [...changes].every(kind => kind === 'ai')
  if (!showsBook()) A.render()
  // Drawn anew, it would lose the note that the person left in order to set its helper up.
  else if (onlyHelper && A.project.shows('studio')) A.studio.askWhoFixes()
  else A.project.redraw()
  const { engine } = A.state.info.prefs
  if (changes.has('engine') && engine && engine !== before) offerEngine(engine)
}

const settings = {
  isOpen: (key?: string) => !!sheet && (!key || sheet.tab.key === key),
  open,
  close,
  /** Draws the open tab again, at the same scroll place. */
  refresh() {
    if (sheet) draw(sheet, sheet.scroller.firstElementChild?.clientHeight)
  },
  saved,
  aiChooser,
  localPanel,
  keyPanel,
}

A.settings = settings
