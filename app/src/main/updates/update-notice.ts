// For copies that can't replace themselves: says when a newer version is out and opens the company's download page.

import { isRecord } from '../../common/values.ts'
import type { MenuItem } from '../../desktop/types.ts'
import { COMPANY_SITE, companyUrl } from '../core/config.ts'
import {
  disabled,
  firstLine,
  startChecks,
  type UpdateOptions,
  type Updater,
  type UpdateState,
  updateDialogs,
} from './update-dialogs.ts'
import { storeName } from './update-install-kind.ts'

/**
 * `readNotice` fills this, so whoever holds one can count on a `version` of three plain numbers, a
 * `page` that went through `safePage` and `notes` of at most 400 characters, perhaps ''.
 */
export interface Notice {
  version: string
  page: string
  notes: string
}

export interface NoticeOptions extends UpdateOptions {
  /** Reads an address past every cache. */
  fetchText: (address: string) => Promise<string>
  openPage: (address: string) => void
  /** The file that keeps Skip and Later, whole; null when it can't be read. */
  readState?: () => unknown
  writeState?: (state: Record<string, unknown>) => void
}

export const NOTICE = `${COMPANY_SITE}/desktop/updates/notice.yml`
const HOST = new URL(COMPANY_SITE).host
/**
 * Counted in characters of the text as read; a notice of exactly this length still passes.
 */
const LONGEST = 65_536
const HOUR = 3_600_000

/**
 * The anchors cover the whole text, so '1.2.3-beta', 'v1.2.3' and '1.2.3' with a line break after
 * it all fail.
 */
const VERSION = /^\d{1,4}\.\d{1,4}\.\d{1,4}$/

/** 1 when `a` is newer, -1 when older; 0 also when either is no version. */
export function compareVersions(a: string, b: string) {
  if (!VERSION.test(a) || !VERSION.test(b)) return 0
  const other = b.split('.').map(Number)
  // The first part that differs decides: '1.10.0' against '1.9.9' gives 0, 1, -9, so 1. Compared
  // as text, 1.9.9 would come out newer. Equal versions leave nothing to find, hence the 0.
  const difference = a.split('.').map((part, n) => Number(part) - other[n]!)
  return Math.sign(difference.find(Boolean) ?? 0)
}

/** Only the company's own pages are ever opened, whatever the notice says. */
export function safePage(address: unknown) {
  const own = companyUrl('download')
  if (typeof address !== 'string' || !URL.canParse(address)) return own
  const url = new URL(address)
  const isOwnHost = url.hostname.replace(/^www\./, '') === new URL(COMPANY_SITE).hostname.replace(/^www\./, '')
  // `url.port` is '' for the usual https port, so only another port is refused. A user name or
  // password in front of the host is refused too.
  return url.protocol === 'https:' && isOwnHost && !url.username && !url.password && !url.port ? url.href : own
}

/** What the notice says to one platform: 'win', 'mac' or 'linux'. */
export function readNotice(data: unknown, platform: string): Notice | null {
  if (!isRecord(data) || Array.isArray(data)) return null
  const platforms = isRecord(data.platforms) ? data.platforms : {}
  // Undefined means that the notice has no entry for this platform, and the common `version`
  // counts instead. `hasOwn` keeps a name inherited by every object from passing as an entry.
  const own = Object.hasOwn(platforms, platform) ? platforms[platform] : undefined
  // Null: no build for this platform yet.
  if (own === null) return null
  const version = own ?? data.version
  if (typeof version !== 'string' || !VERSION.test(version)) return null
  const notes = typeof data.notes === 'string' ? data.notes : ''
  // Control characters go before the cut, so that the 400 count only what can be shown. Tabs and
  // line feeds stay.
  return {
    version,
    page: safePage(data.page),
    notes: notes
      .replace(/[\u0000-\u0008\u000b-\u001f\u007f]/g, '')
      .trim()
      .slice(0, 400),
  }
}

/** How a copy is kept up to date: by itself, by the notice, or by its store. */
export function chooseUpdateMode(copy: { platform: string; mas?: boolean; configured?: unknown; store?: string }) {
  const { platform, mas = false, configured, store = storeName() } = copy
  // Tested before `configured`, so no setting can make a copy from a store look for updates. A
  // `configured` value other than the two known ones falls through to the platform's default.
  if (mas || store) return 'none'
  if (configured === 'auto' || configured === 'notify') return configured
  return platform === 'linux' ? 'auto' : 'notify'
}

const platformKey = (platform: string) => ({ darwin: 'mac', win32: 'win' })[platform] ?? platform

