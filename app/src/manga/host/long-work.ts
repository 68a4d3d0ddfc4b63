// While the studio works: the computer stays awake, the taskbar shows how far it is, and a notice tells of the end.

import { messageOf } from '../../common/errors.ts'
import { cutText } from '../../common/given.ts'
import type { Context } from '../../main/context.ts'
import { numberOr } from './given.ts'
import type { MangaChannels } from './ipc-guard.ts'
import { perMinute } from './last-minute.ts'
import { isInFront, showStudio } from './studio-page.ts'

const MOST_NOTICES = 6

interface Wishes {
  awake?: boolean
  progress?: number | 'busy' | null
}

const markOf = (share: number) => (share < 0 ? null : share > 1 ? 'busy' : share)

export function longWork(ctx: Context, channels: MangaChannels) {
  const { app, logger } = ctx
  const { notices, power } = ctx.desktop
  const shown = perMinute(MOST_NOTICES)
  let blocker: number | null = null
  /** What the present page has asked for. */
  let wishes: Wishes = {}

  const mainWindow = () => (ctx.win?.isDestroyed() === false ? ctx.win : null)

  function keepAwake(on: boolean) {
    try {
      if (on) blocker ??= power.start('The manga studio is working')
      else if (blocker !== null) {
        const held = blocker
        blocker = null
        if (power.isStarted(held)) power.stop(held)
      }
    } catch (error) {
      logger.log('warn', 'manga', `Keep awake: ${messageOf(error)}`)
    }
  }

  function grant(wish: Wishes) {
    Object.assign(wishes, wish)
    if (wish.awake !== undefined) keepAwake(wish.awake)
    if (wish.progress !== undefined) mainWindow()?.setProgress(wish.progress)
  }

  /** Answers how to take up again what the page had asked for. */
  function idle() {
    const before = { ...wishes }
    // A mark that this page never set is another workspace's.
    grant({ awake: false, ...(before.progress !== undefined && { progress: null }) })
    wishes = {}
    return () => grant({ ...before, ...wishes })
  }

  function comeBack() {
    const win = mainWindow()
    if (win?.isMinimized()) win.restore()
    win?.show()
    win?.focus()
    showStudio(ctx)
  }

  function notify(title: string, body: string) {
    if (!notices.supported() || shown.isUsedUp() || isInFront(ctx)) return
    shown.count()
    notices.show({ title, body, onClick: comeBack })
    const win = mainWindow()
    if (app.platform === 'darwin') app.bounce()
    else if (win && !win.isFocused()) win.flash(true)
  }

  channels.on('xm:keep-awake', ([on]) => grant({ awake: on === true }))
  channels.on('xm:progress', ([share]) => grant({ progress: markOf(numberOr(share, -1)) }))
  channels.on('xm:notify', ([title, body]) => notify(cutText(title, 120), cutText(body, 400)))
  app.on('will-quit', () => keepAwake(false))

  return { idle, isAtWork: () => wishes.awake === true }
}

export type LongWork = ReturnType<typeof longWork>
