/*
 * Holds the requests that match a partition's patterns and ends each hold by continuing, failing
 * or answering it. The engine can pause a request twice: before it is sent, handled by `before`,
 * and once an answer or an error is there, handled by `after`. On the way out a scheme handler
 * comes first, then the asker, then the partition's two hooks, and what one step changes is
 * carried on to the next. The patterns are sent again whenever the partition says they changed.
 */
import type { Page, RequestDetails } from '../page-types.ts'
import type { EventOf, Session } from './connection.ts'
import type { Desk, LivePartition } from './desk.ts'
import type { Overrides } from './navigation.ts'
import { answerForPage } from './schemes.ts'

type Paused = EventOf<'Fetch.requestPaused'>

/** Who asks, as far as it is known. */
export interface Asker {
  readonly page: Page | null
  isMainFrame(frameId: string): boolean
  /** Null stops the document. Left out for workers, which load none. */
  requested?(event: Paused): Promise<Overrides | null>
  /**
   * Called for answers and for failed requests alike, before the answer's policy is fitted.
   */
  answered?(event: Paused): void
}

/**
 * Only the key is lowered, so `name` must be given in lower case. A header that is absent reads as
 * ''.
 */
const header = (headers: Record<string, string>, name: string) =>
  Object.entries(headers).find(([key]) => key.toLowerCase() === name)?.[1] ?? ''

/**
 * The event's own entries are preferred, as they need no further call. Without them the engine is
 * asked by network id, and where there is no such id the body is null.
 */
async function bodyOf(session: Session, { request, networkId }: Paused) {
  if (!request.hasPostData) return null
  const parts = request.postDataEntries?.map(entry => Buffer.from(entry.bytes ?? '', 'base64'))
  if (parts?.length) return new Uint8Array(Buffer.concat(parts))
  if (!networkId) return null
  const { postData, base64Encoded } = await session.send('Network.getRequestPostData', { requestId: networkId })
  return new Uint8Array(Buffer.from(postData, base64Encoded ? 'base64' : 'utf8'))
}

const entries = (headers: Record<string, string>) => Object.entries(headers).map(([name, value]) => ({ name, value }))

/** Everything that a page or worker asks of the net and that somebody wants to see first passes here. */
export function holdRequests(desk: Desk, partition: LivePartition, session: Session, asker: Asker) {
  // Stopping is an answer too: after it, the same request must not be continued.
  const stop = (requestId: string, errorReason: 'Aborted' | 'BlockedByClient') =>
    session.tell('Fetch.failRequest', { requestId, errorReason })

  // A body that can't be fetched becomes null, so the hooks are still asked about the request.
  async function details(event: Paused): Promise<RequestDetails> {
    const { request, frameId } = event
    return {
      address: request.url,
      method: request.method,
      isMainFrame: event.resourceType === 'Document' && asker.isMainFrame(frameId),
      pageId: asker.page?.id ?? null,
      referrer: header(request.headers, 'referer'),
      body: await bodyOf(session, event).catch(() => null),
    }
  }

  async function before(event: Paused) {
    const { requestId, request, resourceType } = event
    const scheme = request.url.slice(0, request.url.indexOf(':'))
    const handler = partition.schemeHandler(scheme)
    // A scheme with a handler is answered here, so neither the asker nor the hooks get to see it.
    if (handler) return answerForPage(desk, session, event, handler, asker.page)

    let overrides: Overrides = {}
    if (resourceType === 'Document' && asker.requested) {
      const answer = await asker.requested(event)
      if (!answer) return stop(requestId, 'Aborted')
      overrides = answer
    }
    const { request: first, headers: second } = partition.hooksFor(request.url)
    // Details may cost a call to the engine for the body, so they are gathered only if a hook
    // wants them.
    const known = first || second ? await details(event) : null
    if (first && known) {
      const goes = await Promise.resolve(first(known)).catch(error => {
        desk.log(error)
        return true
      })
      // Only a plain false blocks. Undefined lets the request go, and so does a promise that
      // rejects, which is logged and counted as true.
      if (goes === false) return stop(requestId, 'BlockedByClient')
    }
    // Null means that nobody changed a header, and the browser's own are then left alone.
    // Otherwise the full set is needed, as the list sent on replaces the old one: { a: 1, b: 2 }
    // with an override { b: 3 } goes on as { a: 1, b: 3 }.
    let headers = overrides.headers ? { ...request.headers, ...overrides.headers } : null
    if (second && known) {
      const changed = await Promise.resolve(second({ ...known, headers: headers ?? { ...request.headers } })).catch(
        error => {
          desk.log(error)
          return null
        },
      )
      // A hook that returns null or undefined, or whose promise rejects, keeps the headers as the
      // asker left them.
      headers = changed ?? headers
    }
    session.tell('Fetch.continueRequest', {
      requestId,
      method: overrides.method,
      postData: overrides.postData && Buffer.from(overrides.postData).toString('base64'),
      headers: headers ? entries(headers) : undefined,
    })
  }

  session.on('Fetch.requestPaused', event => {
    // Only a pause at the answer stage carries a status or an error reason.
    const isAnswer = event.responseStatusCode !== undefined || event.responseErrorReason !== undefined
    const work = isAnswer ? after(event) : before(event)
    // A held request waits until the engine is told something, so a failure here lets it go on
    // unchanged. On a closed session there is nobody left to tell.
    work.catch(error => {
      if (session.isClosed()) return
      desk.log(error)
      session.tell('Fetch.continueRequest', { requestId: event.requestId })
    })
  })

  async function after(event: Paused) {
    asker.answered?.(event)
    // True means that the document was already passed on with other policies; continuing it as
    // well would answer the same pause twice.
    if (!event.responseErrorReason && (await partition.fitPolicy(session, event, asker.page))) return
    session.tell('Fetch.continueRequest', { requestId: event.requestId })
  }

  const refresh = () => session.send('Fetch.enable', { patterns: partition.patterns() })
  // `onPatterns` hands back what ends the listening, and that runs when the session closes. Later
  // refreshes may fail silently; a failure of the first one reaches the caller.
  session.onClosed(partition.onPatterns(() => void refresh().catch(() => {})))
  return refresh()
}
