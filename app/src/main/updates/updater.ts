// For copies that may replace themselves: a newer version downloads quietly, and the person is asked to restart when
// it is ready, the window is in front and nothing would be cut off. Problems go to the log, never to a dialog, unless
// the person asked.

import type { App, AutoUpdater, MenuItem } from '../../desktop/types.ts'
import { COMPANY_SITE } from '../core/config.ts'
import {
  after,
  disabled,
  firstLine,
  startChecks,
  type UpdateOptions,
  type Updater,
  type UpdateState,
  updateDialogs,
} from './update-dialogs.ts'
import { linuxInstallKind, storeName } from './update-install-kind.ts'

export { linuxInstallKind, storeName }

export interface SelfUpdaterOptions extends UpdateOptions {
  app: UpdateOptions['app'] & Partial<Pick<App, 'inApplicationsFolder'>>
  /** Throws or gives null where this copy has no auto-updater. */
  load: () => AutoUpdater | null
  isWindowsStore?: boolean
  resourcesPath?: string | null
  /** Just before the restart that installs. */
  beforeInstall?: () => void
  /** The restart that was announced won't come. */
  installFailed?: () => void
  /** What a restart would cut off, as a sentence; '' when nothing. */
  busy?: () => string
}

export interface SelfUpdater extends Updater {
  /** This copy can't replace itself but should hear of new versions. */
  notifyInstead(): boolean
  installKind(): string
}

/**
 * How long the unasked prompt waits before it tries again while work runs. `LOOK_AGAIN` is shorter
 * because by then the person has already agreed to the restart.
 */
const ASK_AGAIN = 30_000
const LOOK_AGAIN = 5_000

const OFFLINE =
  /ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ECONNRESET|ETIMEDOUT|ENETUNREACH|EHOSTUNREACH|ERR_INTERNET_DISCONNECTED|ERR_NETWORK_CHANGED|ERR_NAME_NOT_RESOLVED|ERR_TIMED_OUT|ERR_CONNECTION_|ERR_PROXY_|net::ERR_|socket hang up/i
const READ_ONLY = /read-only volume|AppTranslocation|translocat/i
/** The company's site has no update folder yet: a missing address, a web page, or a feed without a version. */
const UNPUBLISHED =
  /\b404\b|<!doctype html|<html|(?:cannot|could not|failed to|unable to) parse|YAMLException|no published versions?/i

/**
 * Node often puts the error's name in `code` alone, and the patterns above look for such names, so
 * both are joined into one text.
 */
const messageWithCode = (error: unknown) => {
  const code = error instanceof Error && 'code' in error ? ` ${error.code}` : ''
  return (error instanceof Error ? error.message : String(error)) + code
}

/**
 * The phase runs from idle over checking and downloading to ready, moved mostly by the
 * auto-updater's events. `check` starts work only from idle, and a failure goes back there, except
 * from ready: what is downloaded stays installable.
 */
