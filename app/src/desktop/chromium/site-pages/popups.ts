import type { WindowRequest } from '../../page-types.ts'
import type { EventOf, Session } from '../connection.ts'
import { headerIn } from './requests.ts'

/** How long a window that a script opened empty may take to say where it wants to go. */
const PATIENCE_MS = 15_000

/** The engine tells of a press and of its window apart, a moment from each other. */
const PRESS_MS = 5000

type Wanted = Omit<WindowRequest, 'origin' | 'pressed'>

function requestOf({ request }: EventOf<'Fetch.requestPaused'>): Wanted {
  const body = request.postDataEntries?.map(({ bytes }) => Buffer.from(bytes ?? '', 'base64'))
  return {
    address: request.url + (request.urlFragment ?? ''),
    referrer: headerIn(request.headers, 'referer'),
    post:
      request.method === 'POST'
        ? { contentType: headerIn(request.headers, 'content-type'), body: new Uint8Array(Buffer.concat(body ?? [])) }
        : null,
  }
}

/** Learns what a page's new window was for, before anything of it was asked for, and closes it. */
async function readPopup(session: Session, close: () => void): Promise<Wanted | null> {
  const wanted = new Promise<Wanted | null>(resolve => {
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

/** Knows which of a page's frames asks for a window, and whether the person pressed something there. */
export function createPopups() {
  /** Frames of one site share a session, and with it their last press. */
  const frames = new Map<string, { origin: string; press: { at: number } }>()
  /** Whose each frame is. An empty document doesn't say: it stays whose the frame was, at first its parent's. */
  const owners = new Map<string, string>()
  /** '' when it is not known. */
  const originOf = (frame: string) => owners.get(frame) ?? ''
  return {
    originOf,
    watch(session: Session) {
      const press = { at: 0 }
      session.on('Page.frameAttached', ({ frameId, parentFrameId }) => {
        if (!owners.has(frameId)) owners.set(frameId, originOf(parentFrameId))
      })
      session.on('Page.frameNavigated', ({ frame }) => {
        frames.set(frame.id, { origin: frame.securityOrigin, press })
        if (frame.securityOrigin !== '://') owners.set(frame.id, frame.securityOrigin)
      })
      session.on('Page.frameDetached', ({ frameId, reason }) => {
        if (reason === 'remove') for (const known of [frames, owners]) known.delete(frameId)
      })
      session.on('Page.windowOpen', ({ userGesture }) => {
        if (userGesture) press.at = Date.now()
      })
    },
    async read(session: Session, openerFrame: string, close: () => void): Promise<WindowRequest | null> {
      // As it is now: the frame may move on before its window says where it wants to go.
      const { origin = '', press = { at: 0 } } = frames.get(openerFrame) ?? {}
      const opened = Date.now()
      const wanted = await readPopup(session, close)
      const pressed = press.at > opened - PRESS_MS
      // One press, one window.
      press.at = 0
      return wanted && { ...wanted, origin, pressed }
    },
  }
}
