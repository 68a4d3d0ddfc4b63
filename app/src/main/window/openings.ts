// Manga files and the suite's own links, from the command line, the system or a second start. What comes before the
// suite is ready waits.

import { resolve } from 'node:path'
import { messageOf } from '../../common/errors.ts'
import type { Context } from '../context.ts'
import { fromArgs, target } from '../core/links.ts'
import type { MainWindow } from './window.ts'

const isManga = (path: unknown): path is string => typeof path === 'string' && /\.xmanga$/i.test(path)

export function openings(ctx: Context, window: MainWindow) {
  const { app, prefs } = ctx
  const { SCHEME } = ctx.config
  let isReady = false
  let files: string[] = []
  let link = ''

  /** The desktop leaves out the program's own path, with which a list of arguments begins. */
  const links = (argv: readonly string[]) => fromArgs([ctx.config.PRODUCT, ...argv], SCHEME)
  /** A link can come from any web page, and names no file. */
  const isLink = (arg: string) => arg.toLowerCase().startsWith(`${SCHEME}:`)
  const fileArgs = (argv: readonly string[], cwd: string) =>
    argv.filter(arg => isManga(arg) && !arg.startsWith('-') && !isLink(arg)).map(path => resolve(cwd, path))

  function openDoc(path: string) {
    if (!isManga(path)) return
    if (!isReady) {
      files.push(path)
      return
    }
    try {
      ctx.manga.openFile(resolve(path))
    } catch (error) {
      ctx.logger.log('warn', 'app', `A manga file could not be opened: ${messageOf(error)}`)
    }
  }

  function openLink(address: string) {
    const ws = target(address, SCHEME)
    if (ws === null) return
    if (!isReady) {
      link = address
      return
    }
    window.bringForward()
    if (!ws) return
    // A shell page that is not there yet hears nothing, and begins in this workspace.
    prefs.set({ workspace: ws })
    ctx.send('go', { page: 'home', ws })
  }

  app.on('open-file', (event, path) => {
    event.preventDefault()
    openDoc(path)
  })
  app.on('open-url', (event, address) => {
    event.preventDefault()
    openLink(address)
  })
  app.on('second-instance', ({ argv, cwd }) => {
    // Started again before the first window is there: that one comes forward by itself.
    if (isReady) window.bringForward()
    for (const path of fileArgs(argv, cwd)) openDoc(path)
    for (const address of links(argv)) openLink(address)
  })

  return {
    /** The workspace that this start was asked to show; '' when it was not. */
    firstWorkspace: () => target(link || links(app.argv)[0], SCHEME) || '',
    /** Every module is loaded and the window is open. */
    ready() {
      isReady = true
      const waiting = [...fileArgs(app.argv, app.cwd), ...files]
      files = []
      for (const path of waiting) openDoc(path)
    },
  }
}
