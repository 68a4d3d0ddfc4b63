// What every page of the suite may do, whichever partition it belongs to.

import { basename, dirname, join } from 'node:path'
import type { Download, Page, Permission } from '../../desktop/types.ts'
import type { Context } from '../context.ts'

const FAILURE_MS = 12_000
const ALLOWED: readonly Permission[] = ['clipboard-write', 'fullscreen', 'notifications']

/** '' where the system names no such folder. */
function downloads({ app }: Context) {
  try {
    return app.getPath('downloads')
  } catch {
    return ''
  }
}

/** One of the suite's own pages opens no window and goes nowhere else: its links open in the browser. */
export function sendLinksOut(ctx: Context, page: Page) {
  page.on('window-request', ({ address }) => ctx.openExternal(address))
  page.on('will-navigate', (event, address) => {
    if (address.startsWith('file:')) return
    event.preventDefault()
    ctx.openExternal(address)
  })
}

/** The question where to save closes as after a success. */
function tellOfFailure(ctx: Context, download: Download) {
  download.once('done', (state, path) => {
    if (state !== 'interrupted') return
    const name = path ? basename(path) : download.fileName || 'The file'
    const why = path
      ? `couldn’t be saved in ${dirname(path)}. Try again, in another folder if need be.`
      : 'didn’t arrive whole, so nothing was saved. Try again in a moment.'
    ctx.send('toast', { text: `${name} ${why}`, ms: FAILURE_MS })
  })
}

export function pageRules(ctx: Context) {
  ctx.app.on('partition-created', partition => {
    partition.onPermission((page, permission) => {
      // The audio studio records samples of the person's own voice.
      if (permission === 'media') return !!page && page === ctx.views.audio?.page
      return ALLOWED.includes(permission)
    })
    partition.on('download', (download, page) => {
      if (download.isPlaced()) return
      const { fileName } = download
      // The manga studio tells of its own exports.
      if (!page || page !== ctx.views.manga?.page) tellOfFailure(ctx, download)
      download.askWith({
        title: fileName ? `Save ${fileName}` : 'Save download',
        startAt: join(downloads(ctx), fileName),
      })
    })
  })
  ctx.app.on('page-created', page => page.hideLocalAddresses())
}