export function createUpdateNotice(options: NoticeOptions): Updater {
  const {
    app,
    logger = { log() {} },
    platform = process.platform,
    isMacStore = false,
    env = process.env,
    isOnline = () => true,
    onChange = () => {},
    fetchText,
    openPage,
    readState = () => null,
    writeState = () => {},
    firstCheckMs = 30_000,
    checkEveryMs = 6 * HOUR,
  } = options
  const { ask, isInFront, say } = updateDialogs(options)
  let isChecking = false
  // Apart from `isChecking`, because a check ends before its dialog opens: another check may run
  // meanwhile, but it can't put up a second dialog.
  let isAsking = false
  let isStarted = false
  // The offer behind the menu's download entry. A failed check leaves it alone; only an answer
  // with nothing newer clears it.
  let found: Notice | null = null

  function whyOff() {
    if (isMacStore) return 'the Mac App Store updates this build'
    if (env.XT_NO_UPDATES) return 'turned off (XT_NO_UPDATES)'
    return app.isPackaged || env.XT_UPDATE_DEV ? '' : 'running from source'
  }

  function remembered() {
    const state = readState()
    return isRecord(state) && !Array.isArray(state) ? state : {}
  }
  // `writeState` takes the whole file, so the change is laid over what is there; written alone it
  // would drop the other keys.
  const remember = (change: Record<string, unknown>) => writeState({ ...remembered(), ...change })

  // Throws when the text is too long or isn't JSON, which counts as a failed check. Null, for a
  // notice without a usable version, counts as nothing newer.
  async function read() {
    const text = await fetchText(NOTICE)
    if (typeof text !== 'string' || text.length > LONGEST) throw new Error('the update notice is not readable')
    return readNotice(JSON.parse(text), platformKey(platform))
  }

  async function prompt(fromMenu: boolean) {
    // `isAsking` is tested before `isInFront`, so an open dialog doesn't also leave a call waiting
    // for the focus.
    if (!found || isAsking || (!fromMenu && !isInFront(() => void prompt(false)))) return
    // Taken out before the dialog opens: a check that ends meanwhile may replace `found`, and the
    // answer must apply to the version that was shown.
    const { version, page, notes } = found
    isAsking = true
    const answer = await ask({
      kind: 'info',
      title: 'Update Available',
      message: `Quillane Forge ${version} is available`,
      detail: `You have ${app.version}. Download the new version from ${HOST} and install it over this one; your work and settings stay.${notes && `\n\nWhat’s new: ${notes}`}`,
      buttons: ['Download…', 'Later', 'Skip This Version'],
      defaultIndex: fromMenu ? 0 : 1,
      cancelIndex: 1,
    })
    // Reached even when the dialog fails, since `ask` then gives `cancelIndex`, which here means
    // Later.
    isAsking = false
    if (answer === 0) {
      logger.log('info', 'update', `Opening the download page for ${version}`)
      openPage(page)
    } else if (answer === 2) {
      remember({ skipped: version })
      logger.log('info', 'update', `Version ${version} skipped`)
    } else remember({ laterVersion: version, laterUntil: Date.now() + 24 * HOUR })
  }

  async function check(fromMenu = false) {
    if (whyOff() || isChecking || (!fromMenu && !isOnline())) return
    isChecking = true
    onChange()
    let notice: Notice | null = null
    let failure: unknown = null
    try {
      notice = await read()
    } catch (error) {
      // Null stands for success below, so a thrown null or undefined is replaced.
      failure = error ?? 'unknown'
    }
    // Cleared before any dialog; otherwise the menu would say that it is checking until the dialog
    // is closed.
    isChecking = false
    onChange()

    if (failure !== null) {
      logger.log('warn', 'update', `Update check failed: ${firstLine(failure, 300)}`)
      const advice = `Check your internet connection, then try again. The newest version is always on ${HOST}/download.`
      if (fromMenu) await say('warning', 'Update Problem', 'Couldn’t check for updates', advice)
      return
    }
    // An `app.version` that isn't three numbers compares as 0, so such a copy is never offered
    // anything.
    if (!notice || compareVersions(notice.version, app.version) <= 0) {
      found = null
      onChange()
      const newest = `Quillane Forge ${app.version} is the newest version.`
      if (fromMenu) await say('info', 'No Updates', 'You’re up to date', newest)
      return
    }
    // The same version turns up again at every later check; only a change is logged and announced.
    const isNew = notice.version !== found?.version
    found = notice
    if (isNew) {
      logger.log('info', 'update', `Version ${notice.version} is available (this is ${app.version})`)
      onChange()
    }
    const { skipped, laterVersion, laterUntil } = remembered()
    // Later holds for its own version only: put off 1.10.0, and 1.10.1 still asks at once. With
    // nothing remembered `Number(undefined)` is NaN, which is never greater, so the person is
    // asked.
    const isPutOff = skipped === notice.version || (laterVersion === notice.version && Number(laterUntil) > Date.now())
    if (fromMenu || !isPutOff) await prompt(fromMenu)
  }

  function menuItem(): MenuItem | null {
    if (whyOff()) return null
    if (isChecking) return disabled('Checking for Updates…')
    if (!found) return { label: 'Check for Updates…', action: () => void check(true) }
    const { version, page } = found
    return { label: `Download Quillane Forge ${version}…`, action: () => openPage(page) }
  }

  return {
    check,
    menuItem,
    whyOff,
    state: (): UpdateState => ({
      phase: isChecking ? 'checking' : found ? 'available' : 'idle',
      version: found?.version ?? '',
    }),
    start() {
      if (isStarted) return
      isStarted = true
      const reason = whyOff()
      if (reason) logger.log('info', 'update', `Update notices are off: ${reason}`)
      else startChecks(check, firstCheckMs, checkEveryMs)
    },
  }
}
