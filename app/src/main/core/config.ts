// What the suite is: its names, the services it talks to and the pages it knows. The environment is read once, when
// this file is loaded: a packaged copy has dropped the test addresses by then.

import { COMPANY_SITE, LIVE_SITE, MANGA_SITE, OLD_SITE } from '../../common/makers-sites.ts'
import type { Workspace } from '../../common/records/route.ts'

export { COMPANY_SITE, LIVE_SITE, MANGA_SITE, OLD_SITE }

const origin = (address: string) => address.replace(/\/+$/, '')

/** The studio site, whose pages the Write and Manga workspaces show. */
export const SITE = origin(process.env.QF_SITE || process.env.XT_DESKTOP_SITE || LIVE_SITE)
export const ACCOUNTS = origin(process.env.QF_ACCOUNTS || COMPANY_SITE)
export const ACCOUNTS_API = `${ACCOUNTS}/wp-json/quillane/v1`
/** Where an account's sign-in becomes the studio site's. */
export const BRIDGE = `${SITE}/quillane-forge/bridge`

/** How the services' tokens begin: the accounts service's, and the studio site's for this install. */
export const ACCOUNT_TOKEN = 'qfa_'
export const SITE_TOKEN = 'xts_'

export const PRODUCT = 'Quillane Forge'
export const SCHEME = 'quillaneforge'
export const APP_ID = 'forge.quillane.desktop'
/** One cookie partition for every site page, so that one sign-in serves Write and Manga. */
export const PARTITION = 'persist:quillane'
export const WORKSPACES: readonly Workspace[] = ['write', 'manga', 'audio']

/** The maker's older app for each workspace: the site fits its pages to the name and version in the user agent. */
export const COMPAT: Readonly<Record<Workspace, { name: string; version: string }>> = {
  write: { name: 'XandrelTextDesktop', version: '1.0.10' },
  manga: { name: 'XandrelTextComicStudio', version: '1.1.28' },
  audio: { name: 'XandrelAudioDesktop', version: '1.0.0' },
}

/** Paths of the studio site. */
export const PAGES = {
  write: {
    home: '/dashboard/',
    books: '/dashboard/projects.php',
    wizard: '/dashboard/story-wizard.php?welcome=1&fresh=1&full=1',
    start: '/dashboard/start.php',
    import: '/dashboard/import.php',
    translate: '/dashboard/import-translate.php',
    media: '/dashboard/media.php',
    account: '/dashboard/account.php',
    keys: '/dashboard/api-keys.php',
  },
  manga: {
    studio: '/tools/ai-manga-generator',
    comic: '/tools/ai-comic-studio',
    library: '/manga-dashboard.php',
    gallery: '/manga-gallery.php',
  },
  support: '/support.php',
  forgot: '/forgot-password',
  terms: '/terms',
  privacy: '/privacy',
} as const

/** Paths of the company's own site; each leads on to the suite's full page. */
export const COMPANY: Readonly<Record<string, string>> = {
  help: '/help/',
  support: '/help/',
  guides: '/help/#guides',
  audiobooks: '/help/#audiobooks',
  terms: '/terms/',
  privacy: '/privacy/',
  download: '/download/',
}

export const companyUrl = (name: string) => COMPANY_SITE + (Object.hasOwn(COMPANY, name) ? COMPANY[name] : '/')

export type Build = 'mac' | 'win' | 'linux'

export const build = (platform: string = process.platform): Build =>
  platform === 'darwin' ? 'mac' : platform === 'win32' ? 'win' : 'linux'

/** Product tokens that every browser sends. Any other names the desktop shell or the suite's package. */
const BROWSER = /^(Mozilla|AppleWebKit|Gecko|(Headless)?Chrome|Chromium|Version|Mobile|Safari|Firefox|Edg)$/i

export function userAgent(base: string, version: string, workspace: string, platform?: string) {
  const kind = build(platform)
  const plain = base.replace(/\s+([\w.-]+)\/[\w.+-]+/g, (token, name: string) => (BROWSER.test(name) ? token : ''))
  const older = Object.hasOwn(COMPAT, workspace) ? COMPAT[workspace as Workspace] : null
  return `${plain}${older ? ` ${older.name}/${older.version} (${kind})` : ''} QuillaneForge/${version} (${kind})`
}
