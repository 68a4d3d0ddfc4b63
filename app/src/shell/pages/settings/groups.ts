// The groups of Settings that only show how things stand and lead elsewhere.

import type { Workspace } from '../../../common/records/route.ts'
import type {} from '../../frame/account.ts'
import { btn, h, icon } from '../../kit/elements.ts'
import { toggle } from '../../kit/rows.ts'
import { QF } from '../../lib.ts'
import { ask, group, needed, rows, setting } from './setting.ts'

const THEMES = [
  { id: 'system', icon: 'monitor', label: 'Match system' },
  { id: 'light', icon: 'sun', label: 'Light' },
  { id: 'dark', icon: 'moon', label: 'Dark' },
] as const

export function appearanceGroup() {
  const themes = h('div.themes', { role: 'radiogroup', 'aria-label': 'Appearance' })

  function show(appearance: string) {
    QF.S.prefs = { ...QF.S.prefs, appearance }
    const choice = ({ id, icon: sign, label }: (typeof THEMES)[number]) =>
      h(
        'button.switch-tab',
        { type: 'button', role: 'radio', 'aria-checked': String(id === appearance), onclick: () => choose(id) },
        icon(sign, 'sm'),
        label,
      )
    QF.redraw(themes, () => THEMES.map(choice))
  }

  async function choose(id: (typeof THEMES)[number]['id']) {
    // Noted first: news of another appearance has the frame draw all of Settings again.
    show(id)
    const kept = await ask('app.appearance', id)
    if (kept && QF.S.prefs.appearance === id) show(kept)
  }

  show(QF.S.prefs.appearance || 'system')
  return group('Appearance', rows(setting('Theme', 'Light, dark, or whatever your computer is set to.', themes)))
}

function publicPageRow(): HTMLElement | null {
  const profile = QF.shareProfile()
  if (!profile) return null
  const { open, url, handle } = profile
  const address = open && (url || (handle && `${QF.S.app?.accountsHost}/u/${handle}`))
  const line = address
    ? address.replace(/^https?:\/\//, '')
    : 'A page under your name that shows only what you choose to put on it.'
  async function edit() {
    await QF.publicPage()
    const next = publicPageRow()
    const hadFocus = row.contains(document.activeElement)
    row.replaceWith(next ?? '')
    if (hadFocus) next?.querySelector('button')?.focus()
  }
  const row = setting('Public page', line, btn('', 'globe', open ? 'Edit' : 'Set up', edit))
  return row
}

const WHAT_STAYS = [
  'Your work stays safe in your account.',
  'That is your books and comics. Covers, the titles in Publish, audiobooks and your sales stay on this computer, for whoever signs in here.',
]

export function accountGroup() {
  const { name = '', email = '' } = QF.S.account ?? {}
  const title = (!name.includes('@') && name) || email || 'Signed in'
  const manage = btn('', null, 'Manage account', () => ask('nav.account'))
  const signOut = btn('', null, 'Sign out', () => QF.signOut())
  return group(
    'Account',
    rows(setting(title, email, manage), publicPageRow(), setting('Sign out', WHAT_STAYS.join(' '), signOut)),
  )
}

const toSetUp = (tab: Workspace) => () => QF.go({ page: 'ai', tab })

const readyRow = (title: string, change: () => void, ...facts: (string | undefined)[]) =>
  setting(title, facts.filter(Boolean).join(' · '), btn('', null, 'Change', change))

const waitingRow = (title: string, setUp: () => void, words: string) =>
  setting(title, needed(words), btn('primary', null, 'Set up', setUp))

function craftRow(title: string, ws: Workspace) {
  const ai = QF.S.ai?.[ws]
  return ai?.ready
    ? readyRow(title, toSetUp(ws), ai.title, ai.detail)
    : waitingRow(title, toSetUp(ws), 'Not set up yet')
}

/** Only the models that draw on this computer, whatever Manga uses. */
// biome-ignore lint/suspicious/noThenProperty: a route's field, never awaited
const toPainters = () => QF.go({ page: 'ai', tab: 'manga', then: 'cover' })

/** Covers are drawn by the art model on this computer, whatever Manga uses. */
function coversRow() {
  function rowFor(art: { name?: string } | null, downloading = false) {
    const title = 'Pictures for book covers'
    if (art) return readyRow(title, toPainters, 'On this computer', art.name)
    const unset = 'Not set up yet. Covers are drawn by an art model on this computer.'
    return waitingRow(title, toPainters, downloading ? 'Downloading an art model…' : unset)
  }
  const { coverAi } = QF.S
  const row = rowFor(coverAi?.ready ? { name: coverAi.detail } : null)
  ask('covers.state').then(state => {
    if (state && 'art' in state) QF.redraw(row, () => [...rowFor(state.art, state.downloading).childNodes])
  })
  return row
}

export function aiGroup() {
  const storage = QF.S.ai?.storage
  const showFolder = btn('', null, 'Show folder', () => ask('ai.folder'))
  return group(
    'AI',
    rows(
      craftRow('Writing', 'write'),
      craftRow('Pictures for manga and comics', 'manga'),
      coversRow(),
      craftRow('Voices', 'audio'),
      storage && setting('Local AI models', h('small.dim.path', storage.text), showFolder),
    ),
  )
}

export function privacyGroup() {
  const title = 'Share anonymous usage counts'
  const line =
    'Which features are used and what goes wrong. Never your words, pictures or recordings. Problems of Local AI are reported with your account.'
  const counts = toggle(title, QF.S.prefs.usageCounts !== false, usageCounts => QF.setPrefs({ usageCounts }))
  return group('Privacy', rows(setting(title, line, counts)))
}

async function checkForUpdates() {
  const answer = await ask('app.checkUpdates')
  QF.toast(answer?.text || 'Couldn’t check for updates just now.')
}

export function aboutGroup() {
  const sitePage = (kind: string, label: string, name: string) =>
    btn(kind, null, label, () => ask('app.sitePage', name))
  return group(
    'About',
    rows(
      setting(
        `Quillane Forge ${QF.S.app?.version ?? ''}`,
        'One app for writing books, drawing manga and comics, and making audiobooks.',
        btn('', null, 'Check for updates', checkForUpdates),
      ),
      setting('Help and support', 'Questions, problems and ideas.', sitePage('', 'Contact support', 'support')),
      setting(
        'Logs',
        'Useful when you ask for help.',
        btn('', null, 'Show log folder', () => ask('app.logs')),
      ),
      setting('Terms and privacy', '', sitePage('quiet', 'Terms', 'terms'), sitePage('quiet', 'Privacy', 'privacy')),
    ),
  )
}