export function createUpdater(options: SelfUpdaterOptions): SelfUpdater {
  const {
    app,
    logger = { log() {} },
    load,
    platform = process.platform,
    isMacStore = false,
    isWindowsStore = false,
    env = process.env,
    isOnline = () => true,
    beforeInstall = () => {},
    installFailed = () => {},
    busy = () => '',
    onChange = () => {},
    firstCheckMs = 60_000,
    checkEveryMs = 4 * 3_600_000,
  } = options
  const { ask, isInFront, say } = updateDialogs(options)
  const kind = linuxInstallKind({ ...options, isPackaged: app.isPackaged, env })
  const isDev = !!env.XT_UPDATE_DEV

  let phase: UpdateState['phase'] = 'idle'
  let version = ''
  // The version that the unasked prompt has already offered, so that it comes up once for each.
  let promptedFor = ''
  // Once set, `whyOff` returns it, which stops every later check and takes away the menu entry for
  // the rest of the run.
  let loadFailure = ''
  let updater: AutoUpdater | null = null
  let isManual = false
  let isStarted = false
  let isAsking = false
  let isInstalling = false
  let isWaitingForWork = false
  const said = new Set<string>()

  const note = (level: 'info' | 'warn' | 'error', text: string, detail?: string) =>
    logger.log(level, 'update', text, detail)

  // `key` groups texts that differ in detail, such as the unpublished feed's, which quotes the
  // error.
  function noteOnce(text: string, key = text) {
    if (!said.has(key)) note('warn', text)
    said.add(key)
  }

  // Every change of phase goes through here, so `onChange` finds the new phase already set.
  function enter(next: UpdateState['phase']) {
    phase = next
    onChange()
  }

  /** Whether the person waits for an answer; asked once. */
  function takeManual() {
    // Reading clears it, so a check from the menu gets one answer: after 'available' has spoken, a
    // download that fails later goes to the log alone.
    const was = isManual
    isManual = false
    return was
  }

  function whyOff() {
    const store = storeName(env, isWindowsStore)
    if (isMacStore) return 'the Mac App Store updates this build'
    if (store) return `the ${store} updates this build`
    if (env.XT_NO_UPDATES) return 'turned off (XT_NO_UPDATES)'
    if (!['darwin', 'win32', 'linux'].includes(platform)) return `not supported on ${platform}`
    if (!app.isPackaged && !isDev) return 'running from source'
    // Of the Linux kinds only these two replace themselves. A development run skips this test, as
    // it has no package.
    if (platform === 'linux' && !isDev && kind !== 'appimage' && kind !== 'deb') {
      const off = 'not an AppImage or .deb install'
      const isPackage = kind === 'rpm' || kind === 'pacman'
      return isPackage ? `${off} (${kind} package: the package manager or the download page updates it)` : off
    }
    return loadFailure
  }

  function notifyInstead() {
    // Has to agree with `whyOff`: true just where the Linux install kind is what turns updates
    // off, so rpm, pacman, 'other' and an unknown kind all qualify.
    if (platform !== 'linux' || isMacStore || storeName(env, isWindowsStore)) return false
    return !env.XT_NO_UPDATES && !isDev && app.isPackaged && kind !== 'appimage' && kind !== 'deb'
  }

  // Failures arrive here from the error event, from a check that throws or gives nothing, and from
  // a restart that throws.
  function fail(error: unknown) {
    const text = messageWithCode(error)
    const isOffline = OFFLINE.test(text)
    // Reads the phase before it changes below. During a download a 404 is a real failure, because
    // the feed has already named a version.
    const isUnpublished = !isOffline && phase !== 'downloading' && UNPUBLISHED.test(text)
    if (isUnpublished) noteOnce(`No update is published on the website yet (${firstLine(error, 160)})`, 'unpublished')
    else {
      const what = phase === 'downloading' ? 'download' : 'check'
      note(isOffline ? 'warn' : 'error', `Update ${what} failed: ${firstLine(error, 400)}`)
    }
    // Tells the rest of the suite once that it goes on running, whichever way the restart failed.
    if (isInstalling) {
      isInstalling = false
      installFailed()
    }
    if (phase !== 'ready') enter('idle')
    if (!takeManual()) return
    if (isUnpublished) {
      const detail = 'No newer version of Quillane Forge has been published yet.'
      void say('info', 'Updates', 'You have the newest version', detail)
      return
    }
    const isReadOnly = platform === 'darwin' && READ_ONLY.test(text)
    const detail = isOffline
      ? 'Check your internet connection, then try again.'
      : isReadOnly
        ? 'Move Quillane Forge to your Applications folder, open it from there, then try again.'
        : 'Something went wrong. The details are in the app’s log (Help › Show Log Folder).'
    void say('warning', 'Update Problem', 'Couldn’t check for updates', detail)
  }

  function listen(made: AutoUpdater) {
    // The texts that promise an install at the next quit rest on `installOnQuit`.
    made.configure({ downloadByItself: true, installOnQuit: true, developmentFeed: isDev })
    made.on('checking', () => enter('checking'))
    made.on('available', found => {
      version = found
      enter('downloading')
      const detail = 'It is downloading now. You will be asked to restart when it is ready.'
      if (takeManual()) void say('info', 'Update Available', `Quillane Forge ${found} is available`, detail)
    })
    made.on('none', () => {
      enter('idle')
      const detail = `Quillane Forge ${app.version} is the newest version.`
      if (takeManual()) void say('info', 'No Updates', 'You’re up to date', detail)
    })
    made.on('downloaded', found => {
      // The event may come with an empty version; the one from 'available' then stands.
      version = found || version
      note('info', `Version ${version} is downloaded and ready to install`)
      enter('ready')
      if (promptedFor !== version) void promptRestart(false)
    })
    made.on('error', fail)
  }

  function ready() {
    if (updater) return updater
    try {
      const made = load()
      if (!made) throw new Error('This copy has none.')
      // Before `updater` is set: if connecting fails, it stays null and the copy counts as having
      // no auto-updater.
      listen(made)
      updater = made
    } catch (error) {
      loadFailure = 'the auto-updater is not installed'
      note('warn', `Automatic updates are off: ${loadFailure}`, messageWithCode(error).slice(0, 300))
      onChange()
    }
    return updater
  }

  function install() {
    if (!updater || phase !== 'ready') return
    note('info', `Restarting to install version ${version}`)
    // Set before the call, because the error event can come while `quitAndInstall` is still
    // running, and `fail` must know then that a restart was under way.
    isInstalling = true
    // A failure in the preparation doesn't hold up the restart.
    try {
      beforeInstall()
    } catch {}
    try {
      updater.quitAndInstall({ silent: true, reopen: true })
    } catch (error) {
      fail(error)
    }
  }

  function installWhenFree() {
    // Choosing to wait a second time joins the wait that is already running instead of starting
    // another.
    if (isWaitingForWork) return
    isWaitingForWork = true
    const look = () => {
      // Looks every 5 s until the work ends. If the phase is no longer ready the loop ends too,
      // and `install` then does nothing.
      if (phase === 'ready' && busy()) {
        after(LOOK_AGAIN, look)
        return
      }
      isWaitingForWork = false
      install()
    }
    after(LOOK_AGAIN, look)
  }

  async function askOverWork(work: string) {
    const answer = await ask({
      kind: 'question',
      title: 'Update Ready',
      message: work,
      detail: `Restarting now stops it. Version ${version} can install as soon as it finishes, or the next time you quit.`,
      buttons: ['Restart When It’s Done', 'Restart Now', 'Cancel'],
      defaultIndex: 0,
      cancelIndex: 2,
    })
    // Restart Now goes ahead in spite of the work. Cancel leaves by the next line and the update
    // waits for the next quit.
    if (answer === 1) install()
    if (answer !== 0) return
    note('info', 'Restart to update waits until the work is done')
    installWhenFree()
  }

  async function askToRestart(fromMenu: boolean) {
    const answer = await ask({
      kind: 'info',
      title: 'Update Ready',
      message: 'A new version of Quillane Forge is ready',
      detail: `Version ${version} has been downloaded. Restart Quillane Forge to start using it.\n\nIf you choose Later, it will be installed the next time you quit.`,
      buttons: ['Restart to Update', 'Later'],
      // On its own: a key pressed while typing must not restart the suite.
      defaultIndex: fromMenu ? 0 : 1,
      cancelIndex: 1,
    })
    if (answer === 0) install()
    else note('info', 'Restart to update put off; it installs when the app quits')
  }

  // Both delays, for work and for a window that is behind, call this method again from the top, so
  // the phase and the work are looked at afresh each time.
  async function promptRestart(fromMenu: boolean) {
    if (phase !== 'ready' || isAsking) return
    const again = () => void promptRestart(false)
    const work = busy()
    if (work && !fromMenu) {
      after(ASK_AGAIN, again)
      return
    }
    if (!fromMenu) {
      if (!isInFront(again)) return
      // Only once the window is in front: a prompt still waiting hasn't been seen and mustn't
      // count. One from the menu doesn't count either.
      promptedFor = version
    }
    isAsking = true
    await (work ? askOverWork(work) : askToRestart(fromMenu))
    isAsking = false
  }

  async function sayWhatRuns() {
    if (phase === 'checking') return say('info', 'Update', 'Already checking for updates')
    const what = version ? `Quillane Forge ${version}` : 'Quillane Forge'
    return say('info', 'Update', `${what} is downloading`, 'You will be asked to restart when it is ready.')
  }

  async function check(fromMenu = false) {
    if (whyOff()) return
    if (phase === 'ready') return fromMenu ? promptRestart(true) : undefined
    if (phase !== 'idle') {
      if (fromMenu) await sayWhatRuns()
      return
    }
    // The system replaces the app where it is, which works there only.
    if (platform === 'darwin' && app.inApplicationsFolder?.() === false) {
      // Only a plain false leads here; without `inApplicationsFolder` the result is undefined and
      // the check goes on.
      const move = 'Move Quillane Forge to Applications to update it'
      const detail = 'Drag Quillane Forge into your Applications folder, open it from there, then check again.'
      if (fromMenu) await say('info', 'Update', move, detail)
      else noteOnce('Not checking for updates: the app is not in the Applications folder')
      return
    }
    if (!fromMenu && !isOnline()) return
    const made = ready()
    if (!made) {
      const detail = `This copy of Quillane Forge cannot update itself. Download the newest version from ${new URL(COMPANY_SITE).host}.`
      if (fromMenu) await say('warning', 'Update Problem', 'Couldn’t check for updates', detail)
      return
    }
    // Set before `made.check()`, since the events may bring the answer while that call is still
    // pending.
    isManual = fromMenu
    enter('checking')
    // False once an event has moved the phase on, so a failure that came both as an event and as a
    // rejection is reported once.
    const isStill = () => phase === 'checking'
    try {
      const result = await made.check()
      // Without this the phase would stay at checking, and every later check would be turned away.
      if (!result && isStill()) fail(new Error('the update feed is not set up in this build'))
    } catch (error) {
      // Later failures come as the error event.
      if (isStill()) fail(error)
    }
  }

  function menuItem(): MenuItem | null {
    if (whyOff()) return null
    if (phase === 'downloading') return disabled('Downloading Update…')
    if (phase === 'checking') return disabled('Checking for Updates…')
    if (phase === 'ready') return { label: 'Restart to Update…', action: () => void promptRestart(true) }
    return { label: 'Check for Updates…', action: () => void check(true) }
  }

  return {
    check,
    menuItem,
    whyOff,
    notifyInstead,
    installKind: () => kind,
    state: () => ({ phase, version }),
    start() {
      if (isStarted) return
      isStarted = true
      const reason = whyOff()
      if (reason) note('info', `Automatic updates are off: ${reason}`)
      else startChecks(check, firstCheckMs, checkEveryMs)
    },
  }
}
