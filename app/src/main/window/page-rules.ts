// What every page of the suite may do, whichever partition it belongs to.

import { join } from 'node:path'
import type { Page, Permission } from '../../desktop/types.ts'
import type { Context } from '../context.ts'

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

export function pageRules(ctx: Context) {
  ctx.app.on('partition-created', partition => {
    partition.onPermission((page, permission) => {
      // The audio studio records samples of the person's own voice.
      if (permission === 'media') return !!page && page === ctx.views.audio?.page
      return ALLOWED.includes(permission)
    })
    partition.on('download', download => {
      if (download.isPlaced()) return
      const { fileName } = download
      download.askWith({
        title: fileName ? `Save ${fileName}` : 'Save download',
        startAt: join(downloads(ctx), fileName),
      })
    })
  })
  ctx.app.on('page-created', page => page.hideLocalAddresses())
}
