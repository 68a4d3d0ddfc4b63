import type { WindowRequest } from '../page-types.ts'
import type { EventOf, Session } from './connection.ts'

/** How long a window that a script opened empty may take to say where it wants to go. */
const PATIENCE_MS = 15_000

const header = (headers: Record<string, string>, name: string) =>
  Object.entries(headers).find(([key]) => key.toLowerCase() === name)?.[1] ?? ''

function requestOf({ request }: EventOf<'Fetch.requestPaused'>): WindowRequest {
  const body = request.postDataEntries?.map(({ bytes }) => Buffer.from(bytes ?? '', 'base64'))
  return {
    address: request.url + (request.urlFragment ?? ''),
    referrer: header(request.headers, 'referer'),
    post:
      request.method === 'POST'
        ? { contentType: header(request.headers, 'content-type'), body: new Uint8Array(Buffer.concat(body ?? [])) }
        : null,
  }
}

/** Learns what a page's new window was for, before anything of it was asked for, and closes it. */
export async function readPopup(session: Session, close: () => void): Promise<WindowRequest | null> {
  const wanted = new Promise<WindowRequest | null>(resolve => {
    session.on('Fetch.requestPaused', event => resolve(requestOf(event)))
    session.on('Page.frameStartedNavigating', ({ url }) => {
      if (!/^(https?|file|about):/.test(url)) resolve({ address: url, referrer: '', post: null })
    })
    session.onClosed(() => resolve(null))
    setTimeout(() => resolve(null), PATIENCE_MS).unref()
  })
  session.tell('Page.enable')
  session.tell('Fetch.enable', { patterns: [{ resourceType: 'Document' }] })
  session.tell('Runtime.runIfWaitingForDebugger')
  const request = await wanted
  close()
  return request
}
