// What the host tells the audiobook page, and whether the page is there to hear it.

import type { Page } from '../../desktop/types.ts'
import type { Context } from '../../main/context.ts'
import type { AudioEvents } from './table.ts'

/** Something to make an audiobook from. `bookId` is '' when the person still has to choose among their books. */
export type StartRequest = { file: string } | { link: string } | { text: string } | { fromBooks: true; bookId: string }

declare module './table.ts' {
  interface AudioEvents {
    start: StartRequest
  }
}

export type Send = <Channel extends keyof AudioEvents>(channel: Channel, payload: AudioEvents[Channel]) => void

export function pageLink(ctx: Context) {
  const watched = new WeakSet<Page>()
  let ready: Page | null = null
  let pending: StartRequest | null = null

  function current() {
    const page = ctx.views.audio?.page
    return page && !page.isDestroyed() ? page : null
  }

  const send: Send = (channel, payload) => current()?.send('xa:event', { channel, payload })

  const isReady = () => ready !== null && ready === current()

  /** The page is ready from its `app.info` until it loads again. */
  function markReady(page: Page) {
    ready = page
    if (watched.has(page)) return
    watched.add(page)
    const leave = () => {
      if (ready === page) ready = null
    }
    page.on('navigation-started', ({ isMainFrame, sameDocument }) => isMainFrame && !sameDocument && leave())
    page.on('destroyed', leave)
  }

  return {
    current,
    send,
    isReady,
    markReady,
    /** Kept for the page's next `app.info` when it is not ready; a newer one takes its place. */
    start(request: StartRequest) {
      if (isReady()) send('start', request)
      else pending = request
    },
    takePending() {
      const request = pending
      pending = null
      return request
    },
  }
}

export type PageLink = ReturnType<typeof pageLink>
