import type { Route, Workspace } from '../../common/records/route.ts'
import type { MenuItem } from '../../desktop/types.ts'
import type { Context } from '../context.ts'
import type {} from '../updates/updates.ts'
import { frontPage } from './window.ts'

const separator: MenuItem = { separator: true }

const STUDIOS: readonly [label: string, ws: Workspace][] = [
  ['Write', 'write'],
  ['Manga & Comics', 'manga'],
  ['Audiobooks', 'audio'],
]

export function buildMenu(ctx: Context) {
  const { api } = ctx
  const { companyUrl, COMPANY_SITE, PRODUCT } = ctx.config
  const isMac = ctx.app.platform === 'darwin'
  const go = (route: Route) => () => ctx.send('go', route)
  const visit = (address: string) => () => void ctx.openExternal(address)

  const settings: MenuItem = { label: 'Settings…', shortcut: 'Mod+,', action: go({ page: 'settings' }) }
  const update = ctx.updates?.menuItem()

  const suite: MenuItem[] = [
    { role: 'about' },
    separator,
    settings,
    separator,
    { role: 'services' },
    separator,
    { role: 'hide' },
    { role: 'hideOthers' },
    { role: 'unhide' },
    separator,
    { role: 'quit' },
  ]
  const file: MenuItem[] = [
    { label: 'New…', shortcut: 'Mod+N', action: go({ page: 'home', focus: true }) },
    separator,
    ...(isMac ? [{ role: 'close' } as const] : [settings, separator, { role: 'quit' } as const]),
  ]
  const view: MenuItem[] = [
    ...STUDIOS.map(([label, ws], at) => ({
      label,
      shortcut: `Mod+${at + 1}`,
      action: go({ page: 'home', ws, switch: true }),
    })),
    separator,
    { label: 'Show or Hide Sidebar', shortcut: 'Mod+B', action: () => ctx.send('cmd', 'sidebar') },
    separator,
    // Not Ctrl+R: the audiobook studio records a line again with it. A page from outside saves first.
    { label: 'Reload', shortcut: 'F5', action: () => (ctx.studio ? api['nav.reload']?.() : frontPage(ctx)?.reload()) },
    { role: 'togglefullscreen' },
    ...(process.env.QF_DEVTOOLS
      ? [{ label: 'Developer Tools', shortcut: 'F12', action: () => frontPage(ctx)?.openDevTools() }]
      : []),
  ]
  const help: MenuItem[] = [
    { label: 'Help and Support', action: visit(companyUrl('help')) },
    { label: 'Quillane Forge Website', action: visit(COMPANY_SITE) },
    separator,
    { label: 'Terms of Use', action: visit(companyUrl('terms')) },
    { label: 'Privacy', action: visit(companyUrl('privacy')) },
    separator,
    { label: 'Show Log Folder', action: () => openLogs(ctx) },
    ...(update ? [separator, update] : []),
    separator,
    { label: `Version ${ctx.VERSION}`, enabled: false, action() {} },
  ]

  ctx.desktop.menu.setApplicationMenu([
    ...(isMac ? [{ label: PRODUCT, items: suite }] : []),
    { label: 'File', items: file },
    { role: 'editMenu' },
    { label: 'View', items: view },
    { label: 'AI', items: [{ label: 'AI set-up…', action: go({ page: 'ai' }) }] },
    { role: 'windowMenu' },
    { label: 'Help', items: help },
  ])
}

export function openLogs({ desktop, logger }: Context) {
  desktop.files.openPath(logger.dir()).catch(error => logger.log('warn', 'app', 'Log folder:', String(error)))
}
